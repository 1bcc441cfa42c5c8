import { numberOrNull, textOf } from '@protocol/fields'
import { holding } from '../../ground/storage/conditions'
import { liveOf } from '../../live/live'
import { peopleOf } from '../../live/recap/runs'
import type { Platform } from '../../platform'
import { RECORDINGS, type StoredRecording } from '../recordings/recordingRecords'
import { findSavedSession, keepSession, recordingsOf, SAVED_SESSIONS, type SessionKey } from './savedSessions'

/** Longer lists would be unreadable, and would slow down every join. */
const MOST_PARTICIPANTS = 300

/** The session that a room holds now, with data from its state. */
function readRunning(platform: Platform, roomId: unknown) {
  const room = liveOf(platform).rooms.byId(textOf(roomId))
  if (!room?.state) return null
  const { sessionId, sessionName, eventId } = room.state
  const record = liveOf(platform).rooms.find(room.id)?.record
  // When the event is over, its session gets the room's name for the next guest. The history keeps
  // the event's name, because hosts search for it.
  const hasOwnName = sessionName !== '' && (sessionName !== record?.name || record.kind === 'visit')
  const { meetingStartedAt: startedAt, webinarLaunchedAt: launchedAt, webinarEndedAt } = room.state
  // A call after the webinar has an end of its own.
  const endedAt = webinarEndedAt !== null && webinarEndedAt > startedAt ? webinarEndedAt : null
  return {
    state: room.state,
    endedAt,
    nameOf: (participantId: string) => room.placeOf(participantId)?.person.name,
    key: { ownerId: room.ownerId, roomId: room.id, sessionId },
    facts: {
      startedAt,
      // The length of a webinar is what its audience saw, so it begins with the launch.
      ...(launchedAt !== null && { launchedAt }),
      eventId,
      lastSeenAt: endedAt ?? platform.clock.now(),
      ...(hasOwnName && { name: sessionName }),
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
    const before = findSavedSession(platform, running.key)?.participants ?? []
    const person = { name: textOf(data.name), email: textOf(data.email), uid: textOf(data.participantId) }
    if (before.length >= MOST_PARTICIPANTS) return
    const people = peopleOf(running.state)
    const personOf = (uid: string) => people.get(uid) ?? uid
    if (before.some(({ uid }) => personOf(uid) === personOf(person.uid))) return
    keepSession(platform, running.key, { ...running.facts, participants: [...before, person] })
  })

  // The history names people as the meeting did in the end.
  events.on('participant.left', ({ data }) => {
    const running = readRunning(platform, data.roomId)
    const participants = (running && findSavedSession(platform, running.key)?.participants) ?? []
    const person = participants.find(({ uid }) => uid === data.participantId)
    const name = textOf(data.name)
    if (!running || !person || !name || person.name === name) return
    const named = participants.map((one) => (one === person ? { ...one, name } : one))
    keepSession(platform, running.key, { participants: named })
  })

  events.on('participant.engaged', ({ data }) => {
    const running = readRunning(platform, data.roomId)
    const participants = (running && findSavedSession(platform, running.key)?.participants) ?? []
    if (!running || participants.length === 0) return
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
    if (running?.state.webinarLaunchedAt) keepSession(platform, running.key, running.facts)
  })

  events.on('room.ending', ({ data }) => {
    const running = readRunning(platform, data.roomId)
    if (!running) return
    const lastSeenAt = running.endedAt ?? numberOrNull(data.lastSeenAt) ?? platform.clock.now()
    const participants = (findSavedSession(platform, running.key)?.participants ?? []).map((one) => ({
      ...one,
      name: running.nameOf(one.uid) ?? one.name,
    }))
    keepSession(platform, running.key, {
      ...running.facts,
      lastSeenAt,
      participants,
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
