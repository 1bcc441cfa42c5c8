/*
 * Listens on a room socket for forced disconnects and turns the two account reasons into effects
 * on the page: a sign-out, or an announcement that deletion is pending. Each notice is first
 * matched against the current account and, when given, the participant; other reasons pass without
 * effect.
 */
import type { ForceDisconnect } from '@protocol/room/events'
import { translate } from '@/lib/language/translate'
import { announceAccountDeletionStatus } from '@/lib/session/accountDeletion'
import { handleServerSignOut } from '@/lib/session/endSession'
import { getTokenUserId } from '@/lib/session/tokenStore'

interface NoticeSocket {
  readonly on: (
    event: 'meeting-state:force-disconnect',
    listener: (notice: ForceDisconnect) => void,
  ) => unknown
}

function isAboutThisUser({ userId, targetParticipantId }: ForceDisconnect, participantId?: string): boolean {
  if (!userId && !targetParticipantId) return true
  // Looked up at each notice, so the comparison is with whoever is signed in at that moment.
  const isThisAccount = !!userId && userId === getTokenUserId()
  // Without a participant id this half cannot match, because the target must be non-empty.
  return isThisAccount || (!!targetParticipantId && targetParticipantId === participantId)
}

/**
 * Follows what the server says about the account on a room socket: signed out elsewhere, or being deleted. Notices that
 * name somebody else are not ours.
 */
export function handleAccountForceDisconnect(
  socket: NoticeSocket,
  { participantId }: { participantId?: string } = {},
): void {
  socket.on('meeting-state:force-disconnect', (notice) => {
    if (!isAboutThisUser(notice, participantId)) return
    if (notice.reason === 'signed_out') void handleServerSignOut()
    if (notice.reason === 'account_deletion') {
      announceAccountDeletionStatus({
        pending: true,
        deletionStatusToken: notice.deletionStatusToken,
        message: translate(
          'Deletion is in progress. You don’t need to try again. You can close this page; we’ll finish deleting your account automatically.',
        ),
      })
    }
  })
}
