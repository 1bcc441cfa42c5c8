/*
 * Applies notices that concern the session as a whole: start, reset, changed settings, end,
 * recording and the lists that hosts manage. Many handlers just copy a value into the store or
 * pass the notice on to a callback. A reset is heavier: it applies a whole snapshot and then sends
 * a join. Lists that arrive together are filtered first, so that those left out of a notice keep
 * their held values.
 */
import { idText, isRecord } from '@protocol/fields'
import type { RoomNotices } from '@protocol/room/events'
import { forgetChatDeliveries } from '../../delivery/chatDelivery'
import type { RoomCore } from '../RoomCore'
import { readRecording } from '../snapshot/readRecording'

/** The session as a whole: that it began, changed, or is over, and what hosts announce in it. */
export function followSession(room: RoomCore): void {
  const { socket, store, handlers, inputs } = room

  socket.on('meeting-state:started-at', ({ meetingStartedAt, sessionId }) => {
    store.set({ meetingStartedAt, isMeetingEnded: false, isMeetingNotStarted: false })
    room.noteSession(meetingStartedAt, sessionId)
  })

  socket.on('meeting-state:session-reset', (snapshot) => {
    if (!isRecord(snapshot)) return
    const startedAt = Number(snapshot.meetingStartedAt) || 0
    // A reset for an older session must not undo the present one: with socketStartedAt 9, a start
    // of 5 is ignored. A missing start becomes 0 and is let through.
    if (startedAt > 0 && startedAt < (store.getConfirmed().socketStartedAt ?? 0)) return
    store.set({ localScreenShareBlocked: false, isMeetingEnded: false })
    room.applySnapshot(snapshot)
    room.sendJoin()
  })

  socket.on('meeting-state:session-changed', (changes) => {
    // Read first: after the change the old type is gone, and the callback would not run.
    const before = store.getConfirmed().snapshot.sessionType
    store.change('snapshot', (held) => ({ ...held, ...changes }))
    if (changes.sessionType && changes.sessionType !== before) inputs.onRoomTypeSaved?.(changes.sessionType)
  })

  socket.on('meeting-state:room-button-changed', ({ button }) => store.set({ roomCustomButton: button }))

  socket.on('meeting-state:ended', () => {
    forgetChatDeliveries(socket)
    store.set({ isMeetingEnded: true })
  })

  socket.on('meeting-state:host-controls-changed', ({ hostControls }) => {
    room.applyHostControls(hostControls)
  })
  socket.on('meeting-state:recording-changed', (recording) =>
    store.set({ recording: readRecording(recording, 'recording-changed payload') }),
  )
  socket.on('meeting-state:livestream-changed', ({ isLiveStreaming }) => store.set({ isLiveStreaming }))
  socket.on('meeting-state:broadcast-message', (notice) => handlers.onBroadcastMessage?.(notice))
  socket.on('meeting-state:participant-reported', (notice) => handlers.onParticipantReported?.(notice))

  socket.on('meeting-state:hand-raised', (hand) =>
    store.change('raisedHands', (hands) => {
      // The uid counts when the new hand has one; otherwise two hands without a uid would pass for
      // the same.
      const isSame = (other: typeof hand) =>
        idText(other.participantId) === idText(hand.participantId) ||
        (!!hand.agoraUid && idText(other.agoraUid) === idText(hand.agoraUid))
      // A hand raised again is updated where it stands, so its place in the order is kept.
      return hands.some(isSame)
        ? hands.map((other) => (isSame(other) ? { ...other, ...hand } : other))
        : [...hands, hand]
    }),
  )
  socket.on('meeting-state:raised-hands-changed', ({ raisedHands }) => store.set({ raisedHands }))
  socket.on('meeting-state:people-changed', (lists) => takeLists(room, lists))
}

function takeLists({ store, handlers }: RoomCore, lists: RoomNotices['meeting-state:people-changed']): void {
  const { brbParticipants, spotlightedParticipants, categoryAssignments } = lists
  const {
    lockedParticipants,
    greenRoomParticipants,
    shadowBannedParticipants,
    bannedParticipants,
    watching,
  } = lists
  // undefined means that the notice does not speak of that list, while an empty list is a real
  // value and clears it.
  const known = Object.entries({
    brbParticipants,
    spotlightedParticipants,
    categoryAssignments,
    lockedParticipants,
    greenRoomParticipants,
    shadowBannedParticipants,
    bannedParticipants,
    watching,
  }).filter(([, list]) => list !== undefined)
  store.set(Object.fromEntries(known))
  // An empty array is truthy, so the callback also hears that nobody is spotlighted any more.
  if (spotlightedParticipants) handlers.onSpotlightChanged?.(spotlightedParticipants)
}
