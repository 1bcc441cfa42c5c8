import { useQuery } from '@tanstack/react-query'
import { useEffect, useEffectEvent } from 'react'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import { retryPauseMs } from '../live/useLiveContracts'
import type { ContractsAccount } from './useContractsAccount'

export type Availability = ReturnType<typeof useAvailability>

/** Whether this workspace has contracts; checked anew whenever the library opens. */
export function useAvailability(
  {
    scope,
    manager,
  }: Pick<ContractsAccount, 'scope'> & { manager: Pick<ContractsAccount['manager'], 'availability'> },
  { isLive, isOpen }: { isLive: boolean; isOpen: boolean },
) {
  const { data, isFetching, isError, isFetched, refetch } = useQuery({
    ...ASKED_ONCE,
    queryKey: ['contracts-availability', scope],
    queryFn: ({ signal }) => manager.availability({ signal }),
    // Without an answer, a host can't lead a contract on stage.
    refetchInterval: ({ state }) =>
      isLive && state.status === 'error' && retryPauseMs(state.errorUpdateCount),
  })
  const check = () => void refetch({ cancelRefetch: false })
  const checkAgain = useEffectEvent(check)
  useEffect(() => {
    if (isOpen) checkAgain()
  }, [isOpen])
  return {
    isChecking: isFetching,
    isFetched,
    hasFailed: isError,
    /** Stays through later failures: a contract may be on stage. */
    accountId: data?.accountId ?? null,
    check,
  }
}
