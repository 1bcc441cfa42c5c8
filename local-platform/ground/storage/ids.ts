import { randomBytes } from 'node:crypto'

const ID = /^[0-9a-f]{24}$/

export const isId = (value: unknown): value is string => typeof value === 'string' && ID.test(value)

/** When an id was made, to the second. */
export const idTimeOf = (id: string): number => parseInt(id.slice(0, 8), 16) * 1000

/** The id as if it had been made at another time. */
export const idMadeAt = (time: number, id: string): string => hex(Math.floor(time / 1000), 8) + id.slice(8)

/**
 * Creates ids that grow with time, so that the newer of two records has the greater id. They
 * consist of seconds, a counter and a random part. They also grow when the clock is set back, and
 * after a restart, from the `latest` one on.
 */
export function createIds(now: () => number, latest = hex(0, 14)): () => string {
  let second = parseInt(latest.slice(0, 8), 16)
  let count = parseInt(latest.slice(8, 14), 16)
  return () => {
    const current = Math.floor(now() / 1000)
    if (current > second) {
      second = current
      count = 0
    } else {
      count += 1
    }
    return hex(second, 8) + hex(count, 6) + randomBytes(5).toString('hex')
  }
}

const hex = (value: number, length: number) => value.toString(16).padStart(length, '0')
