import type { FastifyInstance, FastifyRequest } from 'fastify'
import { isLoopbackHost } from '@protocol/loopback'
import { isSeedKind, type SeedKind } from '../../demoHost'
import { mediaControls } from '../../live/media/mediaControls'
import { speechControls } from '../../live/speech/speechRoutes'
import type { Platform } from '../../platform'
import { isAllowedOrigin } from '../http/allowOrigins'
import { bodyOf } from '../http/fields'
import { badRequest, forbidden } from '../refusal'

/**
 * Any website can send a form to this machine, and any host name can lead here. So only requests
 * from the platform's own pages are accepted.
 */
function refuseOtherSites({ routeOptions, hostname, headers: { origin, host } }: FastifyRequest) {
  if (!routeOptions.url?.startsWith('/local/')) return
  if (isLoopbackHost(hostname) && (origin === undefined || isAllowedOrigin(origin, host))) return
  throw forbidden('The controls answer only to this machine and its own pages.')
}

/** What tests may do to the platform. These routes exist only when the installation was started for tests. */
export function controlRoutes(
  app: FastifyInstance,
  platform: Platform,
  reset: (kind?: SeedKind) => Promise<void>,
) {
  const { outbox, log, clock, faults } = platform
  log.isKept = true
  app.addHook('onRequest', async (request) => refuseOtherSites(request))
  mediaControls(app, platform)
  speechControls(app, platform)
  app.get('/local/routes', () => app.allRoutes)
  app.get('/local/outbox', () => outbox.list())
  app.get('/local/log', () => log.list())
  app.post('/local/reset', async (request) => {
    const seed = bodyOf(request).text('seed') || undefined
    if (seed !== undefined && !isSeedKind(seed)) throw badRequest('There is no such seed.')
    await reset(seed)
    return { success: true }
  })
  app.post('/local/clock', async (request) => {
    const aheadMs = bodyOf(request).number('aheadMs')
    if (aheadMs === null) throw badRequest('"aheadMs" says how far the clock runs ahead, in milliseconds.')
    clock.moveTo(aheadMs)
    // Lets the timers run first that are due now, so that a test finds their work done.
    await new Promise((resolve) => setTimeout(resolve, 0))
    return { aheadMs, now: clock.isoNow() }
  })
  app.get('/local/faults', () => faults.list())
  app.post('/local/faults', (request) => {
    faults.add(request.body)
    return faults.list()
  })
  app.delete('/local/faults', () => {
    faults.clear()
    return faults.list()
  })
}
