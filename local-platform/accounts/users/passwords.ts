import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import { whoseWork } from '../../ground/effort'
import { limitAtOnce } from '../../ground/fairQueue'

const KEY_LENGTH = 32

const makeKey = promisify<string, Buffer, number, Buffer>(scrypt)

/**
 * Two checks at a time, because each needs one of the four threads that also read and write all files.
 * One person who signs in again and again must not delay all others.
 */
const runInTurn = limitAtOnce(2)

const derive = (password: string, salt: Buffer): Promise<Buffer> =>
  runInTurn(whoseWork(), () => makeKey(password, salt, KEY_LENGTH))

export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16)
  const key = await derive(password, salt)
  return `scrypt$${salt.toString('base64url')}$${key.toString('base64url')}`
}

/** An account without a password takes as long as one with a wrong password, so that neither tells anything. */
export async function isPassword(password: string, hash: string | null | undefined): Promise<boolean> {
  const [kind, salt, key] = (hash ?? '').split('$')
  const isUsable = kind === 'scrypt' && salt && key
  const given = await derive(password, isUsable ? Buffer.from(salt, 'base64url') : randomBytes(16))
  return Boolean(isUsable) && timingSafeEqual(given, Buffer.from(key ?? '', 'base64url'))
}

export const generatePassword = () => randomBytes(12).toString('base64url')
