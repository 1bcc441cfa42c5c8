/*
 * Tests how the store sends changes to the profile of saved signatures when the service refuses
 * them or fails. A fake client gives version 3 at first and a newer profile afterwards, and the
 * tests check the requests sent and the state that remains.
 */
import { expect, it, vi } from 'vitest'
import type { ContractSignatureProfileClient } from '../core/api/createContractSignatureProfileClient'
import { contractsError } from '../core/client/errors'
import { SavedSignatures } from './SavedSignatures'

const profile = (version: number, operationEpoch = 1) => ({ version, operationEpoch, entries: [] })
const CONFLICT = contractsError('profile_version_conflict', 409)

async function open(newest = profile(7)) {
  const mutate = vi.fn<ContractSignatureProfileClient['mutate']>().mockResolvedValue(profile(8))
  // The first read gives the outdated profile; a read after a conflict gets the newest.
  const get = vi.fn().mockResolvedValueOnce(profile(3)).mockResolvedValue(newest)
  const saved = new SavedSignatures({ get, mutate, isCurrent: () => true })
  saved.open()
  // The profile is read after open has returned, and a change needs its version.
  await expect.poll(() => saved.state.get().profile).not.toBeNull()
  const makeDefault = () => saved.change('edit', 'entry', { makeDefault: true })
  return { saved, mutate, makeDefault, bodies: () => mutate.mock.calls.map(([, , body]) => body) }
}

it('sends a change once more after a conflict, and repeats an unconfirmed one unchanged', async () => {
  const { saved, mutate, makeDefault, bodies } = await open()
  mutate.mockRejectedValueOnce(CONFLICT).mockRejectedValueOnce(contractsError('signatures_unavailable', 503))
  // Three requests go out in all, the retry included, so the second of these calls sends none. The
  // first goes out with version 3, meets the conflict, goes again with 7 and ends unconfirmed.
  expect(await Promise.all([makeDefault(), makeDefault()])).toEqual([false, false])
  expect(await saved.retry()).toBe(true)
  expect(bodies().map(({ expectedVersion }) => expectedVersion)).toEqual([3, 7, 7])
  // The repeat after the conflict and the retry both carry the key of the first request.
  expect(new Set(bodies().map(({ requestKey }) => requestKey)).size).toBe(1)
})

// After the name come the profile read after a conflict, the failure of each request, the number
// of requests and whether the state ends hidden. The same epoch allows one repeat, another epoch
// none.
it.each([
  ['a second conflict', profile(7), CONFLICT, 2, false],
  ['a conflict in another epoch', profile(7, 2), CONFLICT, 1, false],
  ['a session that changed', profile(7), contractsError('session_changed', 401), 1, true],
])('gives a change up after %s', async (_, newest, failure, requests, isHidden) => {
  const { saved, mutate, makeDefault } = await open(newest)
  mutate.mockRejectedValue(failure)
  await makeDefault()
  expect(mutate).toHaveBeenCalledTimes(requests)
  expect(saved.state.get()).toMatchObject({ pending: null, isBusy: false, isHidden })
})

it('lets go of a change that keeps failing once the profile is read again', async () => {
  const { saved, mutate, makeDefault } = await open()
  mutate.mockRejectedValue(contractsError('signatures_unavailable', 503))
  await makeDefault()
  expect(await saved.retry()).toBe(false)
  // The read succeeds, and with it the pending change and its error are gone.
  expect(await saved.refresh()).toBe(true)
  expect(saved.state.get()).toMatchObject({ pending: null, error: null, profile: { version: 7 } })
})
