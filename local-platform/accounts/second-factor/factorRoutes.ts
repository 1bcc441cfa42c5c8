import { timingSafeEqual } from 'node:crypto'
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { MINUTE_MS } from '@protocol/durations'
import { bodyOf } from '../../ground/http/fields'
import { RateLimit } from '../../ground/http/rateLimit'
import { badRequest, Refusal } from '../../ground/refusal'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { answerSignIn } from '../users/answerSignIn'
import { sendSecurityNotice } from '../users/securityNotices'
import { readSessionCookie } from '../users/sessionCookie'
import { USERS, TEAM_MEMBERS } from '../users/users'
import { WrongCodes } from '../users/wrongCodes'
import { askForPhone, type Challenge, challengesIn, needChallenge, type FactorMethod } from './challenges'
import { factorsOf, hasPassedFrom, decryptAppKey, saveFactor } from './factors'
import { lastFour, readPhone } from './phoneNumbers'
import { finishRecovery } from './recovery/recoveries'
import { rememberDevice } from './rememberedDevices'
import { openSmsCodes, rateLimited, readSmsCode } from './smsCodes'
import { findStep } from './totp'

/** Asks for the second factor, and lets in whoever has proved it. */
export function factorRoutes(api: FastifyInstance, platform: Platform) {
  const { callers, clock, events, records } = platform
  const smsCodes = openSmsCodes(platform)
  const wrongCodes = new WrongCodes(platform, { allowed: 8, windowMs: 15 * MINUTE_MS })
  const warnings = new RateLimit(clock.now, { allowed: 1, windowMs: 24 * 60 * MINUTE_MS })
  events.on('platform.reset', () => warnings.clear())

  /**
   * After the last allowed one, warns the owner: whoever guesses codes has typed the right password
   * before.
   */
  function countWrongCode({ userId, mode }: Challenge, ip: string) {
    const wasLast = wrongCodes.failed(userId, ip)
    if (mode === 'enroll' || !wasLast || !warnings.allow(userId)) return
    sendSecurityNotice(platform, records.of(USERS).need(userId), {
      subject: 'Too many wrong sign-in codes',
      lines: ['Somebody has signed in with your password, and then typed wrong codes.'],
    })
  }

  /** Refuses a wrong code, and too many of them; a right one signs the person in. */
  function verify(request: FastifyRequest, reply: FastifyReply, method: FactorMethod) {
    const body = bodyOf(request)
    const challenge = needChallenge(platform, body.text('challenge'))
    const { userId } = challenge
    if (challenge.mode === 'enroll' && !challenge.recoveryId) refuseEnrolled(platform, userId)
    // A person who sets up a factor has no code to guess.
    const isKnownThere = () => challenge.mode === 'enroll' || hasPassedFrom(platform, userId, request.ip)
    const waitSeconds = wrongCodes.waitSeconds(userId, request.ip, isKnownThere)
    if (waitSeconds > 0) throw rateLimited(waitSeconds)
    const code = body.text('code')
    const isCode =
      /^\d{6}$/.test(code) &&
      (method === 'sms'
        ? isTextedCode(platform, challenge, code, body.text('phone'))
        : takeAppCode(platform, challenge, code))
    if (!isCode) {
      countWrongCode(challenge, request.ip)
      throw badRequest('That code is not right. Please check it and try again.', { code: 'MFA_CODE_INVALID' })
    }
    wrongCodes.succeeded(userId)
    if (challenge.mode === 'enroll' && method === 'sms')
      // After a lost phone the app is removed, too: it was on that phone.
      saveFactor(platform, userId, { phone: challenge.phone, ...(challenge.recoveryId && { appKey: null }) })
    if (challenge.recoveryId) finishRecovery(platform, challenge.recoveryId, readSessionCookie(request))
    challengesIn(platform).remove(challenge.id)
    const user = records.of(USERS).need(userId)
    if (body.flag('rememberDevice')) rememberDevice(platform, reply, user)
    return answerSignIn(platform, request, reply, { user, ...challenge.entry })
  }

  api.post('/auth/mfa/send', (request) => {
    const body = bodyOf(request)
    const challenge = needChallenge(platform, body.text('challenge'))
    const { resendAfter } = smsCodes.send(challenge, body.text('phone'), request.ip)
    return { success: true, ok: true, resendAfter }
  })
  api.post('/auth/mfa/verify', (request, reply) => verify(request, reply, 'sms'))

  api.post('/auth/mfa/totp/send', (request) => {
    const body = bodyOf(request)
    const { phone } = smsCodes.send(
      needChallenge(platform, body.text('challenge')),
      body.text('phone'),
      request.ip,
    )
    return { success: true, phoneLast4: lastFour(phone) }
  })
  api.post('/auth/mfa/totp/verify', (request, reply) => {
    const answer = verify(request, reply, bodyOf(request).text('method') === 'sms' ? 'sms' : 'totp')
    const userId = String(answer.user.id)
    return { ...answer, member: records.of(TEAM_MEMBERS).find({ userId, status: 'active' }) }
  })

  // Asks for the password again. Otherwise somebody at an open session could lock its owner out.
  api.post('/auth/mfa/enroll/start', async (request) => {
    refuseEnrolled(platform, callers.need(request).user.id)
    const { user, signIn } = await callers.needWithPassword(request, bodyOf(request).text('password'))
    refuseEnrolled(platform, user.id)
    const { method, isRemembered } = signIn
    return askForPhone(platform, user, { method, isRemembered })
  })
}

/** Only people without a second factor set one up here. Otherwise a password alone could replace theirs. */
function refuseEnrolled(platform: Platform, userId: string) {
  if (!factorsOf(platform, userId)) return
  throw new Refusal(409, 'Your sign-in codes are set up already.', { code: 'MFA_ALREADY_ENROLLED' })
}

/** While enrolling, the page sends the phone again. The code counts only for the phone that got it. */
function isTextedCode(platform: Platform, challenge: Stored<Challenge>, given: string, typedPhone: string) {
  const expected = readSmsCode(platform, challenge)
  if (!expected || (typedPhone && readPhone(typedPhone) !== challenge.phone)) return false
  return timingSafeEqual(Buffer.from(given), Buffer.from(expected))
}

/** An app's code counts once, so somebody who has seen it can't use it again. */
function takeAppCode(platform: Platform, { mode, userId, appKey }: Stored<Challenge>, code: string): boolean {
  const factors = factorsOf(platform, userId)
  const key = mode === 'enroll' ? appKey : factors?.appKey
  if (!key) return false
  const step = findStep(decryptAppKey(platform, key), code, platform.clock.now(), factors?.lastAppStep)
  if (step === null) return false
  saveFactor(platform, userId, { appKey: key, lastAppStep: step })
  return true
}
