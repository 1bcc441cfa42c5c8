/*
 * Turns the room's notices about people into changes of shared state. Joins, flags, lost links and
 * leaves go to the roster as small tagged changes, and full lists go to roster.take. Host fields,
 * renames and the lists that name a participant are written straight to the store. When this
 * page's own seat has gone, the room is also asked to join again, unless the reason forbids it.
 */
import { idText, numberOrNull } from '@protocol/fields'
import type { RoomNotices } from '@protocol/room/events'
import type { RoomParticipant } from '@protocol/room/records'
import { textOrNull } from '../../records/fields'
import { applyParticipantRename } from '../../records/participants/mergeParticipants'
import type { RoomCore } from '../RoomCore'
import { without } from '../state/without'
import { noteOwnRename } from './roomDisplayName'
import type { Roster } from './Roster'

/**
 * A time that is missing, zero or unreadable leaves its key out altogether. When the entry is
 * merged, a missing nameUpdatedAt counts as 0, so a rename that already has a date wins over the
 * name in this notice.
 */
const readPerson = (notice: RoomNotices['meeting-state:participant-joined']): RoomParticipant => ({
  name: notice.name,
  displayName: notice.name,
  ...(Number(notice.nameUpdatedAt) > 0 ? { nameUpdatedAt: notice.nameUpdatedAt } : {}),
  isHost: !!notice.isHost,
  role: notice.role ?? null,
  participantId: textOrNull(notice.participantId),
  agoraUid: idText(notice.agoraUid),
  callInterrupted: notice.callInterrupted === true,
  connectionState: notice.connectionState === 'disconnected' ? 'disconnected' : 'connected',
  disconnectedAt: null,
  micMuted: notice.micMuted === true,
  accountUserId: textOrNull(notice.accountUserId),
  avatar: notice.avatar ?? null,
  ...(Number(notice.joinedAt) > 0 ? { joinedAt: notice.joinedAt } : {}),
})

/** After these reasons, a page must not join again by itself. */
const REMOVED_BY_HOST = ['removed_by_host', 'banned_by_host']
const NEW_SEAT = 'account_uid_rekey'

export function followPeople(room: RoomCore, roster: Roster): void {
  const { socket, store } = room

  socket.on('meeting-state:participants-sync', roster.take)

  socket.on('meeting-state:participant-joined', (notice) => {
    if (!notice.agoraUid || !notice.name) return
    const person = readPerson(notice)
    roster.change({ kind: 'joined', person })
    // A guest's arrival says nothing about the host, so the host fields stay as they are.
    if (!person.isHost) return
    const { participantId, agoraUid, name } = person
    store.change('snapshot', (held) => ({
      ...held,
      hostId: participantId ?? held.hostId,
      hostAgoraUid: agoraUid,
      hostName: name,
    }))
  })

  const onFlag = (agoraUid: unknown, changes: Partial<RoomParticipant>) => {
    // A notice that omits its flag brings undefined here, and spreading that over the person would
    // wipe the known value.
    const isKnown = !!idText(agoraUid) && Object.values(changes).every((value) => typeof value === 'boolean')
    if (isKnown) roster.change({ kind: 'changed', agoraUid: idText(agoraUid), changes })
  }
  socket.on('meeting-state:mic-state', ({ agoraUid, micMuted }) => onFlag(agoraUid, { micMuted }))
  socket.on('meeting-state:call-state', ({ agoraUid, callInterrupted }) =>
    onFlag(agoraUid, { callInterrupted }),
  )

  socket.on('meeting-state:participant-connection', (notice) => {
    if (notice.connectionState !== 'disconnected' || !notice.agoraUid) return
    // A time of 0 becomes null too.
    const disconnectedAt = numberOrNull(notice.disconnectedAt) || null
    const { agoraUid, participantId } = notice
    roster.change({ kind: 'link-lost', agoraUid: idText(agoraUid), participantId, disconnectedAt })
  })

  socket.on('meeting-state:participant-left', ({ agoraUid, participantId, reason }) => {
    const isNewSeat = reason === NEW_SEAT
    // When the own seat is gone without a reason, the join is asked for as
    // 'participant-left:unknown'. With 'banned_by_host' or a rekey it is not asked for.
    const isFinal = isNewSeat || REMOVED_BY_HOST.includes(reason ?? '')
    if (!isFinal && room.isOwn({ agoraUid, participantId }))
      room.joinAgainSoon(`participant-left:${reason || 'unknown'}`)
    if (agoraUid) roster.change({ kind: 'left', agoraUid: idText(agoraUid) })
    // After a rekey the lists stay untouched: they go by participantId, which can stay the same
    // under another media uid.
    if (isNewSeat || !participantId) return

    const isOther = (entry: { participantId?: unknown }) => idText(entry.participantId) !== participantId
    const { raisedHands, spotlightedParticipants, brbParticipants, categoryAssignments } =
      store.getConfirmed()
    store.set({
      raisedHands: raisedHands.filter(isOther),
      brbParticipants: brbParticipants.filter(isOther),
      spotlightedParticipants: spotlightedParticipants.filter(isOther),
      categoryAssignments: without(categoryAssignments, participantId),
    })
  })

  socket.on('meeting-state:participant-renamed', (notice) => {
    const name = notice.name?.trim()
    const agoraUid = idText(notice.agoraUid)
    if (!name || !agoraUid) return
    // noteOwnRename ignores a time before the last one it took, so a notice without a usable time
    // counts as happening now.
    const nameUpdatedAt = Number(notice.nameUpdatedAt) || Date.now()
    if (room.isOwn({ agoraUid })) noteOwnRename(room, name, nameUpdatedAt)
    store.change('snapshot', (held) => applyParticipantRename(held, agoraUid, name, nameUpdatedAt))
  })
}
