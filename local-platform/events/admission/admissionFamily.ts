/*
 * Connects admission to the platform: it adds the route on which attendees ask to watch, and hands
 * the live part a way to read an event's starting controls. It also tells a room's audience when
 * its broadcast changes.
 */
import type { FastifyRequest } from 'fastify'
import { bodyOf } from '../../ground/http/fields'
import { OPEN_TO_VISITORS } from '../../ground/http/openToVisitors'
import { Refusal } from '../../ground/refusal'
import { liveOf } from '../../live/live'
import type { Family } from '../../platform'
import { broadcastsOf } from '../../services/streaming/broadcasts'
import { sessionsIn } from '../eventRecords'
import { readStartingControls } from '../eventSettings'
import { admitAttendee } from './admitAttendee'
import { attributeVisitors } from './linkAttribution'

/** Who may watch a webinar, and from where. */
export const admissionFamily: Family = {
  routes(api, platform) {
    const live = liveOf(platform)

    api.post('/webinar-viewer/:name/admit', OPEN_TO_VISITORS, (request, reply) => {
      // Checked before anything else, so a paused server does no admission work and tells the page
      // when to retry.
      if (live.isPaused)
        throw new Refusal(503, 'It is busy right now.', { code: 'SERVER_BUSY', retryAfterSeconds: 5 })
      const { name } = (request as FastifyRequest<{ Params: { name: string } }>).params
      const answer = admitAttendee(live, name, bodyOf(request), platform.callers.find(request))
      return reply.code(answer.admitted ? 200 : 202).send(answer)
    })

    // An id without a session is read like an event without settings.
    live.controlsOfEvent = (eventId) => readStartingControls(sessionsIn(platform).get(eventId) ?? {})
    attributeVisitors(api, platform)
    broadcastsOf(platform).changed.subscribe((room) => room.audience.tell('viewer:source-changed'))
  },
}
