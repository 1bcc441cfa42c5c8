/** Whole seconds that an answer asks to wait; undefined when it asks for none. */
export function readRetryAfter(headers: Headers, now = Date.now()): number | undefined {
  const text = headers.get('Retry-After')?.trim() ?? ''
  if (!text) return undefined
  if (/^\d+$/.test(text)) return Number(text) || undefined
  // Measured by the server's clock, since the one of this machine may be wrong.
  const serverNow = Date.parse(headers.get('Date') ?? '') || now
  const seconds = Math.ceil((Date.parse(text) - serverNow) / 1000)
  return seconds > 0 ? seconds : undefined
}
