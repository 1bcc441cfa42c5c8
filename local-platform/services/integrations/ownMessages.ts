/*
 * Checks and sends the mails and text messages that people write themselves. Both kinds first need
 * a caller with a role in a workspace that isn't shut out. Mail then goes through its receivers,
 * counting or refusing each, before one letter is written and sent to all of them. A text message
 * has one receiver, who must be a registrant, and passes a limit for the workspace and one for the
 * number.
 */
import type { FastifyRequest } from 'fastify'
import { HOUR_MS } from '@protocol/durations'
import { cutText } from '@protocol/fields'
import { countInvitation, isShutOut, mayText } from '../../accounts/invites/mailLimits'
import { readPhone } from '../../accounts/second-factor/phoneNumbers'
import type { Caller } from '../../accounts/users/callers'
import { hasProvedAddress } from '../../accounts/users/provedAddress'
import { senderName } from '../../accounts/users/senderName'
import { TEAM_MEMBERS, USERS } from '../../accounts/users/users'
import { registrationsIn } from '../../events/registrations/registration'
import { bodyOf, normalizeEmail } from '../../ground/http/fields'
import { countTry, RateLimit } from '../../ground/http/rateLimit'
import { letter } from '../../ground/letters'
import { badRequest, forbidden, tooManyTries } from '../../ground/refusal'
import { oneOf } from '../../ground/storage/conditions'
import { homeOf } from '../../partners/agency/agencies'
import type { Platform } from '../../platform'
import { LEADS } from '../../workspace/leads/leads'
import { readMailHtml } from './readMailHtml'

const MAX_RECEIVERS = 50
const LONGEST_TEXT_MESSAGE = 480
const EMAIL = /^[^\s@,<>]+@[^\s@,<>]+$/

/**
 * Whether this address belongs to the team, a registrant or a lead, so to somebody who knows the
 * workspace.
 */
function knowsAddress(platform: Platform, { accountId: ownerId, user }: Caller, email: string): boolean {
  const { records } = platform
  return (
    [user.email, records.of(USERS).get(ownerId)?.email].includes(email) ||
    records.of(TEAM_MEMBERS).find({ email, ownerId }) !== null ||
    registrationsIn(platform).find({ email, ownerId }) !== null ||
    records.of(LEADS).find({ signer: email, ownerId }) !== null
  )
}

/**
 * Mails and texts that people of a workspace write. They are sent in the writer's name and as plain
 * text, so that nobody can pretend to be the platform or send spam in its name.
 */
export function openOwnMessages(platform: Platform) {
  const { callers, clock, events, outbox } = platform
  // One counter for each workspace, whoever of its people sends. It lives in memory, so a reset of
  // the platform has to clear it.
  const texted = new RateLimit(clock.now, { allowed: 100, windowMs: HOUR_MS })
  events.on('platform.reset', () => texted.clear())

  function needSender(request: FastifyRequest): Caller {
    const caller = callers.need(request)
    if (caller.role === null || isShutOut(platform, caller.accountId)) throw forbidden()
    return caller
  }

  return {
    mail(request: FastifyRequest) {
      const caller = needSender(request)
      const body = bodyOf(request)
      const receivers = body
        .needText('to', 'The email has no recipient.')
        .split(',')
        .map(normalizeEmail)
        .filter(Boolean)
      if (receivers.length > MAX_RECEIVERS)
        throw badRequest(`An email goes to ${MAX_RECEIVERS} people at most.`)
      if (!receivers.every((to) => EMAIL.test(to))) throw badRequest('Check the email address.')
      const { email } = caller.user
      // This loop ends before the first mail is sent, so one refused address stops the mail for
      // everybody.
      for (const to of receivers) {
        const isKnown = knowsAddress(platform, caller, to)
        // A host may write to strangers, who are counted as new. A co-host may not write to them
        // at all.
        if (!isKnown && caller.role === 'cohost')
          throw forbidden('You can only write to people of this workspace, its registrants and its leads.')
        // Mail to oneself isn't counted, but only with a proved address. Otherwise the inbox could
        // belong to somebody else.
        if (to !== email || !hasProvedAddress(caller.user))
          countInvitation(platform, caller.accountId, to, { isNew: !isKnown })
      }
      // Only if the address is proved, because it may be a stranger's.
      const replyTo = hasProvedAddress(caller.user) ? email : undefined
      // Plain text wins over HTML. Blank lines part it into paragraphs: "Hi\n\nBye" becomes two,
      // while a single line break stays inside its paragraph.
      const text = body.text('text') || body.text('body')
      const words = text ? { lines: text.split(/\n{2,}/), links: [] } : readMailHtml(body.text('html'))
      const sender = senderName(caller.user)
      const home = homeOf(platform, email).name
      const subject = cutText(body.text('subject'), 300)
      // The receiver is left empty here and filled in when sending, so one letter serves all
      // receivers.
      const write = (smallPrint: string) =>
        letter({ to: '', fromName: sender, replyTo, subject, ...words, smallPrint })
      const mail = write(`Sent by ${sender} (${replyTo ?? 'address not confirmed'}) with ${home}.`)
      // Such as the news of an event that the host has just planned.
      const toOneself = receivers.includes(email) ? write(`Sent by your own account at ${home}.`) : mail
      for (const to of receivers) outbox.send({ ...(to === email ? toOneself : mail), to })
    },

    text(request: FastifyRequest) {
      const caller = needSender(request)
      const body = bodyOf(request)
      const typed = body.needText('to', 'The message has no phone number.')
      const to = readPhone(typed)
      // A registration may hold the number as it was typed or in the form of `readPhone`, so both
      // are searched for. If the number can't be read, `typed` only fills the gap, and the next
      // check refuses.
      const phone = oneOf([typed, to ?? typed])
      if (!to || !registrationsIn(platform).find({ ownerId: caller.accountId, phone }))
        throw forbidden('Text messages go only to registrants who have left their phone number.')
      // The account's owner must have a proved address, even when a colleague sends.
      const owner = platform.records.of(USERS).get(caller.accountId)
      if (owner && !hasProvedAddress(owner))
        throw forbidden('Text messages need an account whose email address is confirmed.')
      // The workspace's count comes before the check of the single number, so a message refused
      // there has used up a try here.
      countTry(texted, caller.accountId)
      if (!mayText(platform, caller.accountId, to))
        throw tooManyTries(
          HOUR_MS / 1_000,
          'This number has had many text messages. Try again in an hour.',
          'TEXT_RATE_LIMITED',
        )
      // Only the words are cut to the limit. The sender's name is put in front afterwards and adds
      // to the length.
      const words = cutText(body.text('body') || body.text('message'), LONGEST_TEXT_MESSAGE)
      outbox.send({ channel: 'sms', to, text: `${senderName(caller.user)}: ${words}` })
    },
  }
}
