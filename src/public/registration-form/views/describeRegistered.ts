/*
 * Turns the facts of a registration into a title and lines to read, with one function for the card
 * and embedded looks and one for the editorial look. Both first separate a registration made just
 * now (outcome is set) from one that was looked up (outcome is null), except that the editorial
 * look puts a live event before either. Nothing is kept between calls, and the "{email}"
 * placeholder is left in the lines for the caller to fill.
 */
import { text } from '@/lib/language/text'
import type { EmailSetting } from '../../model/page/registrationEmails'
import type { RegistrationOutcome } from '../registrationTypes'

export interface RegisteredFacts {
  /** Of a registration made on this page; null for one that a lookup found. */
  outcome: RegistrationOutcome | null
  /**
   * One of 'on', 'off' or 'unknown'. Sentences that promise an automatic email as still to come
   * need 'on'; 'unknown' gets wording that promises nothing.
   */
  emails: EmailSetting
  isLive: boolean
  needsPersonalLink: boolean
  isLinkSent: boolean
}

/** English sentences; "{email}" stands for the visitor's address. */
export interface RegisteredWords {
  title: string
  lines: string[]
}

const REGISTERED = text("You're Registered!")
const LINK_SENT = [
  text('Check your inbox.'),
  text('Your personal join link is on its way to {email}. Open it to come right in.'),
]
const QUEUED = text('Your confirmation email is on its way. We will retry automatically if it is delayed.')
const EMAILS_OFF = text(
  'Automatic confirmation emails are off. Ask your host for your join link, or come back here when the webinar starts.',
)
const LIVE_EMAILS_OFF = text(
  'The webinar is live now. Use the link from your host, or tap below to email it to yourself.',
)
const LINK_EMAILED = text(
  "We've emailed your join link. If you can't find it, come back here when the webinar starts.",
)

/** Couples share an address, and the second one would take the first one's seat for their own. */
export const ONE_PERSON = text(
  'An address counts for one person. If somebody else has registered with this one, use one of your own.',
)

/** What a registered visitor reads in the card and embedded looks. */
export function describeRegistered({
  outcome,
  emails,
  isLive,
  needsPersonalLink,
  isLinkSent,
}: RegisteredFacts): RegisteredWords {
  // Built afresh on each call, in reading order: what happened to the registration first, then
  // what to do about a missing link.
  const lines: string[] = []
  if (outcome) {
    lines.push(
      outcome.confirmationSent
        ? text('Confirmation sent to {email}')
        : text('Registration saved for {email}'),
    )
    // A queued confirmation is announced only with the setting at 'on', so 'off' and 'unknown'
    // make no promise of delivery.
    if (outcome.confirmationQueued && emails === 'on') lines.push(QUEUED)
    if (outcome.registeredBefore) lines.push(ONE_PERSON)
  } else {
    // Spreading copies the entries, so the shared LINK_SENT array is never changed. Once the event
    // is live, a looked-up visitor sees just the address.
    lines.push(...(isLinkSent && !isLive ? LINK_SENT : ['{email}']))
  }
  // True only if no email can have brought the link. For a looked-up registration outcome is null,
  // so the last test passes and the first two decide: emails 'off' with isLinkSent false gives
  // true.
  const lacksLink = emails === 'off' && !isLinkSent && !outcome?.confirmationSent
  if (lacksLink && !isLive) lines.push(EMAILS_OFF)
  // This hangs on needsPersonalLink, not on isLive, so a live event that can be joined without a
  // personal link gets neither of the two sentences.
  if (lacksLink && needsPersonalLink) lines.push(LIVE_EMAILS_OFF)
  return { title: REGISTERED, lines }
}

function describeLive({ emails, needsPersonalLink, isLinkSent }: RegisteredFacts): string {
  if (!needsPersonalLink) return text('The webinar is live now  -  click below to join.')
  // A link already sent counts the same as emails being 'on', so this test must come before the
  // one for 'off'.
  if (isLinkSent || emails === 'on')
    return text('The webinar is live now. Your personal join link comes to your inbox.')
  return emails === 'off'
    ? LIVE_EMAILS_OFF
    : text('The webinar is live now. Use your personal join link, or tap below to email it to yourself.')
}

function describeFresh(
  { confirmationSent, confirmationQueued }: RegistrationOutcome,
  emails: EmailSetting,
): string {
  // A confirmation that did go out outranks the setting: even with emails 'off' the visitor is
  // told to look in the inbox.
  if (confirmationSent) return LINK_EMAILED
  if (emails === 'off') {
    return text(
      "You're registered. No automatic confirmation email was sent. Come back here when the webinar starts to get your join link.",
    )
  }
  return confirmationQueued && emails === 'on'
    ? QUEUED
    : text("You're registered. Come back here when the webinar starts to get your join link.")
}

/** The same in the editorial look, which says as little as possible. */
export function describeRegisteredEditorially(facts: RegisteredFacts): RegisteredWords {
  const { outcome, emails } = facts
  // Being live is tested before the outcome, so a visitor who registers during the event reads
  // only how to get in, without the ONE_PERSON line.
  if (facts.isLive) return { title: text('The webinar is live!'), lines: [describeLive(facts)] }
  if (outcome) {
    const lines = [describeFresh(outcome, emails)]
    return { title: text("You're in."), lines: outcome.registeredBefore ? [...lines, ONE_PERSON] : lines }
  }
  // Keyed by the email setting, so a new setting needs a sentence here too. The choice is used
  // only if no link was sent; otherwise LINK_SENT replaces it.
  const bySetting = {
    on: LINK_EMAILED,
    off: EMAILS_OFF,
    unknown: text(
      "You're registered. Check back here when the webinar starts, or use the join link from your host.",
    ),
  }
  return { title: REGISTERED, lines: facts.isLinkSent ? LINK_SENT : [bySetting[emails]] }
}
