import { useQueryClient } from '@tanstack/react-query'
import { type ActionOptions, useAction } from '@/components/actions/useAction'
import { ApiError, statusOf } from '@/lib/api/ApiError'
import { AFFILIATE_KEYS, PAYMENTS_PREVIEW_KEY } from './affiliatesApi'

/** The answer was lost, so it may have been done; or somebody else was quicker. */
const isScreenOutdated = (failure: unknown) =>
  failure instanceof ApiError && (failure.status === 0 || failure.status === 409 || failure.status >= 500)

/**
 * A change in the affiliates console; its failure stands in `error`. Several panels show the same payout, so all are
 * read again, and the button stays off until the screen shows how things stand.
 */
export function useAffiliateChange<Args extends unknown[], Result>(
  change: (...args: Args) => Promise<Result>,
  options?: ActionOptions<Result>,
) {
  const cache = useQueryClient()
  const readAgain = () =>
    Promise.all([
      ...Object.values(AFFILIATE_KEYS).map((queryKey) => cache.invalidateQueries({ queryKey })),
      cache.resetQueries({ queryKey: [PAYMENTS_PREVIEW_KEY] }),
    ])

  async function work(...args: Args) {
    try {
      const result = await change(...args)
      await readAgain()
      return result
    } catch (failure) {
      const lists = isScreenOutdated(failure) && readAgain()
      // What a colleague has done already may leave its list, and a message in its row would go unseen with it.
      if (statusOf(failure) === 409) {
        await lists
        await new Promise((resolve) => setTimeout(resolve))
      }
      throw failure
    }
  }
  return useAction(work, { showsErrorInPlace: true, ...options })
}
