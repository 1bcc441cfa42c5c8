import type { FastifyInstance, FastifyRequest } from 'fastify'
import { listOf } from '@protocol/fields'
import { VIEWER_ID_PREFIX, type ViewerState } from '@protocol/room/viewers'
import { text } from '@/lib/language/text'
import { bodyOf, queryOf } from '../../ground/http/fields'
import { OPEN_TO_VISITORS } from '../../ground/http/openToVisitors'
import { badRequest, forbidden, notFound, notSignedIn } from '../../ground/refusal'
import { identifyAsker } from '../doors/identifyAsker'
import { grantIn } from '../doors/tokenRoutes'
import type { LivePlatform } from '../live'
import { Denied } from '../socket/denied'
import type { Handlers } from '../socket/roomCaller'
import { readAdmissionToken, viewerIdOf } from './admissionTokens'
import { asSeat, goAway, needViewer, needWatching, noSeat, releaseSeat } from './seats'
import { viewerStateOf } from './viewerState'

type RoomRequest = FastifyRequest<{ Params: { name: string } }>

const STATE_PATH = '/agora/meeting-state/:name'

/** The viewer state whole, and each part of it by itself. */
const VIEWS: Record<string, (state: ViewerState, types: string[]) => object> = {
  'viewer-state': (state) => state,
  'live-polls': ({ polls }) => ({ polls }),
  'active-elements': ({ elements }, types) => ({
    elements: elements.filter(({ type }) => types.length === 0 || types.includes(type)),
  }),
  'brand-kit': ({ brandKit }) => ({ brandKit }),
  'raised-hands': ({ raisedHands }) => ({ raisedHands }),
  spotlight: ({ spotlight }) => spotlight,
}

function stateRoutes(api: FastifyInstance, live: LivePlatform) {
  for (const [kind, view] of Object.entries(VIEWS)) {
    api.get(`${STATE_PATH}/${kind}`, (request: RoomRequest) => {
      const query = queryOf(request)
      const { room, state } = needWatching(live, request.params.name, query)
      const types = query.text('types').split(',').filter(Boolean)
      const now = live.platform.clock.now()
      return { ...view(viewerStateOf(room, state), types), serverNow: now, requestReceivedAt: now }
    })
  }
}

/** Runs one of the room's handlers for a request, and words its refusal. */
async function carryOut(run: () => unknown) {
  try {
    await run()
    return { success: true }
  } catch (error) {
    if (!(error instanceof Denied)) throw error
    if (error.reason === 'not_found') throw notFound(error.message)
    const message =
      error.reason === 'ALREADY_VOTED' ? text('You have already voted in this poll.') : error.message
    throw badRequest(message || 'The room did not take this.', { code: error.reason })
  }
}

function elementRoutes(api: FastifyInstance, live: LivePlatform, handlers: Handlers) {
  api.post('/polls/:name/vote', OPEN_TO_VISITORS, (request) => {
    const body = bodyOf(request)
    const room = live.rooms.find(body.text('meetingId'))?.room
    const seat = room?.audience.seats.get(viewerIdOf(live.platform, body.text('sessionId')))
    if (!room?.state || !seat) throw noSeat()
    const voter = asSeat(live, room, room.state, seat)
    const vote = {
      meetingId: room.key,
      elementId: (request as RoomRequest).params.name,
      optionIndices: listOf(body.all.optionIndices) as number[],
      optionTexts: listOf(body.all.optionTexts) as string[],
      pollRound: body.text('pollRound'),
    }
    return carryOut(() => handlers['meeting-state:poll-vote']?.(vote, voter))
  })

  for (const click of ['cta-click', 'product-click'] as const) {
    api.post(`${STATE_PATH}/${click}`, OPEN_TO_VISITORS, (request) => {
      const body = bodyOf(request)
      const caller = needViewer(live, (request as RoomRequest).params.name, body)
      const on = { meetingId: caller.room.key, elementId: body.text('elementId') }
      const clicked = { ...on, productId: body.text('productId') }
      return carryOut(() => handlers[`meeting-state:${click}`]?.(clicked, caller))
    })
  }
}

function listViewers(live: LivePlatform, request: RoomRequest) {
  const { platform, rooms } = live
  const found = rooms.find(request.params.name)
  if (!found) throw notFound()
  const sentGrant = grantIn(request)
  const { caller, runsRoom, standing } = identifyAsker(live, found, platform.callers.find(request), sentGrant)
  if (!runsRoom) throw caller || sentGrant ? forbidden() : notSignedIn()
  return found.room.audience.present().map(({ id, participant }) => ({
    sessionId: id.slice(VIEWER_ID_PREFIX.length),
    name: participant.person.name,
    // A guest who was made co-host reads no addresses.
    email: (standing && participant.email) ?? '',
  }))
}

/**
 * Only the latest token counts: the page may have come back before its request to leave arrived.
 */
function leave(live: LivePlatform, request: RoomRequest) {
  const body = bodyOf(request)
  const room = live.rooms.find(request.params.name)?.room
  const seat = room?.audience.seats.get(viewerIdOf(live.platform, body.text('viewerSessionId')))
  if (!room || !seat) return
  const token = readAdmissionToken(live.platform, room, seat.id, body.text('viewerAdmissionToken'))
  if (token?.serial !== seat.serial) return
  if (body.flag('leftOnPurpose')) releaseSeat(live, room, seat, 'left')
  else goAway(room, seat)
}

/** What attendees read and do beside their socket, and the list of them for those who run the room. */
export function viewerRoutes(api: FastifyInstance, live: LivePlatform, handlers: Handlers) {
  stateRoutes(api, live)
  elementRoutes(api, live, handlers)
  api.get('/webinar-viewer/:name/viewers', (request: RoomRequest) => ({
    viewers: listViewers(live, request),
  }))
  api.post('/webinar-viewer/:name/leave', OPEN_TO_VISITORS, (request) => {
    leave(live, request as RoomRequest)
    return { success: true }
  })
}
