/*
 * Serves the HTTP routes with which the managers of a room start, pause, resume and stop its
 * recording and ask for its status. Both groups of routes work on one Recorder, so a stop finds
 * what a start began. Starting returns a sealed grant that names the room, the recording and its
 * holder, and a later stop can send it in a header instead of a sign-in. Between start and stop,
 * the recording's own browser reports that it is ready, which lets the capture begin.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { cutText, recordOf, textOf } from '@protocol/fields'
import { bodyOf } from '../../ground/http/fields'
import { badRequest, forbidden, notFound, Refusal } from '../../ground/refusal'
import type { PersonAtDoor } from '../../live/doors/describeEntrant'
import { liveOf } from '../../live/live'
import { roomOfRecorderPass } from '../../live/people/joinAsRecorder'
import type { LiveRoom } from '../../live/rooms/liveRoom'
import { Receipts } from '../../live/rooms/receipts'
import type { RoomState } from '../../live/rooms/roomState'
import type { Family, Platform } from '../../platform'
import { isThere } from '../streaming/broadcasts'
import { capturesOf } from './capture/captures'
import { mayStillManage, needRoomManager } from './needRoomManager'
import { Recorder } from './Recorder'
import type { RoomRecording } from './RoomRecording'

type RoomRequest = FastifyRequest<{ Params: { room: string } }>

interface StopGrant {
  roomId: string
  sid: string
  /** The person who got this grant. Null for grants of earlier versions. */
  holder?: PersonAtDoor | null
}

const KEPT_STOPS = 1000

const stopGrantFor = ({ seals }: Platform, { room, sid }: RoomRecording, holder: PersonAtDoor | null) => ({
  sid,
  stopGrant: seals.seal('recording-stop', { roomId: room.id, sid, holder } satisfies StopGrant),
})

const roomInBody = (platform: Platform, request: FastifyRequest) =>
  needRoomManager(platform, request, bodyOf(request).text('meetingId'))

/**
 * A recording counts as running in every state but 'saving', so one that is still 'starting'
 * already reads as isRecording: true. While it saves, the sid is still given, so that a page can
 * tell which recording is stopping.
 */
function statusOf(recording: RoomRecording | undefined) {
  if (!recording) return { isRecording: false }
  const { sid, startedAt } = recording
  return recording.at === 'saving'
    ? { isRecording: false, sid, stopping: true, captureStopped: true }
    : { isRecording: true, sid, recordingMode: 'cloud', startedAt: new Date(startedAt).toISOString() }
}

/** Everybody in a meeting reads that they are recorded, and must see by whom. */
function needStateInside(room: LiveRoom, person: PersonAtDoor | null): RoomState {
  if (!room.state || !person || !isThere(room, person))
    throw new Refusal(409, 'Join the room before you record it.')
  return room.state
}

function controlRoutes(api: FastifyInstance, platform: Platform, recorder: Recorder) {
  api.post('/recording/start', async (request) => {
    const { room, record, isHost, person } = roomInBody(platform, request)
    const body = bodyOf(request)
    // Only an explicit false forbids recording; a room record without this setting allows it. This
    // setting belongs to the room, while the host controls read next belong to the running
    // session.
    if (record.allowRecording === false) throw forbidden('Recording is disabled for this room.')
    const { recordingOff, recordingByHostOnly } = needStateInside(room, person).hostControls
    if (recordingOff) throw forbidden('Recording is disabled for this session.')
    // Passing needRoomManager is not enough here, because it also lets in people for whom isHost
    // is false.
    if (recordingByHostOnly && !isHost) throw forbidden('Only the host can record in this room.')
    const recording = await recorder.start(room, {
      sessionGroupId: cutText(body.text('sessionGroupId'), 200),
      mutesNotificationSounds: body.flag('muteNotificationSounds'),
    })
    return { success: true, ...stopGrantFor(platform, recording, person) }
  })

  api.get('/recording/status/:room', (request: RoomRequest) => {
    const { room } = needRoomManager(platform, request, request.params.room)
    // Spread last into the answer, so a switched fault can override any real field of the status.
    const pretended = recordOf(platform.faults.switched('recording.status')?.answer)
    return { recordingAvailable: true, ...statusOf(recorder.of(room)), ...pretended }
  })

  // The grant is made out to whoever asks, not to the person who started the recording. Its later
  // use is therefore judged by the asker's own rights.
  api.get('/recording/stop-grant/:room', (request: RoomRequest) => {
    const { room, person } = needRoomManager(platform, request, request.params.room)
    const recording = recorder.of(room)
    if (!recording) throw notFound('Nothing is being recorded.')
    return stopGrantFor(platform, recording, person)
  })

  for (const action of ['pause', 'resume']) {
    api.post(`/recording/${action}`, (request) => {
      const { room, person } = roomInBody(platform, request)
      // Resuming needs the person inside the meeting, as starting does, because people are then
      // recorded again. Pausing also works from outside.
      if (action === 'resume') needStateInside(room, person)
      const recording = recorder.of(room)
      if (recording?.at === 'starting') return { success: false, reason: 'not_ready' }
      // Covers both a room without a recording and one that is already saving. Neither is an error
      // for the page: the request succeeds and carries a reason.
      if (recording?.at !== 'recording') return { success: false, reason: 'not_recording' }
      recording.setPaused(action === 'pause')
      return { success: true }
    })
  }

  api.post('/recording/ready', (request) => {
    // The recorder's pass identifies the room here, so neither a manager's sign-in nor a meetingId
    // is needed. If the room has no capture by now, the answer is released: false.
    const room = roomOfRecorderPass(liveOf(platform), bodyOf(request).text('readyToken'))
    if (!room) throw forbidden()
    const capture = capturesOf(platform).find(room.id)
    capture?.begin()
    return { released: capture !== undefined }
  })
}

function stopRoutes(api: FastifyInstance, platform: Platform, recorder: Recorder) {
  const answers = new Receipts<object>(KEPT_STOPS)

  /**
   * Without a `sid`, any running recording is stopped. A repeated command gets its first answer and
   * stops nothing.
   */
  function stopOnce(room: LiveRoom, commandId: string, sid: string | null): object {
    // The room is part of the key, so equal command ids in two rooms do not meet. Without a
    // command id the key is just 'demo:' for a room 'demo', but nothing is ever stored under it,
    // so each such request is carried out.
    const key = `${room.id}:${cutText(commandId, 100)}`
    const earlier = answers.get(key)
    if (earlier) return earlier
    const recording = recorder.of(room)
    if (!recording) throw notFound('Nothing is being recorded.')
    if (recording.at === 'saving') throw new Refusal(409, 'Your recording is still saving.')
    // A late stop for an older recording must not end the one that runs now. It counts as a
    // success, since the recording it names is no longer running.
    if (sid !== null && sid !== recording.sid) return { success: true, supersededByNewerSession: true }
    // Read before stop(), which may change the state. A recording stopped while 'starting' gives
    // captureStopped: false. The answer does not wait for stop() to finish.
    const hasFootage = recording.at === 'recording'
    void recording.stop()
    const answer =
      sid === null ? { success: true, forced: true } : { success: true, captureStopped: hasFootage }
    // Only a real stop is remembered. Refusals and superseded answers are worked out afresh when
    // the same command comes again.
    if (commandId) answers.set(key, answer)
    return answer
  }

  /** The grant stops its own recording, also when its holder has meanwhile lost their sign-in. */
  function needRoomToStop(request: FastifyRequest, sid: string): LiveRoom {
    const grant = platform.seals.open<StopGrant>('recording-stop', request.headers['x-recording-stop-grant'])
    const live = liveOf(platform)
    // A grant counts only for the sid that the request names. With another sid, or if its room
    // cannot be found, the request needs an ordinary manager's sign-in instead.
    const room = grant?.sid === sid ? live.rooms.byId(grant.roomId) : null
    if (!room) return roomInBody(platform, request).room
    if (grant?.holder && !mayStillManage(live, room, grant.holder))
      throw forbidden('Only a host can do this.')
    return room
  }

  const commandOf = (request: FastifyRequest) => textOf(request.headers['x-recording-stop-id'])

  api.post('/recording/stop', (request) => {
    const sid = bodyOf(request).text('sid')
    const room = needRoomToStop(request, sid)
    // Checked after access, so someone without rights is refused before learning what the request
    // lacks.
    if (!sid) throw badRequest('Name the recording to stop.', { code: 'recording_sid_required' })
    return stopOnce(room, commandOf(request), sid)
  })

  // Takes no grant. An empty sid becomes null and stops whatever runs, while a given sid is
  // compared as in an ordinary stop.
  api.post('/recording/force-stop', (request) =>
    stopOnce(roomInBody(platform, request).room, commandOf(request), bodyOf(request).text('sid') || null),
  )

  // A page reports a stop that it could not confirm. If that recording still runs, the stop never arrived.
  api.post('/recording/stop-feedback', (request) => {
    const { room } = roomInBody(platform, request)
    const body = bodyOf(request)
    const recording = recorder.of(room)
    // The sid must match, so a late report cannot end a newer recording. Passing on the command id
    // means that a delayed stop with the same id gets the stored answer.
    if (recording?.sid === body.text('sid') && recording.at !== 'saving') {
      stopOnce(room, body.text('commandId'), recording.sid)
    }
    return { success: true }
  })
}

/**
 * Cloud recording. The platform opens a browser that watches the room, and records what it shows.
 */
export const recorderFamily: Family = {
  routes(api, platform) {
    const recorder = new Recorder(platform)
    controlRoutes(api, platform, recorder)
    stopRoutes(api, platform, recorder)
    api.addHook('onClose', async () => {
      await Promise.all([recorder.close(), capturesOf(platform).closeAll()])
    })
  },
}
