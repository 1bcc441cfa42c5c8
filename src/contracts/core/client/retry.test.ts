/*
 * Checks when a failed request is repeated and what a signer's address ends as after a conflict.
 * Fake timers stand in for the pauses between tries, so each test has to move the clock itself
 * where a pause is due.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ContractRecipientView } from '@protocol/contracts/records'
import { contractsError } from './errors'
import { retryContractRequest, saveRecipientEmailWithRetry } from './retry'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

// Three tries are the first one and one after each of the two pauses. The `TypeError` is repeated
// because it has no code; 409 and 429 are answers, so they end it at once.
it.each([
  [new TypeError('Failed to fetch'), 3],
  [contractsError('request_unconfirmed'), 3],
  [contractsError('slow', 408), 3],
  [contractsError('copy_locked', 409), 1],
  [contractsError('code_rate_limited', 429), 1],
])('tries a request that fails with %s %d times', async (error, tries) => {
  const operation = vi.fn(() => Promise.reject(error))
  // Caught before the timers run, or the rejection would count as unhandled.
  const failure = retryContractRequest(operation).catch((thrown: unknown) => thrown)
  await vi.runAllTimersAsync()
  expect(await failure).toBe(error)
  expect(operation).toHaveBeenCalledTimes(tries)
})

it('gives up a try on a connection that hangs, and sends the request again', async () => {
  const limit = new AbortController()
  // Only the first call gets the signal that the test controls.
  vi.spyOn(AbortSignal, 'timeout').mockReturnValueOnce(limit.signal)
  const operation = vi.fn(
    (signal?: AbortSignal) =>
      new Promise((resolve, reject) => {
        // The mock counts a call before running it, so the first try sees 1 and hangs.
        if (signal?.aborted === false && operation.mock.calls.length > 1) resolve('signed')
        signal?.addEventListener('abort', () => reject(contractsError('request_aborted', 499)))
      }),
  )
  const asked = retryContractRequest(operation, new AbortController())
  limit.abort()
  // Outlasts the first pause of 800 ms, but not the second.
  await vi.advanceTimersByTimeAsync(1000)
  expect(await asked).toBe('signed')
})

it('ends with the reason of an abort, without waiting out the pause', async () => {
  const controller = new AbortController()
  const asked = retryContractRequest(() => Promise.reject(contractsError('request_unconfirmed')), controller)
  // Ten milliseconds in, the first pause is still running.
  await vi.advanceTimersByTimeAsync(10)
  controller.abort('closed')
  await expect(asked).rejects.toBe('closed')
})

// The call below asks with revision 1 and another address: the stored address wins, a newer
// revision is a conflict, and without an address the first error returns.
it.each([
  [1, 'first@example.com', { email: 'first@example.com' }],
  [2, 'first@example.com', { code: 'revision_changed' }],
  [1, null, { code: 'recipient_email_already_set' }],
])('looks for an address that is already set, in revision %d with %j', async (revision, email, outcome) => {
  const view = { id: 'copy', revision, recipientRoleId: 'r', recipients: [{ roleId: 'r', email }] }
  const api = {
    saveRecipientEmail: () => Promise.reject(contractsError('recipient_email_already_set', 409)),
    getRecipientView: async () => view as ContractRecipientView,
  }
  const saved = saveRecipientEmailWithRetry(api, 'copy', 1, 'second@example.com', 'key')
  expect(await saved.catch((error: unknown) => error)).toMatchObject(outcome)
})
