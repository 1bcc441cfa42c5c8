import type { FastifyInstance } from 'fastify'
import { text } from '@/lib/language/text'
import { bodyOf } from '../../ground/http/fields'
import { badRequest, Refusal } from '../../ground/refusal'
import { openPayoutOf } from '../../partners/ledger/payouts'
import type { Platform } from '../../platform'
import { tokenOf } from '../users/callers'
import type { Deletions } from './deletions'

/**
 * Refuses to delete an account with an open payout. The request and the address for the money would
 * be deleted, too.
 */
export function needNoPayout(platform: Platform, userId: string, sentence: string) {
  if (openPayoutOf(platform, userId, 'referral') ?? openPayoutOf(platform, userId, 'studio'))
    throw new Refusal(409, sentence)
}

const PAYOUT_IS_OPEN = text(
  'A payout is still on its way to you. Delete your account once you have it, or write to support.',
)

export function deletionRoutes(api: FastifyInstance, platform: Platform, deletions: Deletions) {
  const { callers, signIns } = platform
  api.post('/auth/delete-account', async (request) => {
    const body = bodyOf(request)
    if (body.text('confirmation') !== 'DELETE') throw badRequest('Type DELETE to confirm.')
    const { user } = await callers.needWithPassword(request, body.text('password'))
    needNoPayout(platform, user.id, PAYOUT_IS_OPEN)
    return { success: true, ...deletions.start(user.id) }
  })

  // Needs no running session: the token may be a `statusToken`, or that of a sign-in that has ended.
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
