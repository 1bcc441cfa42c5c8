const SECRET_FIELD =
  /passw|token|secret|authorization|cookie|^code$|otp|grant|proof|challenge|setupkey|setupuri|streamkey|apikey|signature/i
const SECRET_QUERY = /([?&#][^=&#]*(?:token|secret|code|grant|key|dt|state)[^=&#]*=)[^&#]*/gi
/** Session tokens, and the long random parts of invite and reset links. */
const SECRET_TEXT = /eyJ[\w-]+\.[\w-]+\.[\w-]+|\b[0-9a-f]{32,}\b|[\w-]{43,}/g

/** A copy for the log: what is asked and answered stays readable, secrets do not. */
export function maskSecrets(value: unknown, depth = 0): unknown {
  if (typeof value === 'string') return maskText(value)
  if (typeof value !== 'object' || value === null) return value
  if (depth > 8) return '…'
  if (Array.isArray(value)) return value.slice(0, 50).map((item) => maskSecrets(item, depth + 1))
  return Object.fromEntries(
    Object.entries(value).map(([key, own]) => [
      key,
      SECRET_FIELD.test(key.replaceAll('_', '')) && own !== null && typeof own !== 'boolean'
        ? '•••'
        : maskSecrets(own, depth + 1),
    ]),
  )
}

const LONGEST_TEXT = 2000

const maskText = (text: string) =>
  text.slice(0, LONGEST_TEXT).replace(SECRET_QUERY, '$1•••').replace(SECRET_TEXT, '•••')
