/*
 * Answers over HTTP whether a named room is live, waiting or ended, or unknown when no such room
 * is found.
 */
import type { FastifyInstance } from 'fastify'
import type { Live } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'

function statusOf({ state }: LiveRoom): 'live' | 'waiting' | 'ended' {
  if (!state) return 'waiting'
  // Launch is tested before the end, so a webinar reads as ended only while `webinarLaunchedAt` is
  // unset.
  if (state.sessionType !== 'webinar' || state.webinarLaunchedAt) return 'live'
  return state.webinarEndedAt ? 'ended' : 'waiting'
}

/** Whether there is anything to watch, for pages that wait outside. */
export function statusRoute(api: FastifyInstance, live: Live) {
  api.get<{ Params: { name: string } }>('/webinar-viewer/:name/status', (request) => {
    const found = live.rooms.find(request.params.name)
    return { status: found ? statusOf(found.room) : 'unknown', webinarId: null }
  })
}
