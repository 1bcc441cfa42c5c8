/**
 * A text for a field of a mail link, as long as fits. Mail programs refuse or cut long links, and a link cut inside a
 * character is broken.
 */
export function encodeMailtoField(text: string, maxLength: number): string {
  let encoded = ''
  for (const character of text.trim()) {
    const next = new URLSearchParams({ '': character }).toString().slice(1).replace('+', '%20')
    if (encoded.length + next.length > maxLength) break
    encoded += next
  }
  return encoded
}
