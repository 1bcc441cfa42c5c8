/*
 * Turns passwords into salted scrypt strings and checks them; hashing and checking share one
 * derivation, so both treat input alike.
 */
import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'

const COST = 2 ** 15
const KEY_LENGTH = 32

const derive = (password: string, salt: Buffer, cost: number) =>
  new Promise<Buffer>((resolve, reject) => {
    // 128 * N * r is 32 MiB here, right at Node's default limit, so the doubled allowance keeps
    // scrypt from failing.
    const options = { N: cost, r: 8, p: 1, maxmem: 256 * cost * 8 }
    scrypt(password.normalize('NFKC'), salt, KEY_LENGTH, options, (error, key) =>
      error ? reject(error) : resolve(key),
    )
  })

export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16)
  const key = await derive(password, salt, COST)
  return ['scrypt', COST, salt.toString('base64url'), key.toString('base64url')].join('$')
}

/** An account without a password takes as long as one with a wrong password, so that neither tells anything. */
export async function isPassword(password: string, hash: string | null | undefined): Promise<boolean> {
  const [kind, cost, salt, key] = (hash ?? '').split('$')
  if (kind !== 'scrypt' || !salt || !key) {
    await derive(password, randomBytes(16), COST)
    return false
  }
  const expected = Buffer.from(key, 'base64url')
  // The stored cost keeps old hashes valid after COST changes. KEY_LENGTH isn't stored: changing
  // it makes timingSafeEqual throw on them.
  return timingSafeEqual(await derive(password, Buffer.from(salt, 'base64url'), Number(cost)), expected)
}

/**
 * 12 bytes become 16 characters, without padding.
 */
export const generatePassword = () => randomBytes(12).toString('base64url')
