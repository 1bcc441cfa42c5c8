import { createHash, randomBytes, randomInt } from 'node:crypto'

/** The long random part of a link or cookie: 43 letters, digits, "_" and "-". */
export const newSecret = () => randomBytes(32).toString('base64url')

/** What is kept of a secret that only has to be recognized. Long random texts need no slow hash. */
export const digestOf = (secret: string) => createHash('sha256').update(secret).digest('hex')

export const newSixDigits = () => String(randomInt(1_000_000)).padStart(6, '0')
