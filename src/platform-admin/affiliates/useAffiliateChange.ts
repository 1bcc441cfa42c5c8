import { useQueryClient } from '@tanstack/react-query'
import { useAction } from '@/components/actions/useAction'
import { ApiError, statusOf } from '@/lib/api/ApiError'
import { AFFILIATE_KEYS, PAYMENTS_PREVIEW_KEY } from './affiliatesApi'

/** Without an answer, the change may have been made; with 409, somebody else was faster. */
const isScreenOutdated = (failure: unknown) =>
  failure instanceof ApiError && (failure.status === 0 || failure.status === 409 || failure.status >= 500)

/**
 * A change in the affiliates console, for a form. Several panels show the same payout, so all of
 * them are loaded again, and only then is the change done.
 */
export function useAffiliateRequest<Args extends unknown[], Result>(
  change: (...args: Args) => Promise<Result>,
) {
  const cache = useQueryClient()
  const readAgain = () =>
    Promise.all([
      ...Object.values(AFFILIATE_KEYS).map((queryKey) => cache.invalidateQueries({ queryKey })),
      cache.resetQueries({ queryKey: [PAYMENTS_PREVIEW_KEY] }),
    ])

  return async (...args: Args) => {
    try {
      const result = await change(...args)
      await readAgain()
      return result
    } catch (failure) {
      const lists = isScreenOutdated(failure) && readAgain()
      // If a colleague has already made the change, the row may leave its list, and the message in
      // it would be lost. So the lists are loaded before the failure is shown.
      if (statusOf(failure) === 409) {
        await lists
        await new Promise((resolve) => setTimeout(resolve))
      }
      throw failure
    }
  }
}

/** The same for a button; a failure is in `error`. */
export const useAffiliateChange = <Args extends unknown[], Result>(
  change: (...args: Args) => Promise<Result>,
) => useAction(useAffiliateRequest(change), { showsErrorInPlace: true })
