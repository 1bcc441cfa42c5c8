import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'

const STEP_SECONDS = 30
/** Clocks of phones differ a little, and typing takes a moment. */
const STEPS_AROUND = [0, -1, 1] as const
const BASE32 = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ234567'

/** The code of one time step (RFC 6238 with the defaults that every authenticator app knows: SHA-1, 30 seconds). */
export function codeOfStep(key: Buffer, step: number, digits = 6): string {
  const counter = Buffer.alloc(8)
  counter.writeBigUInt64BE(BigInt(step))
  const mac = createHmac('sha1', key).update(counter).digest()
  const offset = (mac.at(-1) ?? 0) & 0xf
  return String((mac.readUInt32BE(offset) & 0x7fffffff) % 10 ** digits).padStart(digits, '0')
}

export const stepAt = (timeMs: number) => Math.floor(timeMs / 1000 / STEP_SECONDS)

/** The time step whose code this is, or null. A code counts once, so steps up to `lastStep` are over. */
export function findStep(setupKey: string, code: string, nowMs: number, lastStep = -1): number | null {
  const key = fromBase32(setupKey)
  const given = Buffer.from(code)
  const current = stepAt(nowMs)
  const isCodeOf = (step: number) => {
    const expected = Buffer.from(codeOfStep(key, step))
    return given.length === expected.length && timingSafeEqual(given, expected)
  }
  return STEPS_AROUND.map((away) => current + away).find((step) => step > lastStep && isCodeOf(step)) ?? null
}

/** 160 random bits, which are 32 letters for a person to type. */
export const newSetupKey = () => toBase32(randomBytes(20))

/** The content of the QR code that the app scans. */
export function setupUri(setupKey: string, email: string): string {
  const issuer = 'Halvo Studio'
  const label = encodeURIComponent(`${issuer}:${email}`)
  return `otpauth://totp/${label}?secret=${setupKey}&issuer=${encodeURIComponent(issuer)}`
}

export function toBase32(bytes: Buffer): string {
  const bits = [...bytes].map((byte) => byte.toString(2).padStart(8, '0')).join('')
  return (bits.match(/.{1,5}/g) ?? []).map((five) => BASE32[parseInt(five.padEnd(5, '0'), 2)]).join('')
}

export function fromBase32(text: string): Buffer {
  const bits = Array.from(text, (letter) => BASE32.indexOf(letter).toString(2).padStart(5, '0')).join('')
  return Buffer.from((bits.match(/.{8}/g) ?? []).map((byte) => parseInt(byte, 2)))
}
