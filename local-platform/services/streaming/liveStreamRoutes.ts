import type { FastifyInstance, FastifyRequest } from 'fastify'
import { textOf } from '@protocol/fields'
import { hasTeamPermission } from '@protocol/teamRoles'
import { wait } from '@/lib/async/wait'
import { text } from '@/lib/language/text'
import { bodyOf, queryOf } from '../../ground/http/fields'
import { noteShared } from '../../ground/http/limitUnfinished'
import { forbidden, notFound, Refusal } from '../../ground/refusal'
import { isClosedToAudience } from '../../live/clinic/isForPatients'
import { liveOf } from '../../live/live'
import type { LiveRoom } from '../../live/rooms/liveRoom'
import type { RoomState } from '../../live/rooms/roomState'
import { isWebinarOver } from '../../live/session/kinds'
import { holdStarted } from '../../live/session/nextEvent'
import { setLiveStreaming } from '../../live/session/tellSession'
import type { Platform } from '../../platform'
import { isKeptOutside } from '../../workspace/rooms/pastMeetings'
import { needBrowser } from '../recorder/capture/captures'
import { needRoomManager } from '../recorder/needRoomManager'
import { broadcastsOf, isThere } from './broadcasts'
import { Converters } from './converters'
import { MASTER_PLAYLIST } from './HlsStream'

type RoomRequest = FastifyRequest<{ Params: { room: string } }>
type FileRequest = FastifyRequest<{ Params: { ticket: string; file: string } }>

/** A player gives a playlist twenty seconds. */
const FIRST_SEGMENT_WAIT_MS = 15_000
const REFUSAL_CODES = { missing: 'WEBINAR_ROOM_NOT_FOUND', forbidden: 'WEBINAR_BROADCAST_FORBIDDEN' }

const notOpen = () => new Refusal(409, 'Join the room before you go live.')

/** The capture shows the room's own stage, so a layout changes nothing here. An older one is refused all the same. */
function layoutTaker() {
  const revisions = new WeakMap<RoomState, number>()
  return (state: RoomState | null, request: FastifyRequest) => {
    if (!state) throw notOpen()
    const revision = bodyOf(request).number('layoutRevision') ?? 0
    if (revision < (revisions.get(state) ?? 0)) throw new Refusal(409, 'A newer layout is already in use.')
    revisions.set(state, revision)
    return { failed: [] }
  }
}

/**
 * Where a doctor may be with a patient, only the clinic's doctors may stream: no specialist from
 * outside, and no colleague who may not see patients.
 */
function needStreamer(
  platform: Platform,
  request: FastifyRequest,
  found: ReturnType<typeof needRoomManager>,
) {
  const { room, standing } = found
  const caller = platform.callers.find(request)
  const seesPatients = caller !== null && standing !== null && !isKeptOutside(platform, caller, room)
  if (isClosedToAudience(platform, room) && !seesPatients) throw forbidden('Only a host can do this.')
  return found
}

/** People who start a stream must be in the room, so that the others see them. */
function needPresence(platform: Platform, { room, person }: ReturnType<typeof needRoomManager>) {
  if (!person || !isThere(room, person)) throw notOpen()
  holdStarted(liveOf(platform), room, room.participantOf(person.participantId))
  if (!room.state) throw notOpen()
  return { state: room.state, person }
}

/** The audience of an ended webinar has left for its replay, so nobody would see a second start. */
function needNoEndedWebinar(state: RoomState) {
  if (state.sessionType !== 'webinar' || !isWebinarOver(state)) return
  throw new Refusal(
    409,
    text(
      'Your attendees have left. To go live again, choose End Meeting for All, then schedule a new webinar.',
    ),
    { code: 'WEBINAR_ALREADY_ENDED' },
  )
}

/** Going live to outside platforms. */
export function converterRoutes(api: FastifyInstance, platform: Platform) {
  const converters = new Converters(platform)
  const takeLayout = layoutTaker()
  const find = (request: FastifyRequest) =>
    needRoomManager(platform, request, bodyOf(request).text('channelName'))

  api.post('/agora/streaming/start', (request) => {
    const found = needStreamer(platform, request, find(request))
    const { state, person: starter } = needPresence(platform, found)
    const { room, askedBy: startedBy } = found
    const caller = platform.callers.find(request)
    const mayUseOwn = caller && hasTeamPermission(caller.member ?? caller.role, 'studio.manageSession')
    const workspaceId = mayUseOwn ? caller.accountId : undefined
    return {
      ...converters.start(room, state, bodyOf(request), { startedBy, starter, workspaceId }),
      channelName: room.key,
    }
  })
  api.get('/agora/streaming/running', (request) => {
    const { room } = needRoomManager(platform, request, queryOf(request).text('channelName'))
    return { converters: converters.running(room) }
  })
  api.post('/agora/streaming/stop', (request) => ({
    results: converters.stop(find(request).room, bodyOf(request)),
  }))
  api.post('/agora/streaming/layout', (request) => takeLayout(find(request).room.state, request))

  const { rooms, webinarEnded, nextPatientCame } = liveOf(platform)
  rooms.followChanges((room) => converters.stopThoseOfFormerHosts(room))
  webinarEnded.subscribe((room, state) => converters.endAll(room, state))
  // A clinic's next patient has not agreed to be seen by the audience of the one before.
  nextPatientCame.subscribe((room) => room.state && converters.endAll(room, room.state))
  platform.events.on('participant.left', ({ data }) => {
    const mayBeBack = data.reason !== 'left' && data.isPageClosed !== true
    const room = rooms.byId(textOf(data.roomId))
    if (room) converters.endLeftBehind(room, textOf(data.participantId), { mayBeBack })
  })
}

/** The platform's own stream: its start and stop for hosts, its playlists and segments for those inside. */
export function broadcastRoutes(api: FastifyInstance, platform: Platform) {
  const broadcasts = broadcastsOf(platform)
  const takeLayout = layoutTaker()
  const find = (request: RoomRequest) =>
    needRoomManager(platform, request, request.params.room, REFUSAL_CODES)

  api.post('/webinar-broadcast/:room/start', (request: RoomRequest) => {
    const found = needStreamer(platform, request, find(request))
    const { state, person } = needPresence(platform, found)
    const { room, askedBy } = found
    needNoEndedWebinar(state)
    needBrowser()
    const broadcast = broadcasts.open(room)
    broadcast.hosts.set(askedBy, person)
    state.hasOwnStream = true
    room.changed()
    return {
      status: 'live',
      startedAt: new Date(broadcast.startedAt).toISOString(),
      converterIds: [],
      playbackUrl: broadcasts.addressOf(broadcast, askedBy),
    }
  })

  function end(room: LiveRoom) {
    broadcasts.stop(room.id)
    if (room.state) room.state.hasOwnStream = false
    room.changed()
    room.tell('meeting-state:streams-ended', { converterIds: [], ownStream: true }, { to: 'managers' })
  }

  api.post('/webinar-broadcast/:room/stop', (request: RoomRequest) => {
    end(find(request).room)
    return { success: true }
  })
  platform.events.on('participant.left', ({ data }) => {
    const room = liveOf(platform).rooms.byId(textOf(data.roomId))
    if (!room?.state || !broadcasts.isLeftBehind(room)) return
    end(room)
    setLiveStreaming(platform, room, room.state, !!room.state.converters?.length)
  })

  api.post('/webinar-broadcast/:room/layout', (request: RoomRequest) =>
    takeLayout(find(request).room.state, request),
  )

  api.get('/webinar-stream/:ticket/:file', async ({ params: { ticket, file } }: FileRequest, reply) => {
    // Pages on an agency's domain play it, too. They also have to read when it has ended.
    void reply.header('Access-Control-Allow-Origin', '*')
    const broadcast = broadcasts.needForPlayer(ticket)
    if (file === MASTER_PLAYLIST && !broadcast.feed?.stream.isPlayable) {
      const waiting = new AbortController()
      await Promise.race([broadcasts.feed(broadcast), wait(FIRST_SEGMENT_WAIT_MS, waiting.signal)])
      waiting.abort()
    }
    // The viewer may have been removed while waiting.
    const { stream } = broadcasts.needByTicket(ticket).feed ?? {}
    if (!stream?.isPlayable) throw new Refusal(503, 'The stream is starting.', { retryAfterSeconds: 2 })
    const content = stream.file(file)
    if (!content) throw notFound()
    noteShared(reply.raw)
    const type = file.endsWith('.m3u8') ? 'application/vnd.apple.mpegurl' : 'video/mp4'
    return reply.type(type).header('Cache-Control', 'no-store').send(content)
  })
}
