/*
 * Fills one account's library directly in the store, then sends requests to see which shelf of
 * `needSpaceFor` refuses them. Contracts and other elements are weighed apart, so one can be full
 * while the other accepts more.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { MB } from '../../ground/http/bodyLimits'
import { startTestPlatform } from '../../startTestPlatform'
import { entityKind } from './entityRules'

// Megabytes are made smaller here, because 300 real ones would keep a busy disk occupied for
// minutes.
vi.mock(import('../../ground/http/bodyLimits'), async (load) => {
  const limits = await load()
  return { ...limits, MB: 50 * limits.KB }
})

it('limits the size of a library so that it can be searched quickly, with all contracts that guests have signed', async () => {
  const platform = await startTestPlatform()
  onTestFinished(platform.stop)
  const token = await platform.signIn()
  const ask = (method: string, path = '', body?: object) =>
    platform.call(method, `/api/entities/element${path}`, { token, body })
  const { ownerId } = (await ask('POST', '', { type: 'poll' })).body
  // `fill` bypasses `needSpaceFor`, whose remembered sum would miss these records, so restarts
  // come before the requests that must measure anew.
  await platform.restart()
  const fill = (type: string, count: number, data: object = { notes: 'a'.repeat(MB) }) =>
    Array.from(
      { length: count },
      () => platform.records.of(entityKind('element')).create({ ownerId, type, data }).id,
    )

  const [contract = ''] = fill('contract', 60)
  const [deck = ''] = fill('presentation', 49)
  expect(await ask('POST', '', { type: 'poll' })).toMatchObject({ status: 201 })
  fill('presentation', 1)
  // With the drawings, contracts would weigh 60 + 60 × 3 = 240 MB, above their 200; without them,
  // about 60.
  fill('contract', 60, { signatures: [{ party: 'participant', signature_data: 'a'.repeat(3 * MB) }] })
  await platform.restart()

  expect(await ask('POST', '', { type: 'poll' })).toMatchObject({
    status: 413,
    body: { message: expect.stringContaining('Delete some') },
  })
  expect(await ask('PUT', `/${contract}`, { name: 'Terms' })).toMatchObject({ status: 200 })
  // The stored type picks the shelf, so renaming a presentation's type doesn't evade the full
  // library.
  expect(await ask('PUT', `/${deck}`, { type: 'contract' })).toMatchObject({ status: 413 })
  expect(await ask('POST', '', { type: 'contract' })).toMatchObject({ status: 201 })
  // Deleting leaves the remembered sum too high; the next request exceeds it, weighs again and
  // finds 49.
  await ask('DELETE', `/${deck}`)
  expect(await ask('POST', '', { type: 'poll' })).toMatchObject({ status: 201 })
})
