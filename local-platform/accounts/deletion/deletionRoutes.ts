import type { FastifyInstance } from 'fastify'
import { bodyOf } from '../../ground/http/fields'
import { badRequest } from '../../ground/refusal'
import type { Platform } from '../../platform'
import { tokenOf } from '../users/callers'
import type { Deletions } from './deletions'

export function deletionRoutes(api: FastifyInstance, { callers, signIns }: Platform, deletions: Deletions) {
  api.post('/auth/delete-account', async (request) => {
    const body = bodyOf(request)
    if (body.text('confirmation') !== 'DELETE') throw badRequest('Type DELETE to confirm.')
    const { user } = await callers.needWithPassword(request, body.text('password'))
    return { success: true, ...deletions.start(user.id) }
  })

  // Answers without a session too: the token may be that of the status, or of a sign-in that has ended.
  api.get('/auth/account-deletion-status', (request) => {
    const token = tokenOf(request)
    const userId = signIns.userIdOf(token)
    const status = userId ? deletions.of(userId) : deletions.byStatusToken(token)
    if (status) return { success: true, ...status }
    return signIns.findAny(token)?.endReason === 'signed_out'
      ? { success: true, signedOut: true }
      : { success: true }
  })
}
