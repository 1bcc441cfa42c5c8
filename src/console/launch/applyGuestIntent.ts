/** Marks a room path as one that the signed-in user enters as a guest, or takes that mark off. */
export function applyGuestIntent(link: string, asGuest: boolean): string {
  const [, path = '', search = '', fragment = ''] = /^([^?#]*)(\?[^#]*)?(#.*)?$/s.exec(link) ?? []
  const query = new URLSearchParams(search)
  const before = query.toString()
  for (const [name, value] of Object.entries({ guest: 'true', guestIntent: 'self' })) {
    if (asGuest) query.set(name, value)
    else query.delete(name)
  }
  if (query.toString() === before) return link
  return path + (query.size > 0 ? `?${query}` : '') + fragment
}
