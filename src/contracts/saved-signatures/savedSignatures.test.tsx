/*
 * Exercises `useSavedSignatures` through a rendered hook with a fake client. `open` sets up the
 * client, waits for the first read and returns helpers that start a change and list the bodies
 * sent. The cases cover the resend after a conflict, the retry of an unconfirmed change, and the
 * ways in which a pending change is dropped.
 */
import { act, cleanup, renderHook } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { WithQueries } from '@/lib/testing/WithQueries'
import type { ContractSignatureProfileClient } from '../core/api/createContractSignatureProfileClient'
import { contractsError } from '../core/client/errors'
import { useSavedSignatures } from './useSavedSignatures'

const profile = (version: number, operationEpoch = 1) => ({ version, operationEpoch, entries: [] })
const CONFLICT = contractsError('profile_version_conflict', 409)

afterEach(cleanup)

/**
 * The first read gives version 3 and later reads come from `readAgain`, version 7 by default. A
 * change that succeeds returns version 8.
 */
async function open(readAgain = async () => profile(7)) {
  const mutate = vi.fn<ContractSignatureProfileClient['mutate']>().mockResolvedValue(profile(8))
  const get = vi.fn().mockResolvedValueOnce(profile(3)).mockImplementation(readAgain)
  const client = { get, mutate, isCurrent: () => true }
  const { result } = renderHook(() => useSavedSignatures(client, 'u1'), { wrapper: WithQueries })
  // A change made before the profile has loaded returns false without a request, so the tests have
  // to wait here.
  await expect.poll(() => result.current.profile).toBeDefined()
  // Looks up `result.current` on each call, so it uses the hook's latest render.
  const makeDefault = () => result.current.change('edit', 'entry', { makeDefault: true })
  return { saved: result, mutate, makeDefault, bodies: () => mutate.mock.calls.map(([, , body]) => body) }
}

it('sends a change once more after a conflict, and repeats an unconfirmed one unchanged', async () => {
  const { saved, mutate, makeDefault, bodies } = await open()
  // The first send meets a conflict and the resend a 503, which leaves the change unconfirmed. The
  // retry then gets the default answer.
  mutate.mockRejectedValueOnce(CONFLICT).mockRejectedValueOnce(contractsError('signatures_unavailable', 503))
  // Both calls start in the same tick. Only one reaches the client, as the three bodies below
  // show.
  expect(await act(() => Promise.all([makeDefault(), makeDefault()]))).toEqual([false, false])
  expect(await act(() => saved.current.retry())).toBe(true)
  // Version 3 is the first send, 7 the resend after the new read, and 7 again the unchanged retry.
  expect(bodies().map(({ expectedVersion }) => expectedVersion)).toEqual([3, 7, 7])
  // One distinct key over three sends shows that they all count as the same change.
  expect(new Set(bodies().map(({ requestKey }) => requestKey)).size).toBe(1)
})

const SESSION_CHANGED = contractsError('session_changed', 401)

// The number is how often `mutate` runs: twice if the conflict is renewed, once if the epoch moved
// from 1 to 2 or the session is refused.
it.each([
  ['a second conflict', async () => profile(7), CONFLICT, 2, false],
  ['a conflict in another epoch', async () => profile(7, 2), CONFLICT, 1, false],
  ['a session that changed', () => Promise.reject(SESSION_CHANGED), SESSION_CHANGED, 1, true],
])('gives a change up after %s', async (_, readAgain, failure, requests, isHidden) => {
  const { saved, mutate, makeDefault } = await open(readAgain)
  mutate.mockRejectedValue(failure)
  await act(makeDefault)
  expect(mutate).toHaveBeenCalledTimes(requests)
  expect(saved.current).toMatchObject({ pending: null, isBusy: false, isHidden })
})

it('lets go of a change that keeps failing once the profile is read again', async () => {
  const { saved, mutate, makeDefault } = await open()
  mutate.mockRejectedValue(contractsError('signatures_unavailable', 503))
  await act(makeDefault)
  // A 503 is no final refusal, so the change is still pending after this retry and only the
  // refresh gives it up.
  expect(await act(() => saved.current.retry())).toBe(false)
  await act(() => saved.current.refresh())
  expect(saved.current).toMatchObject({ pending: null, error: '', profile: { version: 7 } })
})
