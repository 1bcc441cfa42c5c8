import { createReadStream } from 'node:fs'
import { extname } from 'node:path'
import { isRecord, textOf } from '@protocol/fields'
import { isWebinarLikeSessionType } from '@protocol/roles'
import { TEAM_MEMBERS } from '../../../accounts/users/users'
import { type EventRecord, findAppointment, sessionsIn } from '../../../events/eventRecords'
import { titleOf } from '../../../events/eventSettings'
import { cameAfterSession, isAfterSession } from '../../../events/isAfterSession'
import { eventOfGuest } from '../../../events/schedule/showOfRoom'
import { runApart } from '../../../ground/apart/runApart'
import { newSecret } from '../../../ground/oneTimeSecrets'
import { oneOf } from '../../../ground/storage/conditions'
import type { Stored } from '../../../ground/storage/records'
import { isForAll } from '../../../live/chat/readableMessages'
import { timeTogether } from '../../../live/doors/endedFor'
import { liveOf } from '../../../live/live'
import { companySince } from '../../../live/people/companies'
import { personAt, type PersonId } from '../../../live/people/recognise'
import { momentAt, staysOf, wasThereBetween, wereHostsAlone } from '../../../live/people/stays'
import { isBetweenGuests, isForAllWhoCome } from '../../../live/people/talks'
import type { LiveRoom } from '../../../live/rooms/liveRoom'
import type { Participant } from '../../../live/rooms/participant'
import type { KeptMessage, RoomState } from '../../../live/rooms/roomState'
import { isOffAir, isRehearsal, plannedKindOf } from '../../../live/session/kinds'
import type { Platform } from '../../../platform'
import type { StoredFile } from '../../../services/files/fileStore'
import { findSavedSession, recordingsOf } from '../../history/savedSessions'
import { mayGiveRecordings } from '../../rooms/pastMeetings'
import { ROOMS } from '../../rooms/roomRecord'
import { changeRecording } from '../changeRecording'
import {
  NOT_SHARED,
  type RecordedMessage,
  type Recording,
  RECORDINGS,
  type StoredRecording,
} from '../recordingRecords'
import { addWords, changeWords, rewriteMessage, settleTranscript, wordsOf } from '../words/recordingWords'
import type { measureMedia } from './measureMedia'

const MEASURING = {
  module: new URL('measureMedia.ts', import.meta.url),
  name: 'measureMedia',
  // Enough for the recording of a whole day on a busy disk.
  timeLimitMs: 5 * 60_000,
}
const NO_VIDEO = 'The cloud recorder didn’t upload any playable video for this recording.'

/** Whether the session's event is over and a host who has stayed now sees the next guest. */
function isAfterEvent(platform: Platform, room: LiveRoom): boolean {
  const session = sessionsIn(platform).get(room.state?.eventId ?? '')
  return session !== null && isAfterSession(room, session, platform.clock.now())
}

/**
 * The same for a guest who came after the recording had begun. Meanwhile, the hosts may have opened
 * the room for the next event.
 */
function isNextGuests(
  platform: Platform,
  { state }: LiveRoom,
  { eventId }: StoredRecording,
  cameAt: number,
): boolean {
  const session = sessionsIn(platform).get(eventId ?? state?.eventId ?? '')
  return !!session && !!state && isOffAir(state) && cameAfterSession(state, session, cameAt)
}

/**
 * Whether an event's co-hosts and registrants get recordings. A colleague without access to these may
 * plan an event in a room, and use its link to come to another meeting there.
 */
function mayItsPeopleWatch({ records }: Platform, { ownerId }: LiveRoom, session: EventRecord): boolean {
  // For a former colleague, their last role in the team counts.
  const planner = { userId: textOf(session.createdBy), ownerId }
  return mayGiveRecordings(records.of(TEAM_MEMBERS).find(planner, { descending: true }))
}

/**
 * The event whose people get the recording. Null if they may not, and when a host stays after the
 * event and sees other guests, who don't belong to it.
 */
function findRecordedEvent(platform: Platform, room: LiveRoom): string | null {
  const session = sessionsIn(platform).get(room.state?.eventId ?? '')
  if (!session || session.ownRoomId === room.id) return room.state?.eventId ?? null
  return !isAfterEvent(platform, room) && mayItsPeopleWatch(platform, room, session) ? session.id : null
}

/** The time from the start of a recording to its end. */
interface Span {
  from: number
  to: number
}

/**
 * The appointment of the patient who was there for most of a recording. In the rest of it, the one
 * before may have said goodbye, or the next one looked in too early.
 */
function findRecordedAppointment(
  { attendance }: RoomState,
  { from, to }: Span,
  isNext: (person: PersonId) => boolean,
): string {
  const recorded = { from: momentAt(from), to: momentAt(to) }
  const patients = Object.entries(attendance)
    .filter(([person, { isHostOf }]) => !isHostOf && !isNext(person))
    .map(([, { appointmentId, stays }]) => ({ appointmentId, ms: timeTogether(stays, [recorded]) }))
    .toSorted((one, other) => other.ms - one.ms)
  // People who come along may have no appointment.
  const enoughMs = (patients[0]?.ms ?? 0) / 2
  return (
    patients.find(({ appointmentId, ms }) => appointmentId && ms > 0 && ms >= enoughMs)?.appointmentId ?? ''
  )
}

/**
 * Name and event of a visit's recording are those of its patient's appointment. The doctor may have
 * opened the room for another patient.
 */
function nameVisit(
  platform: Platform,
  room: LiveRoom,
  recording: StoredRecording,
  appointmentId: string,
): Pick<Recording, 'name' | 'eventId'> {
  const { name, roomName } = recording
  const session = findAppointment(platform, appointmentId)
  const isNamedByDoctor = name !== roomName
  return {
    name: isNamedByDoctor || !session ? name : titleOf(session),
    eventId: session && mayItsPeopleWatch(platform, room, session) ? session.id : null,
  }
}

/**
 * The accounts of the event's co-hosts who get a meeting's recording. With the first guests, these
 * are all. Later, only those who were there since the present guests came: nobody knows whether
 * these still belong to the event.
 */
function listViewers({ state }: LiveRoom, companySince: number | undefined): Pick<Recording, 'viewerIds'> {
  if (state?.sessionType !== 'meeting' || companySince === 0) return {}
  const since = companySince ?? Infinity
  const viewers = Object.values(state.attendance).flatMap(({ pages, stays }) =>
    stays.some(({ to }) => !to || to.at > since) ? pages.flatMap((id) => state.identities[id] ?? []) : [],
  )
  return { viewerIds: [...new Set(viewers)] }
}

/** The guests of a meeting who were there while it was captured, by the moments at which they first came. */
function guestIdsOf({ state }: LiveRoom, startedAt: number, stoppedAt: number): Pick<Recording, 'guestIds'> {
  if (state?.sessionType !== 'meeting') return {}
  const guests = Object.values(state.attendance).filter(
    ({ isHostOf, stays }) => !isHostOf && wasThereBetween(stays, startedAt, stoppedAt),
  )
  const arrivals = guests.flatMap(({ stays }) => stays[0]?.from.id ?? [])
  return { guestIds: [...new Set(arrivals)].toSorted() }
}

/** Whether a guest was there who had come before the event began, and for something else. */
function hasEarlierGuest(platform: Platform, room: LiveRoom, startedAt: number, stoppedAt: number): boolean {
  const { eventId, eventSince = 0, attendance = {} } = room.state ?? {}
  return Object.values(attendance).some(
    ({ isHostOf, pages, stays }) =>
      !isHostOf &&
      stays.some(({ from }) => from.at < eventSince) &&
      wasThereBetween(stays, startedAt, stoppedAt) &&
      eventOfGuest(platform, room, pages.at(-1) ?? '') !== eventId,
  )
}

/** Adds a new recording of the room's running session to the library. */
export function openRecording(
  platform: Platform,
  room: LiveRoom,
  { sid, sessionGroupId, orderedAt }: { sid: string; sessionGroupId?: string; orderedAt: number },
): StoredRecording {
  const { records, clock, events } = platform
  const { id: roomId, ownerId, state } = room
  const record = records.of(ROOMS).get(roomId)
  const roomName = record?.name ?? room.key
  const sessionId = state?.sessionId ?? ''
  const attended = findSavedSession(platform, { ownerId, roomId, sessionId })?.participants ?? []
  // Only at the end it is known who was there for a visit.
  const eventId = record?.kind === 'visit' ? null : findRecordedEvent(platform, room)
  const isOfBroadcast = isWebinarLikeSessionType(plannedKindOf(platform, eventId))
  // The guest may be a co-host of their own meeting.
  const isAnybodyThere = [...room.participants.values()].some(({ standing, socket }) => !standing && socket)
  const since = isBetweenGuests(room) && !isAnybodyThere ? undefined : companySince(room)
  // The session's name may still be that of the previous guest.
  const isNamedForFormer = isAfterEvent(platform, room)
  const leftBefore = attended.map(({ uid }) => uid).filter((uid) => !room.participantOf(uid))
  const { id } = records.of(RECORDINGS).create({
    ownerId,
    name: (!isNamedForFormer && state?.sessionName) || roomName,
    roomId,
    roomName,
    sessionId,
    eventId,
    // Also true for a call that a host starts with a webinar's link.
    isBackstage: state !== null && (isOfBroadcast ? isOffAir(state) : isRehearsal(state)),
    sid,
    // The page chooses the group's id. The room's id is added, so that recordings of different
    // rooms can't be combined.
    sessionGroupId: `${roomId}:${sessionGroupId || sid}`,
    status: 'recording',
    startedAt: clock.isoNow(),
    orderedAt: new Date(orderedAt).toISOString(),
    participants: [
      ...new Map(
        listPresent(room, { from: clock.now(), to: Infinity }).map((one) => [one.name, one]),
      ).values(),
    ],
    ...(since !== undefined && { companySince: since }),
    ...listViewers(room, since),
    ...(record?.kind === 'visit' && { leftBefore }),
    folderId: null,
    shareToken: newSecret(),
    share: NOT_SHARED,
    viewCount: 0,
    transcriptStatus: state?.hostControls.transcriptionOff ? 'disabled' : 'none',
  })
  events.announce('recording.started', ownerId, { recordingId: id, roomId })
  return changeRecording(platform, id, {})
}

/**
 * The running recording shows the people who are there, and is called as the session is with them. Hosts also press Record
 * before their next guest comes: it then has no `companySince`.
 */
export function nameRunningRecording(
  platform: Platform,
  room: LiveRoom,
  name: string,
  isTheirs: (companySince: number | undefined) => boolean = () => true,
) {
  const { ownerId, id: roomId, state } = room
  if (!state?.recording.isRecording) return
  const ofSession = recordingsOf(platform, { ownerId, roomId, sessionId: state.sessionId })
  for (const { id, status, companySince: since } of ofSession)
    if (status === 'recording' && isTheirs(since))
      changeRecording(platform, id, { name, companySince: since ?? companySince(room) })
}

/**
 * Whether a guest was recorded. Also true if nobody knows, because the recording began before the
 * first guest came.
 */
export const hasHadGuest = ({ records }: Platform, id: string): boolean =>
  records.of(RECORDINGS).get(id)?.companySince !== undefined

interface RecordingEnd {
  stoppedAt?: number
  /**
   * The doctor's next patient in the same sitting. They are already in the room but don't belong in
   * this recording.
   */
  nextPatient?: Participant
}

/**
 * Call this when the capture has stopped and its file is being finished. The session must still be
 * running, because its chat is stored now.
 */
export function stopRecording(
  platform: Platform,
  id: string,
  room: LiveRoom,
  { stoppedAt = platform.clock.now(), nextPatient }: RecordingEnd = {},
): void {
  const recording = platform.records.of(RECORDINGS).get(id)
  if (recording?.status !== 'recording') return
  const end = { status: 'processing', stoppedAt: new Date(stoppedAt).toISOString() } as const
  // The recording ended earlier, but a full disk prevented storing that. Now other people are in
  // the room.
  if (room.state && room.state.sessionId !== recording.sessionId) {
    changeRecording(platform, id, end)
    return
  }
  const recorded = { from: Date.parse(recording.startedAt), to: stoppedAt }
  const { state } = room
  const next = state ? personAt(state, nextPatient?.person.participantId) : ''
  const isNext = (person: PersonId) => person !== '' && person === next
  // The next one may have been in the room before this patient, too.
  const named = [...listPresent(room, recorded), ...listAttended(platform, recording, room, recorded)].filter(
    ({ uid }) => !state || !isNext(personAt(state, uid)),
  )
  // People may have changed their names since the start.
  const isNamed = new Set(named.map(({ uid }) => uid))
  const others = recording.participants.filter(({ uid }) => !uid || !isNamed.has(uid))
  const names = new Set([...others, ...named].map(({ name }) => name))
  if (room.state) keepChat(platform, recording, room.state, stoppedAt)
  const { companySince: since = companySince(room) } = recording
  const isOfNext = since > recorded.from && isNextGuests(platform, room, recording, since)
  const from = Math.max(since, Date.parse(recording.startedAt))
  const isOfSeveral = room.state?.talks?.some(
    (talk) => !isForAllWhoCome(talk) && talk.since > from && talk.since < stoppedAt,
  )
  const isVisit = recording.leftBefore !== undefined
  const isOfPatient = isVisit || room.isForPatients()
  const appointmentId = state && isOfPatient ? findRecordedAppointment(state, recorded, isNext) : ''
  // The doctor had opened a personal room for another patient, who was there before.
  const isOfLaterPatient = isOfPatient && !appointmentId && since > 0
  const guests = guestIdsOf(room, Date.parse(recording.startedAt), stoppedAt)
  // Hosts had only opened the room, and were among themselves.
  const isBeforeEvent =
    recording.eventId === null &&
    Date.parse(recording.startedAt) < (room.state?.eventSince ?? 0) &&
    guests.guestIds?.length === 0
  // Once a host has switched transcription off, it stays off for the session.
  const wasUnheard = recording.transcriptStatus === 'none' && room.state?.hostControls.transcriptionOff
  changeRecording(platform, id, {
    ...(wasUnheard && { transcriptStatus: 'disabled' }),
    companySince: since,
    ...(isOfSeveral && { isOfSeveral }),
    ...listViewers(room, since),
    ...((isOfNext || isOfLaterPatient) && { eventId: null }),
    ...(state && (isVisit || appointmentId) && nameVisit(platform, room, recording, appointmentId)),
    ...end,
    ...guests,
    ...(isBeforeEvent && { isBackstage: true }),
    ...(hasEarlierGuest(platform, room, Date.parse(recording.startedAt), stoppedAt) && {
      isOfEarlierGuest: true,
    }),
    participants: Array.from(names, (name) => ({ name })),
    peopleNames: [...names].join('\n'),
  })
}

/**
 * Stores a finished video file and makes the recording playable. The caller deletes its own copy
 * afterwards.
 * Rejects with `BadFile` if the file has no picture. After any other failure the recording is still
 * being processed, and can be tried again.
 */
export async function finishRecording(platform: Platform, id: string, path: string): Promise<void> {
  const { records, files, events, clock } = platform
  const account = records.of(RECORDINGS).get(id)?.ownerId
  const facts = await runApart<typeof measureMedia>({ ...MEASURING, account }, path)
  const recording = records.of(RECORDINGS).get(id)
  if (!recording) return
  const { ownerId, roomId, stoppedAt = clock.isoNow() } = recording
  const finish = (saved: Stored<StoredFile>) => {
    // It may have been deleted while its file was copied.
    if (!records.of(RECORDINGS).get(id)) return files.remove(saved)
    const file = { ...facts, key: saved.key, size: saved.size }
    const changes = { file, stoppedAt, failureReason: undefined }
    settleTranscript(platform, changeRecording(platform, id, { ...changes, status: 'completed' }))
    events.announce('recording.completed', ownerId ?? '', {
      recordingId: id,
      roomId,
      duration: file.duration,
    })
  }
  await files.save(`recording${extname(path)}`, createReadStream(path), ownerId, { isGuarded: true }, finish)
}

/** This recording will never have a video. */
export function failRecording(platform: Platform, id: string): void {
  const recording = platform.records.of(RECORDINGS).get(id)
  if (!recording || recording.file) return
  const stoppedAt = recording.stoppedAt ?? platform.clock.isoNow()
  const changes = { status: 'failed', failureReason: NO_VIDEO, partialReason: undefined, stoppedAt } as const
  settleTranscript(platform, changeRecording(platform, id, changes))
}

/** The recordings that are still captured or processed, of all accounts. */
export const listUnfinished = ({ records }: Platform): StoredRecording[] =>
  records.of(RECORDINGS).list({ status: oneOf(['recording', 'processing']) })

/**
 * Whether somebody had left before a recording began, or came after its end. The room may still keep the place of
 * people who only closed the laptop. And a full disk may have kept the end from being stored in time.
 */
function wasAbsent({ state }: LiveRoom, participantId: string, { from, to }: Span): boolean {
  const stays = state ? staysOf(state, participantId) : []
  return stays.length > 0 && !wasThereBetween(stays, from, to)
}

function listPresent(room: LiveRoom, recorded: Span) {
  const present = [...room.participants.values()].filter(
    ({ person }) => !wasAbsent(room, person.participantId, recorded),
  )
  return present.map(({ person }) => ({ uid: person.participantId, name: person.name }))
}

/**
 * The people in the session's history, without those who had left before. Includes viewers of a
 * webinar, and people who have left since.
 */
function listAttended(platform: Platform, recording: StoredRecording, room: LiveRoom, recorded: Span) {
  return (findSavedSession(platform, recording)?.participants ?? [])
    .filter(({ uid }) => !recording.leftBefore?.includes(uid) && !wasAbsent(room, uid, recorded))
    .map(({ uid, name }) => ({ uid, name: room.participantOf(uid)?.person.name ?? name }))
}

/**
 * The message as a recording stores it. Null if it wasn't sent to everybody, or was sent outside
 * the recording or in a pause.
 */
function recordedMessage(
  { startedAt, pauses = [] }: StoredRecording,
  sent: KeptMessage,
  state: RoomState | null,
): RecordedMessage | null {
  const { id, userName = '', message, serverTs, isDeleted, image, file } = sent
  const isInPause = pauses.some(({ from, to = Infinity }) => serverTs >= from && serverTs < to)
  if (isDeleted || isInPause || serverTs < Date.parse(startedAt) || !isForAll(sent)) return null
  const isOfHosts = state !== null && !sent.isPinned && wereHostsAlone(state, serverTs)
  const timestamp = new Date(serverTs).toISOString()
  const attached = {
    ...(textOf(image) && { image: textOf(image) }),
    ...(isRecord(file) && { file: { name: textOf(file.name), url: textOf(file.url) } }),
  }
  return { id, senderName: userName, text: message, timestamp, ...attached, ...(isOfHosts && { isOfHosts }) }
}

/**
 * The room only keeps its latest messages, so a running recording stores those that are about to be
 * removed.
 */
export function keepLongChats(platform: Platform): void {
  liveOf(platform).messageDropped.subscribe(({ ownerId, id: roomId, state }, dropped) => {
    const session = { ownerId, roomId, sessionId: state?.sessionId ?? '' }
    for (const recording of recordingsOf(platform, session)) {
      const message = recording.status === 'recording' && recordedMessage(recording, dropped, state)
      if (message) addWords(platform, recording, { messages: [message] })
    }
  })
}

/**
 * When somebody deletes or edits a message, it also changes in finished recordings, which have
 * their own copy.
 */
export function followRewrittenChats(platform: Platform): void {
  liveOf(platform).messageRewritten.subscribe(({ ownerId, id: roomId, state }, sent) => {
    const session = { ownerId, roomId, sessionId: state?.sessionId ?? '' }
    const timestamp = new Date(sent.serverTs).toISOString()
    for (const { id, status, startedAt, stoppedAt = '' } of recordingsOf(platform, session))
      if (status !== 'recording' && startedAt <= timestamp && timestamp <= stoppedAt)
        rewriteMessage(platform, id, timestamp, sent.isDeleted ? null : sent.message)
  })
}

/**
 * Adds the room's current chat to the messages that were stored before. Messages that hosts have
 * cleared are missing.
 */
function keepChat(platform: Platform, recording: StoredRecording, state: RoomState, stoppedAt: number) {
  const { messages, chatClearedAt = 0 } = state
  const before = wordsOf(platform, recording.id).messages.filter(
    ({ timestamp }) => Date.parse(timestamp) > chatClearedAt,
  )
  const latest = messages
    .filter(({ serverTs }) => serverTs <= stoppedAt)
    .flatMap((message) => recordedMessage(recording, message, state) ?? [])
  // A crash may have left a message in both. No two have the same time, but a page can use an id again.
  const all = new Map([...before, ...latest].map((message) => [message.timestamp, message]))
  changeWords(platform, recording, { messages: [...all.values()] })
}
