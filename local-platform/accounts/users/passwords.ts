import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import { whoseWork } from '../../ground/effort'
import { FairQueue } from '../../ground/fairQueue'

const KEY_LENGTH = 32

const makeKey = promisify<string, Buffer, number, Buffer>(scrypt)

/** Each check needs one of the four threads that also read and write all files. */
const MAX_AT_ONCE = 2
let running = 0
/** One person who signs in again and again must not delay all others. */
const waiting = new FairQueue()

function beginNext() {
  if (running < MAX_AT_ONCE && waiting.beginNext()) running += 1
}

async function derive(password: string, salt: Buffer): Promise<Buffer> {
  await new Promise<void>((begin) => {
    waiting.add(whoseWork(), begin)
    beginNext()
  })
  try {
    return await makeKey(password, salt, KEY_LENGTH)
  } finally {
    running -= 1
    beginNext()
  }
}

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
