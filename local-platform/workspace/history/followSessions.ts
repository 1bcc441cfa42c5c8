import { numberOrNull, textOf } from '@protocol/fields'
import { holding } from '../../ground/storage/conditions'
import { liveOf } from '../../live/live'
import { nameFor } from '../../live/people/companies'
import { peopleOf } from '../../live/recap/runs'
import type { RoomState } from '../../live/rooms/roomState'
import type { Platform } from '../../platform'
import { RECORDINGS, type StoredRecording } from '../recordings/recordingRecords'
import type { Room } from '../rooms/roomRecord'
import {
  findSavedSession,
  keepSession,
  MAX_NAMED,
  recordingsOf,
  type SavedSession,
  SAVED_SESSIONS,
  type SessionKey,
} from './savedSessions'

/**
 * When the event is over, its session gets the room's name for the next guest. The history keeps the
 * event's name, because hosts search for it, and the names of all events if somebody stayed from one
 * to the next.
 */
function nameSession(room: Room | undefined, state: RoomState, known: SavedSession | null) {
  const { eventId, nextName } = state
  const name = nameFor(state)
  if (!name) return {}
  if (room?.kind === 'visit') return { name }
  const { next: _, ...eventNames } = known?.eventNames ?? {}
  const part = eventId ?? `talk ${state.talkSince ?? 0}`
  if (name !== room?.name || (eventId && !eventNames[part])) eventNames[part] = name
  // Hosts also name a session only after its guest has gone, to find it again.
  if (nextName) eventNames.next = nextName
  const names = [...new Set(Object.values(eventNames))]
  return names.length > 0 ? { eventNames, name: names.join(' · ') } : {}
}

/** The session that a room holds now, with what is stored of it and data from its state. */
function readRunning(platform: Platform, roomId: unknown) {
  const room = liveOf(platform).rooms.byId(textOf(roomId))
  if (!room?.state) return null
  const { sessionId, eventId } = room.state
  const key = { ownerId: room.ownerId, roomId: room.id, sessionId }
  const known = findSavedSession(platform, key)
  const { meetingStartedAt: startedAt, webinarLaunchedAt: launchedAt, webinarEndedAt } = room.state
  // One that was ended by mistake, and started again, is the same webinar.
  const firstLaunchedAt = known?.eventId === eventId ? known.launchedAt : null
  // A call after the webinar has an end of its own.
  const endedAt = webinarEndedAt !== null && webinarEndedAt > startedAt ? webinarEndedAt : null
  return {
    state: room.state,
    endedAt,
    nameOf: (participantId: string) => room.participantOf(participantId)?.person.name,
    key,
    isKnown: known !== null,
    participants: known?.participants ?? [],
    facts: {
      startedAt,
      // The length of a webinar is what its audience saw, so it begins with the launch.
      ...(launchedAt !== null && { launchedAt: firstLaunchedAt ?? launchedAt }),
      eventId,
      lastSeenAt: endedAt ?? platform.clock.now(),
      ...nameSession(liveOf(platform).rooms.find(room.id)?.record, room.state, known),
    },
  }
}

function noteRecordings(platform: Platform, key: SessionKey) {
  const parts = recordingsOf(platform, key)
  keepSession(platform, key, {
    recordingIds: parts.map(({ id }) => id),
    hasReplay: parts.some(({ file }) => file !== undefined),
    hasTranscript: parts.some(({ transcriptStatus }) => transcriptStatus === 'completed'),
    hasAINotes: parts.some(({ summaryStatus }) => summaryStatus === 'completed'),
  })
}

/** Adds a meeting to the history if only its recording is known. */
function followRecording(platform: Platform, recording: StoredRecording) {
  const { name, roomName, eventId, startedAt, stoppedAt = startedAt } = recording
  const known = findSavedSession(platform, recording)
  keepSession(platform, recording, {
    // The recorder leaves last. This must not make a finished meeting longer.
    lastSeenAt: known?.hasEnded ? known.lastSeenAt : Math.max(known?.lastSeenAt ?? 0, Date.parse(stoppedAt)),
    ...(!known && {
      name,
      roomName,
      eventId,
      startedAt: Date.parse(startedAt),
      participants: recording.participants.map((one) => ({ name: one.name, email: '', uid: '' })),
      isSaved: true,
    }),
  })
  noteRecordings(platform, recording)
}

/** Writes the history as things happen, so that it is whole also when a host only closed the tab. */
export function followSessions(platform: Platform) {
  const { events, records } = platform

  events.on('participant.joined', ({ data }) => {
    const running = readRunning(platform, data.roomId)
    if (!running) return
    const { participants: before } = running
    const person = { name: textOf(data.name), email: textOf(data.email), uid: textOf(data.participantId) }
    if (before.length >= MAX_NAMED) return
    const people = peopleOf(running.state)
    const personOf = (uid: string) => people.get(uid) ?? uid
    if (before.some(({ uid }) => personOf(uid) === personOf(person.uid))) return
    keepSession(platform, running.key, { ...running.facts, participants: [...before, person] })
  })

  // The history names people as the meeting did in the end.
  events.on('participant.left', ({ data }) => {
    const running = readRunning(platform, data.roomId)
    const participants = running?.participants ?? []
    const person = participants.find(({ uid }) => uid === data.participantId)
    const name = textOf(data.name)
    if (!running || !person || !name || person.name === name) return
    const named = participants.map((one) => (one === person ? { ...one, name } : one))
    keepSession(platform, running.key, { participants: named })
  })

  events.on('participant.engaged', ({ data }) => {
    const running = readRunning(platform, data.roomId)
    if (!running || running.participants.length === 0) return
    const { participants } = running
    const people = peopleOf(running.state)
    const personOf = (uid: string) => people.get(uid) ?? uid
    const engaged = personOf(textOf(data.participantId))
    const person = participants.find(({ uid }) => personOf(uid) === engaged)
    if (!person || person.tookPart) return
    const noted = participants.map((one) => (one === person ? { ...one, tookPart: true } : one))
    keepSession(platform, running.key, { participants: noted })
  })

  events.on('room.event-changed', ({ data }) => {
    const running = readRunning(platform, data.roomId)
    if (running?.isKnown) keepSession(platform, running.key, running.facts)
  })

  events.on('room.ending', ({ data }) => {
    const running = readRunning(platform, data.roomId)
    if (!running) return
    const lastSeenAt = running.endedAt ?? numberOrNull(data.lastSeenAt) ?? platform.clock.now()
    const participants = running.participants.map((one) => ({
      ...one,
      name: running.nameOf(one.uid) ?? one.name,
    }))
    keepSession(platform, running.key, {
      ...running.facts,
      lastSeenAt,
      participants,
      ...(participants.length === MAX_NAMED && {
        peopleCount: new Set(peopleOf(running.state).values()).size,
      }),
      isSaved: true,
      hasEnded: true,
    })
  })

  events.on('record.updated', ({ data }) => {
    const recording = data.kind === RECORDINGS.name && records.of(RECORDINGS).get(textOf(data.id))
    if (recording && recording.sessionId) followRecording(platform, recording)
  })

  events.on('record.deleted', ({ ownerId, data }) => {
    if (data.kind !== RECORDINGS.name) return
    const session = records.of(SAVED_SESSIONS).find({ ownerId, recordingIds: holding([textOf(data.id)]) })
    if (session) noteRecordings(platform, session)
  })
}
