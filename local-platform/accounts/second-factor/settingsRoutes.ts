/*
 * Walks a change of second factors through stages that are kept in records. `start` stores a
 * change at stage `verify` and hands out a challenge, and later steps find the change again
 * through `#need` by that challenge, the sign-in and the stage they expect. Set actions go on to
 * `setup_sms` or `setup_totp`, while remove actions end right after `verify`. A new phone or app
 * key waits in the change and reaches the person's factors in `#finish`, so a change that is given
 * up leaves the old methods working.
 */
import { timingSafeEqual } from 'node:crypto'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { choiceOf } from '@protocol/fields'
import { bodyOf } from '../../ground/http/fields'
import { RateLimit } from '../../ground/http/rateLimit'
import { digestOf, newSecret, newSixDigits } from '../../ground/oneTimeSecrets'
import { badRequest, forbidden, Refusal } from '../../ground/refusal'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { delayCodeToNamedPhone } from '../invites/mailLimits'
import { USERS } from '../users/users'
import { WrongCodes } from '../users/wrongCodes'
import { closeChallenges } from './challenges'
import { ACTIONS, CHANGES, type FactorChange } from './factorChanges'
import { type Factors, factorsOf, hasPassedFrom, encryptAppKey, decryptAppKey, saveFactor } from './factors'
import { lastFour, readPhone } from './phoneNumbers'
import { forgetDevices } from './rememberedDevices'
import { codeMessage, rateLimited } from './smsCodes'
import { findStep, newSetupKey, setupUri } from './totp'

type Change = Stored<FactorChange>

const PATH = '/auth/mfa/settings'
const TEXT_CODE = 'settings-code'
/**
 * Used for three things at once: the life of a change, the window for wrong codes and the window
 * for texts.
 */
const QUARTER_HOUR_MS = 15 * 60_000

/**
 * Also the answer to an unknown challenge, another sign-in or a step out of turn, so the caller
 * can't tell these apart.
 */
const changeExpired = () =>
  badRequest('This change has expired. Please start again.', { code: 'MFA_CHALLENGE_EXPIRED' })

/**
 * Somebody without any factors gets both methods as inactive.
 */
function showMethods(platform: Platform, userId: string) {
  const { phone, appKey } = factorsOf(platform, userId) ?? {}
  return {
    sms: { active: Boolean(phone), phoneLast4: lastFour(phone ?? '') },
    totp: { active: Boolean(appKey) },
  }
}

/**
 * The unfinished changes of all users. Each step checks the stage. Wrong codes and texts are
 * limited per person.
 */
class FactorChanges {
  readonly #platform: Platform
  readonly #wrongCodes: WrongCodes
  readonly #texts: RateLimit

  constructor(platform: Platform) {
    this.#platform = platform
    // Texted codes and app codes share this count, because both are checked in `#needCode`.
    // Switching the method gives no further tries.
    this.#wrongCodes = new WrongCodes(platform, { allowed: 8, windowMs: QUARTER_HOUR_MS })
    this.#texts = new RateLimit(platform.clock.now, { allowed: 5, windowMs: QUARTER_HOUR_MS })
    platform.events.on('platform.reset', () => this.#texts.clear())
  }

  get #changes() {
    return this.#platform.records.of(CHANGES)
  }

  start(request: FastifyRequest) {
    const { user, signIn } = this.#platform.callers.need(request)
    // Staff set up their first factor themselves: until then, a password alone opens the staff
    // console.
    if (user.adminRole && factorsOf(this.#platform, user.id))
      throw forbidden('The sign-in methods of staff are managed for them.')
    const action = choiceOf(bodyOf(request).text('action'), ACTIONS, null)
    if (!action) throw badRequest('Choose what to change.')
    const { sms, totp } = showMethods(this.#platform, user.id)
    // Removing needs both methods to be active. With only a phone, `remove_sms` gets the 409; with
    // a phone and an app it goes on, and the app is left.
    if (action.startsWith('remove') && !(sms.active && totp.active))
      throw new Refusal(409, 'Add another method before you remove this one.', { code: 'MFA_LAST_METHOD' })
    // The plain challenge leaves only in the answer. The record keeps its digest, which is what
    // `#need` searches for.
    const challenge = newSecret()
    // Starting again ends an earlier change of the same person: its challenge finds no record any
    // more, and its next step is refused as expired.
    this.#changes.removeWhere({ ownerId: user.id })
    const change = this.#changes.create({
      ownerId: user.id,
      userId: user.id,
      signInId: signIn.id,
      secretDigest: digestOf(challenge),
      action,
      stage: 'verify',
      expiresAt: this.#platform.clock.now() + QUARTER_HOUR_MS,
    })
    const known = [...(totp.active ? ['totp'] : []), ...(sms.active ? ['sms'] : [])]
    // The first factor needs the password. Otherwise somebody at an open session could lock its
    // owner out.
    const verifyMethods = known.length > 0 ? known : ['password']
    return { challenge, action, verifyMethods, phoneLast4: sms.phoneLast4, stage: change.stage }
  }

  /**
   * The number comes from the saved factors and not from the request, so nobody can direct this
   * code to another phone.
   */
  sendToKnownPhone(request: FastifyRequest) {
    const change = this.#need(request, 'verify')
    return this.#sendCode(change, factorsOf(this.#platform, change.userId)?.phone)
  }

  async verify(request: FastifyRequest) {
    const change = this.#need(request, 'verify')
    const factors = factorsOf(this.#platform, change.userId)
    if (!factors) {
      await this.#platform.callers.needWithPassword(request, bodyOf(request).text('password'))
      // The password check is awaited, and meanwhile the change may have been cancelled, replaced
      // or moved on. Looking it up again stops a change that is no longer at `verify`.
      const { id } = this.#need(request, 'verify')
      return this.#beginSetup(this.#changes.update(id, { isFirst: true }))
    }
    // Every method other than `sms` is taken as the app. Without an app key that ends as a wrong
    // code.
    if (bodyOf(request).text('method') === 'sms') this.#needTextedCode(request, change)
    else {
      const lastAppStep = this.#needAppCode(request, change, factors?.appKey, factors?.lastAppStep)
      // Saved now and not in `#finish`, so the app code is used up even if the person gives up the
      // change afterwards.
      saveFactor(this.#platform, change.userId, { lastAppStep })
    }
    if (change.action.startsWith('set')) return this.#beginSetup(change)
    // Null is how a method is taken away: `showMethods` then reports it as inactive.
    return this.#finish(change, change.action === 'remove_sms' ? { phone: null } : { appKey: null })
  }

  sendToNewPhone(request: FastifyRequest) {
    const change = this.#need(request, 'setup_sms')
    const phone = readPhone(bodyOf(request).text('phone'))
    // A number that can't be read skips this delay, and `#sendCode` refuses it with
    // `MFA_PHONE_REJECTED`.
    const waitSeconds = phone ? delayCodeToNamedPhone(this.#platform, change.userId, request.ip) : 0
    if (waitSeconds > 0) throw rateLimited(waitSeconds)
    return this.#sendCode(change, phone)
  }

  confirmPhone(request: FastifyRequest) {
    const change = this.#need(request, 'setup_sms')
    // Saves the phone that the code was texted to, as stored with the code. A number in this
    // request would be ignored.
    return this.#finish(change, { phone: this.#needTextedCode(request, change) })
  }

  confirmApp(request: FastifyRequest) {
    const change = this.#need(request, 'setup_totp')
    const { appKey } = change
    // No last step is passed, because the earlier one belongs to the old key. The step found here
    // is saved with the new key, so the confirming code can't be used again.
    return this.#finish(change, { appKey, lastAppStep: this.#needAppCode(request, change, appKey) })
  }

  cancel(request: FastifyRequest) {
    const ownerId = this.#platform.callers.need(request).user.id
    // Works at every stage. The owner is part of the condition, so a challenge can't cancel the
    // change of somebody else.
    this.#changes.removeWhere({ ownerId, secretDigest: digestOf(bodyOf(request).text('challenge')) })
    return {}
  }

  #need(request: FastifyRequest, stage: Change['stage']): Change {
    const signInId = this.#platform.callers.need(request).signIn.id
    const secretDigest = digestOf(bodyOf(request).text('challenge'))
    const change = this.#changes.find({ secretDigest, signInId, stage })
    // The end is exclusive: a change started at 10:00:00 is already over at 10:15:00 exactly.
    if (change && change.expiresAt > this.#platform.clock.now()) return change
    throw changeExpired()
  }

  #beginSetup({ id, action, userId }: Change) {
    // The code that proved the old phone must not confirm a new one.
    if (action === 'set_sms')
      return { stage: this.#changes.update(id, { stage: 'setup_sms', text: undefined }).stage }
    // The person gets the key in plain form for the app, while the record keeps it encrypted.
    // Until `confirmApp` succeeds, the factor in use stays as it was.
    const setupKey = newSetupKey()
    this.#changes.update(id, { stage: 'setup_totp', appKey: encryptAppKey(this.#platform, setupKey) })
    const { email } = this.#platform.records.of(USERS).need(userId)
    return { stage: 'setup_totp', setupKey, setupUri: setupUri(setupKey, email) }
  }

  #sendCode({ id, userId, stage }: Change, phone: string | null | undefined) {
    if (!phone) throw badRequest('We cannot send texts to this number.', { code: 'MFA_PHONE_REJECTED' })
    // Each stage has its own limit for a phone. Texts to a phone that isn't proved don't use up
    // those of its owner.
    const limits = [userId, `${stage} ${phone}`]
    // The longer wait decides: 0 seconds for the person and 40 for the phone make 40. Both are
    // checked before either is counted, so a refused request uses up nothing.
    const waitSeconds = Math.max(...limits.map((key) => this.#texts.waitSeconds(key)))
    if (waitSeconds > 0) throw rateLimited(waitSeconds)
    for (const key of limits) this.#texts.count(key)
    const code = newSixDigits()
    // Stored before the text goes out, together with its phone. Asking again replaces the code,
    // and the earlier text stops working.
    this.#changes.update(id, { text: { phone, code: this.#platform.seals.encrypt(TEXT_CODE, code) } })
    this.#platform.outbox.send(codeMessage(this.#platform, userId, phone, code))
    return { phoneLast4: lastFour(phone) }
  }

  /** Returns the phone that the code has proved. */
  #needTextedCode(request: FastifyRequest, change: Change): string {
    return this.#needCode(request, change, (given) => {
      // Without a text there is nothing to compare, and the code counts as wrong.
      // `timingSafeEqual` throws if the lengths differ, so this relies on `#needCode` passing on
      // nothing but six digits.
      const expected = change.text && this.#platform.seals.decrypt(TEXT_CODE, change.text.code)
      return expected && timingSafeEqual(Buffer.from(given), Buffer.from(expected))
        ? change.text?.phone
        : null
    })
  }

  /** Returns the code's time step, which must not count again. */
  #needAppCode(request: FastifyRequest, change: Change, appKey?: string | null, lastStep?: number): number {
    return this.#needCode(request, change, (given) =>
      appKey
        ? findStep(decryptAppKey(this.#platform, appKey), given, this.#platform.clock.now(), lastStep)
        : null,
    )
  }

  #needCode<Proof>(
    request: FastifyRequest,
    { userId }: Change,
    prove: (code: string) => Proof | null | undefined,
  ) {
    const isKnownThere = () => hasPassedFrom(this.#platform, userId, request.ip)
    const waitSeconds = this.#wrongCodes.waitSeconds(userId, request.ip, isKnownThere)
    // Checked before the code is looked at: during a wait even the right code is refused, so
    // guessing on tells nothing.
    if (waitSeconds > 0) throw rateLimited(waitSeconds)
    const code = bodyOf(request).text('code')
    // Input that isn't six digits never reaches `prove`, but still counts as a wrong try.
    const proof = /^\d{6}$/.test(code) ? prove(code) : null
    // Compares with null and undefined instead of testing for truth, because a proof can be a
    // number, and time step 0 would be falsy.
    if (proof !== null && proof !== undefined) return proof
    this.#wrongCodes.failed(userId, request.ip)
    throw badRequest('That code is not right. Please check it and try again.', { code: 'MFA_CODE_INVALID' })
  }

  #finish({ userId, action, isFirst }: Change, factor: Partial<Factors>) {
    const platform = this.#platform
    // A first factor was allowed by the password alone. If another change has added one since,
    // that proof is no longer enough.
    if (isFirst && factorsOf(platform, userId)) throw changeExpired()
    // Must be read before saving, or `replaced` would be true for a method that has just been
    // added.
    const { sms, totp } = showMethods(platform, userId)
    // These belong together: new factors must not be stored while challenges and remembered
    // devices from before stay valid.
    platform.records.transaction(() => {
      saveFactor(platform, userId, factor)
      closeChallenges(platform, { userId })
      forgetDevices(platform, userId)
    })
    const replaced = (action === 'set_sms' && sms.active) || (action === 'set_totp' && totp.active)
    return { stage: 'done', action, replaced, methods: showMethods(platform, userId) }
  }
}

/** Lets a signed-in person add, replace and remove second factors, after proving one that they have, or the password. */
export function settingsRoutes(api: FastifyInstance, platform: Platform) {
  const changes = new FactorChanges(platform)
  const steps = {
    start: 'start',
    send: 'sendToKnownPhone',
    verify: 'verify',
    'sms/send': 'sendToNewPhone',
    'sms/confirm': 'confirmPhone',
    'totp/confirm': 'confirmApp',
    cancel: 'cancel',
  } as const
  for (const [path, step] of Object.entries(steps))
    api.post(`${PATH}/${path}`, async (request) => {
      // Most steps return a plain object and `verify` a promise; this treats them alike.
      const answer = await Promise.resolve<object>(changes[step](request))
      return { success: true, ...answer }
    })

  api.get(PATH, (request) => {
    const { id, email, adminRole } = platform.callers.need(request).user
    const methods = showMethods(platform, id)
    // Follows the rule in `start`: staff may still set up their first factor, and from then on can
    // only look.
    const readOnly = Boolean(adminRole) && factorsOf(platform, id) !== null
    return { success: true, enabled: true, smsAvailable: true, readOnly, email, methods }
  })
}
