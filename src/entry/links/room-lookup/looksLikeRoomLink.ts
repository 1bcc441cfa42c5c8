/** Whether somebody typed or pasted an address rather than the name of a room. */
export function looksLikeRoomLink(input: string): boolean {
  const link = input.trim()
  if (/^(?:[a-z][a-z\d+.-]*:|\/)/i.test(link)) return true
  const [host = '', ...path] = link.split('/')
  return path.length > 0 && host.includes('.')
}
