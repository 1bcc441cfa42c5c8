/*
 * Asks the room once to change its host and waits for proof, since the request itself brings no
 * answer back. An announcement, a disconnect, the timeout and a throwing `emit` all race to settle
 * one promise, and the first wins. Whichever it is, the abort signal then removes the timer and
 * both listeners.
 */
import { idText } from '@protocol/fields'
import { translate } from '@/lib/language/translate'
import { isSameIdText } from '../records/fields'
import type { HandoffSocket } from '../socket/HandoffSocket'

const HOST_TRANSFER_TIMEOUT_MS = 15_000

export type HostTransferOutcome = { ok: true } | { ok: false; error: string }

type RoomSocket = Pick<HandoffSocket, 'connected' | 'on' | 'off' | 'emit'>

const failed = (error: string): HostTransferOutcome => ({ ok: false, error })

/** Hands the room over. Only the room's own announcement, or the new host in its records, counts as done. */
export async function transferHostWithConfirmation(
  socket: RoomSocket | null | undefined,
  meetingId: string | null | undefined,
  newHostParticipantId: string | null | undefined,
  newHostAgoraUid?: string | number | null,
  timeoutMs = HOST_TRANSFER_TIMEOUT_MS,
  getCurrentHostId: () => string | null = () => null,
): Promise<HostTransferOutcome> {
  // Both ids are compared as text, so a uid given as 7 matches an announced "7".
  const newHostId = idText(newHostParticipantId)
  const newHostUid = idText(newHostAgoraUid)
  if (!socket?.connected || !meetingId || !newHostId)
    return failed(translate('Not connected to the meeting server.'))

  const life = new AbortController()
  const outcome = new Promise<HostTransferOutcome>((resolve) => {
    const onHostChanged: Parameters<typeof socket.on<'meeting-state:host-changed'>>[1] = (change) => {
      // Either id is enough. A change to somebody else is ignored and the wait goes on.
      const isDone =
        isSameIdText(change.newHostParticipantId, newHostId) ||
        isSameIdText(change.newHostAgoraUid, newHostUid)
      if (isDone) resolve({ ok: true })
    }
    const onDisconnect = () => resolve(failed(translate('Disconnected before host transfer was confirmed.')))
    // The announcement may have been missed, so the records decide at the end. Without a
    // `getCurrentHostId` the default gives null and the transfer counts as unconfirmed.
    const onTimeout = () => resolve(getCurrentHostId() === newHostId ? { ok: true } : failed(unconfirmed()))
    // Listening starts before the request goes out, so a quick announcement is not missed.
    socket.on('meeting-state:host-changed', onHostChanged)
    socket.on('disconnect', onDisconnect)
    const timer = setTimeout(onTimeout, timeoutMs)
    life.signal.addEventListener('abort', () => {
      clearTimeout(timer)
      socket.off('meeting-state:host-changed', onHostChanged)
      socket.off('disconnect', onDisconnect)
    })
    try {
      const named = {
        newHostParticipantId: newHostId,
        ...(newHostUid ? { newHostAgoraUid: newHostUid } : {}),
      }
      socket.emit('meeting-state:host-transfer', { meetingId, ...named })
    } catch (error) {
      // Without this the rejection would reach the caller, who expects failures as an outcome.
      resolve(failed((error instanceof Error && error.message) || translate('Host transfer failed.')))
    }
  })
  return outcome.finally(() => life.abort())
}

/**
 * A function, so the text is translated when the timeout comes, not when the module loads.
 */
const unconfirmed = () =>
  translate(
    'Host transfer is still unconfirmed and may be pending. Stay in the meeting and check the current host before trying again.',
  )
