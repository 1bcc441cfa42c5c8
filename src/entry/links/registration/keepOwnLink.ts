/**
 * Adds the registration's token in the present address to another path, so that the next page knows
 * the person, too.
 */
export function keepOwnLink(path: string, search = window.location.search): string {
  const given = new URLSearchParams(search)
  const token = given.get('r') || given.get('registrationToken')
  return path && token ? `${path}&r=${encodeURIComponent(token)}` : path
}
