import { cutText } from '@protocol/fields'

const SECRET_FIELD =
  /passw|token|secret|authorization|cookie|^code$|otp|grant|proof|challenge|setupkey|setupuri|streamkey|apikey|signature/i
const SECRET_QUERY = /([?&#][^=?&#]{0,99}(?:token|secret|code|grant|key|dt|state)[^=?&#]{0,99}=)[^&#]*/gi
/** Session tokens, and the long random parts of invite and reset links. */
const SECRET_TEXT = /eyJ[\w-]+\.[\w-]+\.[\w-]+|\b[0-9a-f]{32,}\b|[\w-]{43,}/g

/** The most that is logged of one entry. Nobody reads more, and strangers may send megabytes. */
const MAX_KEPT = 20_000
const LONGEST_TEXT = 2000

/** A copy for the log: what is asked and answered stays readable, secrets do not. */
export function maskSecrets(value: unknown, depth = 0, room = { left: MAX_KEPT }): unknown {
  room.left -= 1
  if (typeof value === 'string') {
    // A plain slice would keep the whole text in memory.
    const text = cutText(value, Math.min(LONGEST_TEXT, Math.max(0, room.left)))
    room.left -= text.length
    return text.replace(SECRET_QUERY, '$1•••').replace(SECRET_TEXT, '•••')
  }
  if (typeof value !== 'object' || value === null) return value
  if (depth > 8 || room.left < 0) return '…'
  if (Array.isArray(value)) return value.slice(0, 50).map((item) => maskSecrets(item, depth + 1, room))
  const fields: [string, unknown][] = []
  for (const [key, own] of Object.entries(value)) {
    room.left -= key.length
    if (room.left < 0) break
    const isSecret = SECRET_FIELD.test(key.replaceAll('_', '')) && own !== null && typeof own !== 'boolean'
    fields.push([key, isSecret ? '•••' : maskSecrets(own, depth + 1, room)])
  }
  return Object.fromEntries(fields)
}
