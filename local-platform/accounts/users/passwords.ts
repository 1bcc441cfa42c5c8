import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'

const KEY_LENGTH = 32

const derive = promisify<string, Buffer, number, Buffer>(scrypt)

export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16)
  const key = await derive(password, salt, KEY_LENGTH)
  return `scrypt$${salt.toString('base64url')}$${key.toString('base64url')}`
}

/** An account without a password takes as long as one with a wrong password, so that neither tells anything. */
export async function isPassword(password: string, hash: string | null | undefined): Promise<boolean> {
  const [kind, salt, key] = (hash ?? '').split('$')
  const isUsable = kind === 'scrypt' && salt && key
  const given = await derive(
    password,
    isUsable ? Buffer.from(salt, 'base64url') : randomBytes(16),
    KEY_LENGTH,
  )
  return Boolean(isUsable) && timingSafeEqual(given, Buffer.from(key ?? '', 'base64url'))
}

export const generatePassword = () => randomBytes(12).toString('base64url')
