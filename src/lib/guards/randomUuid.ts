/** Gives pages on a plain http address, such as an agency's own domain, the `randomUUID` that browsers keep from them. */
export function addRandomUuid(target: Crypto = crypto): void {
  if (typeof target.randomUUID === 'function') return
  Object.defineProperty(target, 'randomUUID', { value: makeUuid, writable: true, configurable: true })
}

function makeUuid() {
  const bytes = crypto.getRandomValues(new Uint8Array(16))
  // Version 4 and its variant stand in two of the bytes.
  const marked = bytes.map((byte, index) => {
    if (index === 6) return (byte & 0x0f) | 0x40
    return index === 8 ? (byte & 0x3f) | 0x80 : byte
  })
  return Array.from(marked, (byte) => byte.toString(16).padStart(2, '0'))
    .join('')
    .replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')
}
