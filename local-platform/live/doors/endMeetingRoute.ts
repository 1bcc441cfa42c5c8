/*
 * Registers a POST route that looks up a live room, works out who is asking from the request's
 * caller and grant, and ends the meeting or just its webinar. Rights are checked before the room's
 * state, so somebody who may not end it doesn't learn whether it is running.
 */
import type { FastifyInstance } from 'fastify'
import { bodyOf } from '../../ground/http/fields'
import { forbidden, notSignedIn, Refusal } from '../../ground/refusal'
import type { LivePlatform } from '../live'
import { endMeeting, endWebinar } from '../session/endMeeting'
import { Denied } from '../socket/denied'
import { identifyAsker } from './identifyAsker'
import { grantIn, needLiveRoom } from './tokenRoutes'

/** The way to end a meeting for a page whose room socket does not answer. */
export function endMeetingRoute(api: FastifyInstance, live: LivePlatform) {
  api.post<{ Params: { name: string } }>('/agora/force-end-meeting/:name', (request) => {
    const found = needLiveRoom(live, request.params.name)
    const { room } = found
    const body = bodyOf(request)
    const sentGrant = grantIn(request, body)
    const asker = identifyAsker(live, found, live.platform.callers.find(request), sentGrant)
    const { caller, grant } = asker
    // Whoever showed an account or a grant is known but lacks the right; with neither, they are
    // told to sign in.
    if (!asker.runsRoom)
      throw caller || sentGrant ? forbidden('Only a host can end this meeting.') : notSignedIn()
    const sessionId = body.text('sessionId')
    const { state } = room
    const isWebinarEnd = body.flag('webinarEnd')
    // Two hosts may press at once: the second one has ended nothing.
    if (!state || (isWebinarEnd && !state.webinarLaunchedAt)) return { success: true, alreadyEnded: true }
    // A page that sends no sessionId skips this check and ends whatever session is running now.
    if (sessionId && sessionId !== state.sessionId) {
      throw new Refusal(409, 'Another session has started meanwhile.', { code: 'end_for_another_run' })
    }
    try {
      const end = isWebinarEnd ? endWebinar : endMeeting
      const endedBy = { userId: caller?.user.id ?? null, participantId: grant?.participantId ?? '' }
      end(live, room, { launchedAt: body.number('launchedAt'), endedBy })
    } catch (error) {
      // A Denied from the end functions becomes a 409 with its reason as the code; other errors
      // pass through unchanged.
      if (error instanceof Denied) throw new Refusal(409, error.message, { code: error.reason })
      throw error
    }
    return { success: true }
  })
}
