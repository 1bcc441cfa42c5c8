import type { FastifyInstance } from 'fastify'
import { bodyOf } from '../../ground/http/fields'
import { badRequest, Refusal, tooManyTries } from '../../ground/refusal'
import { settleBody } from '../../ground/storage/spellings'
import { TryLimit } from '../../ground/http/tryLimit'
import type { Platform } from '../../platform'
import { showAccount } from '../../workspace/account/accountFamily'
import { closeChallenges } from '../second-factor/challenges'
import { isFactorDue } from '../second-factor/letIn'
import { forgetDevices } from '../second-factor/rememberedDevices'
import type { Caller } from './callers'
import { needNewPassword } from './newAccounts'
import { hashPassword, isPassword } from './passwords'
import { EDITABLE_PROFILE_FIELDS, profileOf, USERS } from './users'
import { MB, upTo } from '../../ground/http/bodyLimits'

export function profileRoutes(api: FastifyInstance, platform: Platform) {
  const { records, callers, signIns, clock, events } = platform
  const users = records.of(USERS)
  const passwordTries = new TryLimit(clock.now, { allowed: 5, windowMs: 15 * 60_000 })
  events.on('platform.reset', () => passwordTries.clear())
  const profile = (caller: Caller) => {
    const { id, timezone, timezoneExplicit, timezoneShared } = showAccount(platform, caller)
    const account = { id, timezone, timezoneExplicit, timezoneShared }
    return { ...profileOf(users.need(caller.user.id), caller.accountId, caller.member), account }
  }

  // Only here, where pages ask whether they may go on: a running meeting is not broken off by a date.
  api.get('/auth/profile', (request) => {
    const caller = callers.need(request)
    if (isFactorDue(platform, caller.user)) {
      throw new Refusal(403, 'Sign-in verification is required.', { code: 'MFA_REQUIRED' })
    }
    return { success: true, user: profile(caller) }
  })

  api.patch('/auth/profile', upTo(MB), (request) => {
    const caller = callers.need(request)
    const changes = settleBody(bodyOf(request).sent, caller.user)
    const allowed = EDITABLE_PROFILE_FIELDS.filter((field) => field in changes)
    users.update(caller.user.id, Object.fromEntries(allowed.map((field) => [field, changes[field]])))
    return { success: true, user: profile(caller) }
  })

  api.patch('/auth/device-preferences', (request) => {
    const { user } = callers.need(request)
    const before = user.devicePreferences ?? {}
    const devicePreferences = { ...before, ...settleBody(bodyOf(request).sent, before) }
    users.update(user.id, { devicePreferences })
    return { success: true, preferences: devicePreferences }
  })

  api.post('/auth/change-password', async (request) => {
    const { user, signIn } = callers.need(request)
    const waitSeconds = passwordTries.waitSeconds(user.id)
    if (waitSeconds > 0) {
      throw tooManyTries(waitSeconds, 'Too many attempts. Please try again later.', 'PASSWORD_RATE_LIMITED')
    }
    const body = bodyOf(request)
    passwordTries.failed(user.id)
    if (!(await isPassword(body.text('oldPassword'), user.passwordHash))) {
      throw badRequest('The current password is incorrect.')
    }
    passwordTries.succeeded(user.id)
    const password = needNewPassword(body.text('newPassword'))
    users.update(user.id, { passwordHash: await hashPassword(password) })
    signIns.endAllOf(user.id, 'revoked', { exceptId: signIn.id })
    forgetDevices(platform, user.id)
    closeChallenges(platform, { userId: user.id })
    return { success: true }
  })

  api.get('/team/me', (request) => {
    const { role, member } = callers.need(request)
    if (role === null) return { success: true, data: null }
    const rooms = member
      ? { all_rooms: member.allRooms, room_ids: member.roomIds, telehealthRole: member.telehealthRole }
      : { all_rooms: true, room_ids: [] }
    return { success: true, data: { role, ...rooms, room_scoped: !rooms.all_rooms } }
  })

  // The platform's own activity log holds the visit.
  api.post('/analytics/page-view', (_, reply) => reply.code(204).send())
}
