const BLANK = '[redacted]'
const SECRET_NAME = 'token|grant|authorization|password|secret|cookie|proof|signature|(?:api|stream)[-_]?key'
const SECRET_FIELD = new RegExp(SECRET_NAME, 'i')

/** A credential after its scheme, a value with a secret's name, and text as long as a token. */
const SECRETS_IN_TEXT: readonly [RegExp, string][] = [
  [/\b(Bearer|Basic)\s+[^\s"']+/g, `$1 ${BLANK}`],
  [new RegExp(`((?:${SECRET_NAME})s?\\\\?["']?\\s*[=:]\\s*)("[^"]*"|[^\\s&,;}]+)`, 'gi'), `$1${BLANK}`],
  [/[\w+=-]{32,}(\.[\w-]+)*/g, BLANK],
]

/** A text without the tokens, grants and passwords in it. */
export const blankSecrets = (text: string): string =>
  SECRETS_IN_TEXT.reduce((rest, [secret, blank]) => rest.replace(secret, blank), text)

function copyMember(name: string, value: unknown): unknown {
  if (SECRET_FIELD.test(name) && value) return BLANK
  if (value instanceof Error) return { name: value.name, message: value.message }
  return typeof value === 'string' ? blankSecrets(value) : value
}

/** Turns any value into something that JSON can carry, and that holds no secret. */
export function serializeDebugValue(value: unknown): unknown {
  if (value === undefined || typeof value === 'number' || typeof value === 'boolean') return value
  const plain =
    value instanceof Error ? { name: value.name, message: value.message, stack: value.stack } : value
  try {
    return JSON.parse(JSON.stringify(plain, copyMember))
  } catch {
    return typeof value === 'bigint' || typeof value === 'symbol'
      ? value.toString()
      : Object.prototype.toString.call(value)
  }
}
