import { useQuery } from '@tanstack/react-query'
import { isRejoinableExitReason } from '@/entry/links/exit/exitReasons'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import type { ExitParams } from '../exitParams'
import { checkRejoin, CHECKING } from './checkRejoin'
import { ownRoomPath } from './invitePaths'
import { useRemovalHold } from './useRemovalHold'

/** The way back that the exit page offers. */
export type WayBack =
  | { at: 'none' | 'checking' | 'ended' }
  /** "over": the session that they left has ended since, and the room may be open to them. */
  | { at: 'live' | 'locked' | 'previous-ended' | 'over'; path: string }
  | { at: 'stalled'; checkAgain: () => void }
  /** The host removed them, and the room does not let them in before this time of day. */
  | { at: 'held'; endsAt: string }

/** Finds out whether somebody can go back into the room that they left, and again once its session has ended. */
export function useRejoinCheck(params: ExitParams, hasEnded: boolean): WayBack {
  const path = isRejoinableExitReason(params.reason) ? ownRoomPath(params) : null
  const { roomId, meetingId, roomDocumentId } = params
  const ids = { roomId, meetingId, roomDocumentId }
  const hold = useRemovalHold(roomId)
  const isHeld = hold?.isOver === false
  const check = useQuery({
    ...ASKED_ONCE,
    queryKey: ['exit-rejoin', path, ids, hasEnded],
    queryFn: ({ signal }) => checkRejoin(path ?? '', ids, signal),
    // People who were removed see no summary, which would tell them that the session is over.
    refetchOnWindowFocus: hold ? 'always' : false,
    enabled: path !== null && !isHeld,
  })
  if (path === null) return { at: 'none' }
  if (isHeld) return { at: 'held', endsAt: hold.endsAt }
  const { identity, lifecycle } = (!check.isFetching && check.data) || CHECKING
  if (identity === 'pending') return { at: 'checking' }
  if (lifecycle === 'ended') return { at: 'ended' }
  if (lifecycle === 'stalled') return { at: 'stalled', checkAgain: () => void check.refetch() }
  return identity === 'proven' && lifecycle !== 'checking' ? { at: lifecycle, path } : { at: 'none' }
}
