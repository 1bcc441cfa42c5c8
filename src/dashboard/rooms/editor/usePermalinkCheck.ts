import { useQuery } from '@tanstack/react-query'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import { wait } from '@/lib/async/wait'

const TYPING_PAUSE_MS = 350

/** Asks the server whether an address is taken, once somebody has stopped typing it. */
export function usePermalinkCheck(slug: string, isFree?: (slug: string) => Promise<boolean>) {
  const { data, isFetching } = useQuery({
    ...ASKED_ONCE,
    queryKey: ['room-address', slug],
    queryFn: async ({ signal }) => (await wait(TYPING_PAUSE_MS, signal)) && isFree?.(slug),
    enabled: slug !== '' && isFree !== undefined,
  })
  if (isFetching) return 'checking'
  // If the check fails, the server decides when the room is saved.
  if (data === undefined) return 'unknown'
  return data ? 'free' : 'taken'
}
