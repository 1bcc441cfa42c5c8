import type { FastifyInstance } from 'fastify'
import { bodyOf } from '../http/fields'
import { badRequest } from '../refusal'
import { mediaControls } from '../../live/media/mediaControls'
import type { Platform } from '../../platform'

/** What tests may do to the platform. These routes exist only when the installation was started for tests. */
export function controlRoutes(app: FastifyInstance, platform: Platform, reset: () => Promise<void>) {
  const { outbox, log, clock, faults } = platform
  mediaControls(app, platform)
  app.get('/local/outbox', () => outbox.list())
  app.get('/local/log', () => log.list())
  app.post('/local/reset', async () => {
    await reset()
    return { success: true }
  })
  app.post('/local/clock', (request) => {
    const aheadMs = bodyOf(request).number('aheadMs')
    if (aheadMs === null) throw badRequest('"aheadMs" says how far the clock runs ahead, in milliseconds.')
    clock.moveTo(aheadMs)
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
