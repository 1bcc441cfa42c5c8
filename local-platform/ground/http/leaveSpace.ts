import type { FastifyInstance } from 'fastify'
import type { Platform } from '../../platform'
import { MB } from './bodyLimits'

/** Far more than a workspace adds in weeks, files apart. */
const MAX_ADDED_BYTES = 50 * MB

/**
 * When the disk is nearly full, uploads are refused. But small records could fill the rest within
 * two minutes. So from then on each account can only add a little, until there is space again.
 */
export function leaveSpace(
  app: FastifyInstance,
  { callers, files, records }: Pick<Platform, 'callers' | 'files' | 'records'>,
) {
  const added = new Map<string, number>()

  app.addHook('onRoute', (route) => {
    if ([route.method].flat().some((method) => method === 'GET' || method === 'HEAD')) return
    const handle = route.handler
    route.handler = function (request, reply) {
      const answer = (): unknown => handle.call(this, request, reply)
      if (files.hasSpace()) {
        added.clear()
        return answer()
      }
      const accountId = callers.find(request)?.accountId
      if (!accountId) return answer()
      const before = added.get(accountId) ?? 0
      if (before > MAX_ADDED_BYTES) files.needSpace()
      const used = records.usedBytes()
      try {
        return answer()
      } finally {
        added.set(accountId, before + records.usedBytes() - used)
      }
    }
  })
}
