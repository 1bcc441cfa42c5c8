/** Adds the personal link of the present address to another path: its owner need not say again who they are. */
export function keepOwnLink(path: string, search = window.location.search): string {
  const given = new URLSearchParams(search)
  const token = given.get('r') || given.get('registrationToken')
  return path && token ? `${path}&r=${encodeURIComponent(token)}` : path
}
