/*
 * Serves the assistant's routes for chats, recaps and the rooms that she joins by herself. Each
 * recap or auto-join route first settles who is asking and what they may do, then hands over to
 * the functions of `oxaSessions` and wraps the result with `answered`.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { bodyOf, queryOf, type IdRequest } from '../ground/http/fields'
import { forbidden, notFound } from '../ground/refusal'
import type { Family, Platform } from '../platform'
import { needPermission, needRoom } from '../workspace/rooms/roomAccess'
import { chatRoutes } from './chat/chatRoutes'
import { answered, needOxaCaller } from './oxaCallers'
import {
  findOxaSession,
  isAutoJoinOn,
  listOxaSessions,
  listRecapDigests,
  setAutoJoin,
  showOxaSession,
} from './oxaSessions'
import { seedAssistant } from './seedAssistant'

function recapRoutes(api: FastifyInstance, platform: Platform) {
  // Recaps have a switch of their own besides the one for the whole assistant. Only an explicit
  // `false` turns them off; a missing field leaves them on.
  function needReaderId(request: FastifyRequest): string {
    const { user } = needOxaCaller(platform, request)
    if (user.oxaRecaps === false) throw forbidden('Recaps are switched off for this account.')
    return user.id
  }

  api.get('/oxa/recaps', (request) => answered(listRecapDigests(platform, needReaderId(request))))

  api.get('/oxa/sessions', (request) => {
    const [userId, query] = [needReaderId(request), queryOf(request)]
    const sessions = listOxaSessions(platform, userId, query.text('meetingId'), query.text('sessionId'))
    // What a session shows depends on its reader, so it is shaped for each request and never sent
    // as stored.
    return answered(sessions.map((session) => showOxaSession(session, userId)))
  })

  api.get('/oxa/sessions/:id', (request: IdRequest) => {
    const userId = needReaderId(request)
    const session = findOxaSession(platform, userId, request.params.id)
    // Sessions are searched on behalf of the reader, so somebody else's session gets the same
    // answer as an unknown id.
    if (!session) throw notFound()
    return answered(showOxaSession(session, userId))
  })
}

function autoJoinRoutes(api: FastifyInstance, platform: Platform) {
  // Reading the setting takes the right to edit rooms too, as both routes come through here.
  function needEditableRoom(request: IdRequest) {
    const caller = needOxaCaller(platform, request)
    const room = needRoom(platform, caller, request.params.id)
    needPermission(caller, 'rooms.edit')
    return room
  }

  api.get('/oxa/rooms/:id/auto-join', (request: IdRequest) =>
    answered({ enabled: isAutoJoinOn(platform, needEditableRoom(request).id) }),
  )

  api.put('/oxa/rooms/:id/auto-join', (request: IdRequest) => {
    const room = needEditableRoom(request)
    // Anything but a literal `true`, such as the text "true" or a missing field, switches it off.
    const enabled = bodyOf(request).all.enabled === true
    setAutoJoin(platform, room, enabled)
    return answered({ enabled })
  })
}

/**
 * The assistant outside live rooms: her conversations, her recaps, and the rooms that she joins
 * automatically.
 */
export const assistantFamily: Family = {
  routes(api, platform) {
    chatRoutes(api, platform)
    recapRoutes(api, platform)
    autoJoinRoutes(api, platform)
  },
  seed(platform, { hostId, isForChecks }) {
    if (isForChecks) seedAssistant(platform, hostId)
  },
}
