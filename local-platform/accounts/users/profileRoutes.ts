import type { FastifyInstance } from 'fastify'
import { MB, upTo, USUAL_BODY_BYTES } from '../../ground/http/bodyLimits'
import { bodyOf } from '../../ground/http/fields'
import { Refusal, tooLarge } from '../../ground/refusal'
import { mergeSpellings } from '../../ground/storage/spellings'
import { deviceMarkOf } from '../../live/people/personKey'
import type { Platform } from '../../platform'
import { showAccount } from '../../workspace/account/accountFamily'
import { hasNewFactor } from '../second-factor/factors'
import { isFactorDue } from '../second-factor/letIn'
import { hasAddressCode } from '../sign-up/addressCodes'
import { awaitsProof } from '../sign-up/awaitsProof'
import { replacePassword } from './accountPassword'
import type { Caller } from './callers'
import { needNewPassword } from './newAccounts'
import { hashPassword } from './passwords'
import { readProfileChanges } from './profileFields'
import { setSessionCookie } from './sessionCookie'
import { profileOf, USERS } from './users'

/**
 * Changing the password here doesn't remove new sign-in codes: otherwise somebody who knows the old
 * password could remove the owner's. A password reset by mail removes them.
 */
const NEW_FACTOR_STAYS =
  'Sign-in codes were set up only lately, or changed. If that was not you, set your password once more by the link below: that ends them.'

export function profileRoutes(api: FastifyInstance, platform: Platform) {
  const { records, callers, signIns } = platform
  const users = records.of(USERS)
  const profile = (caller: Caller) => {
    const { id, timezone, timezoneExplicit, timezoneShared } = showAccount(platform, caller)
    const account = { id, timezone, timezoneExplicit, timezoneShared }
    const user = users.need(caller.user.id)
    return {
      ...profileOf(user, caller.accountId, caller.member),
      awaitsProof: awaitsProof(platform, user),
      hasAddressCode: hasAddressCode(platform, user.id),
      account,
    }
  }

  // Checked only here, where pages ask whether they may go on. The deadline must not interrupt a
  // running meeting.
  api.get('/auth/profile', (request) => {
    const caller = callers.need(request)
    if (isFactorDue(platform, caller.user)) {
      throw new Refusal(403, 'Sign-in verification is required.', { code: 'MFA_REQUIRED' })
    }
    return { success: true, user: profile(caller) }
  })

  api.patch('/auth/profile', upTo(MB), (request) => {
    const caller = callers.need(request)
    const { id, name: before } = caller.user
    const { name } = users.update(id, readProfileChanges(mergeSpellings(bodyOf(request).sent, caller.user)))
    if (name !== before) platform.events.announce('account.renamed', id, { before })
    return { success: true, user: profile(caller) }
  })

  api.patch('/auth/device-preferences', (request) => {
    const { user } = callers.need(request)
    const before = user.devicePreferences ?? {}
    const devicePreferences = { ...before, ...mergeSpellings(bodyOf(request).sent, before) }
    // Every request of this person loads all preferences, so their size is limited.
    if (JSON.stringify(devicePreferences).length > USUAL_BODY_BYTES) throw tooLarge()
    users.update(user.id, { devicePreferences })
    return { success: true, preferences: devicePreferences }
  })

  api.post('/auth/change-password', async (request, reply) => {
    const body = bodyOf(request)
    callers.need(request)
    // Hashed before the old password is checked, because hashing is slow. A change of password
    // meanwhile must not be undone by somebody who knows the old one.
    const passwordHash = await hashPassword(needNewPassword(body.text('newPassword')))
    const { user, signIn } = await callers.needWithPassword(request, body.text('oldPassword'))
    return records.transaction(() => {
      replacePassword(platform, user, passwordHash, {
        exceptSignInId: signIn.id,
        note: hasNewFactor(platform, user) ? NEW_FACTOR_STAYS : '',
      })
      // A sign-in that isn't remembered ends within two days. Each tab has its own copy of the
      // token, so it isn't renewed.
      if (!signIn.isRemembered) return { success: true }
      const token = signIns.renew(signIn, deviceMarkOf(platform, body.text('registrationDevice')))
      setSessionCookie(reply, token, signIn.expiresAt)
      return { success: true, token }
    })
  })

  api.get('/team/me', (request) => {
    const { role, member } = callers.need(request)
    if (role === null) return { success: true, data: null }
    const rooms = member
      ? { all_rooms: member.allRooms, room_ids: member.roomIds, telehealthRole: member.telehealthRole }
      : { all_rooms: true, room_ids: [] }
    return { success: true, data: { role, ...rooms, room_scoped: !rooms.all_rooms } }
  })

  // Nothing to store: the platform has its own activity log.
  api.post('/analytics/page-view', (_, reply) => reply.code(204).send())
}
