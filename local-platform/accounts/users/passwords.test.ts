/*
 * Starts twelve slow password checks at once, and looks how many are done by the time something
 * else gets its turn.
 */
import { readFile } from 'node:fs/promises'
import { expect, it } from 'vitest'
import { Effort } from '../../ground/effort'
import { hashPassword, isPassword } from './passwords'

it('leaves threads for everything else, however many sign in at once', async () => {
  let checked = 0
  const signIns = Array.from({ length: 12 }, async () => {
    // Without a hash a key is derived all the same, so this costs as much as a real check.
    await isPassword('a guess', null)
    checked += 1
  })
  await readFile(import.meta.filename)
  expect(checked).toBeLessThan(3)
  await Promise.all(signIns)
  expect(await isPassword('open sesame', await hashPassword('open sesame'))).toBe(true)
})

it('checks passwords in turns, so that nobody waits behind all requests of somebody else', async () => {
  let checked = 0
  const flood = new Effort().count(() =>
    Array.from({ length: 12 }, async () => {
      await isPassword('a guess', null)
      checked += 1
    }),
  )
  // The single check of a second person has to finish before half of the flood has.
  await new Effort().count(() => isPassword('a guess', null))
  expect(checked).toBeLessThan(6)
  await Promise.all(flood)
})
