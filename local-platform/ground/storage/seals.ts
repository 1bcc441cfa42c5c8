import {
  createCipheriv,
  createDecipheriv,
  createHmac,
  hkdfSync,
  randomBytes,
  timingSafeEqual,
} from 'node:crypto'
import { text } from '@/lib/language/text'
import { Refusal } from '../refusal'
import { openInstallationSecret } from './installationSecret'

/** The file with its secret. Without it, personal links end and stored secrets can't be read. */
export const SEAL_SECRET = 'seal-secret'

/** Seals data that pages keep and send back. They can read it, but can't create or change it. */
export class Seals {
  readonly #secret: Buffer

  constructor(dataFolder: string) {
    this.#secret = openInstallationSecret(dataFolder, SEAL_SECRET)
  }

  /** What is sealed for one purpose opens for no other. */
  seal(purpose: string, content: object): string {
    const text = Buffer.from(JSON.stringify(content)).toString('base64url')
    return `${text}.${this.#signatureOf(purpose, text).toString('base64url')}`
  }

  open<T extends object>(purpose: string, sealed: unknown): T | null {
    const [text, signature, ...rest] = typeof sealed === 'string' ? sealed.split('.') : []
    if (!text || !signature || rest.length > 0) return null
    const given = Buffer.from(signature, 'base64url')
    const expected = this.#signatureOf(purpose, text)
    if (given.length !== expected.length || !timingSafeEqual(given, expected)) return null
    return JSON.parse(Buffer.from(text, 'base64url').toString('utf8')) as T
  }

  /**
   * A text by which a secret can be recognized without storing it. Nobody outside can check guesses
   * with it.
   */
  fingerprint(purpose: string, secret: string): string {
    return this.#signatureOf(`fingerprint ${purpose}`, secret).toString('base64url')
  }

  /** For stored secrets that must be read again, such as the key of an authenticator app. */
  encrypt(purpose: string, secret: string): string {
    const nonce = randomBytes(12)
    const cipher = createCipheriv('aes-256-gcm', this.#keyFor(purpose), nonce)
    const encrypted = Buffer.concat([cipher.update(secret, 'utf8'), cipher.final()])
    return Buffer.concat([nonce, cipher.getAuthTag(), encrypted]).toString('base64url')
  }

  decrypt(purpose: string, encrypted: string): string {
    const secret = this.decryptIfKnown(purpose, encrypted)
    if (secret !== null) return secret
    throw new Refusal(409, text('The key to this was replaced on the server. Please set it up again.'))
  }

  /** Null once somebody has replaced the secret of this installation since `encrypt`. */
  decryptIfKnown(purpose: string, encrypted: string): string | null {
    const bytes = Buffer.from(encrypted, 'base64url')
    const decipher = createDecipheriv('aes-256-gcm', this.#keyFor(purpose), bytes.subarray(0, 12))
    decipher.setAuthTag(bytes.subarray(12, 28))
    try {
      return decipher.update(bytes.subarray(28), undefined, 'utf8') + decipher.final('utf8')
    } catch {
      return null
    }
  }

  #keyFor = (purpose: string) => Buffer.from(hkdfSync('sha256', this.#secret, '', purpose, 32))

  #signatureOf = (purpose: string, text: string) =>
    createHmac('sha256', this.#secret).update(`${purpose}:${text}`).digest()
}
