import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/** Seals what pages carry around and bring back: they can read it, but not make or change it. */
export class Seals {
  readonly #secret: Buffer

  constructor(dataFolder: string) {
    const file = join(dataFolder, 'seal-secret')
    if (!existsSync(file)) writeFileSync(file, randomBytes(32).toString('hex'), { mode: 0o600 })
    this.#secret = Buffer.from(readFileSync(file, 'utf8').trim(), 'hex')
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

  #signatureOf = (purpose: string, text: string) =>
    createHmac('sha256', this.#secret).update(`${purpose}:${text}`).digest()
}
