import { createHmac, timingSafeEqual } from 'node:crypto'
import { isRecord } from '@protocol/fields'
import { openInstallationSecret } from '../../ground/storage/installationSecret'

export interface TokenContent {
  userId: string
  /** The sign-in that the token belongs to; the token dies with it. */
  sessionId: string
  /** How often that sign-in had got a new token by then. */
  renewals?: number
}

const encode = (value: unknown) => Buffer.from(JSON.stringify(value)).toString('base64url')
const HEADER = encode({ alg: 'HS256', typ: 'JWT' })

/** Signs session tokens with a secret of this installation. */
export class Tokens {
  readonly #secret: Buffer

  constructor(dataFolder: string) {
    this.#secret = openInstallationSecret(dataFolder, 'token-secret')
  }

  sign(content: TokenContent): string {
    const text = `${HEADER}.${encode(content)}`
    return `${text}.${this.#signatureOf(text).toString('base64url')}`
  }

  /** What a token says, or null when this installation did not sign it. */
  read(token: string): TokenContent | null {
    const [header, payload, signature, ...rest] = token.split('.')
    if (header !== HEADER || !payload || !signature || rest.length > 0) return null
    const given = Buffer.from(signature, 'base64url')
    const expected = this.#signatureOf(`${header}.${payload}`)
    if (given.length !== expected.length || !timingSafeEqual(given, expected)) return null
    const content: unknown = JSON.parse(Buffer.from(payload, 'base64url').toString('utf8'))
    if (!isRecord(content)) return null
    const { userId, sessionId, renewals } = content
    if (typeof userId !== 'string' || typeof sessionId !== 'string') return null
    return { userId, sessionId, ...(typeof renewals === 'number' && { renewals }) }
  }

  #signatureOf = (text: string) => createHmac('sha256', this.#secret).update(text).digest()
}
