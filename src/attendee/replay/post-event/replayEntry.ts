import { type AnyRecord, recordOf, trimmedTextOf } from '@protocol/fields'
import { text } from '@/lib/language/translate'
import { safeLink } from '@/lib/safety/safeLink'

export const REPLAY_EMAIL_PATTERN = /^[^@\s]+@[^@\s]+\.[^@\s.]{2,}$/

export const NOT_ON_THE_LIST = text(
  "We couldn't find that email on the guest list. Try the email your registration went to, or ask your host to add you.",
)

const TYPOS_BY_DOMAIN = {
  'gmail.com': 'gmial.com gmai.com gmal.com gmaill.com gnail.com gmail.con gmail.co',
  'hotmail.com': 'hotmial.com hotmai.com hotnail.com hotmail.con',
  'yahoo.com': 'yaho.com yahooo.com yahoo.con',
  'icloud.com': 'iclod.com icoud.com icloud.con',
  'outlook.com': 'outlok.com outlook.con',
}

const EMAIL_DOMAIN_TYPOS = new Map(
  Object.entries(TYPOS_BY_DOMAIN).flatMap(([domain, typos]) =>
    typos.split(' ').map((typo) => [typo, domain]),
  ),
)

/** The address that was probably meant; empty when its domain is no known slip. */
export function suggestEmailDomainFix(email: string): string {
  const at = email.lastIndexOf('@')
  const domain = at > 0 && EMAIL_DOMAIN_TYPOS.get(email.slice(at + 1).toLowerCase())
  return domain ? `${email.slice(0, at)}@${domain}` : ''
}

const REFUSALS: readonly [RegExp, string][] = [
  [/too many/i, text('Too many tries just now. Give it a little while and try again.')],
  [/not registered|registered attendees/i, NOT_ON_THE_LIST],
  [/^invalid passcode$/i, text("That passcode didn't work. Check it against your invite and try again.")],
  [/^enter the passcode/i, text('Enter the passcode to watch this replay.')],
  [/opens once the webinar has ended/i, text('The replay opens once the webinar has ended.')],
  [/no longer available/i, text('This replay is no longer available.')],
  [/waiting for approval/i, text('Your registration is waiting for host approval.')],
  [
    /no seat/i,
    text('You were on the waitlist, and this replay is for those who had a seat. Ask the host for it.'),
  ],
  [/was cancelled/i, text('This registration was cancelled. Contact the host if you need help.')],
  [/not approved/i, text('This registration was not approved. Contact the host if you need help.')],
  [/webinar not found/i, text('A replay is not available for this event.')],
]

/** The sentence for a visitor whom the server has refused with this message. */
export const describeReplayRefusal = (message: string): string =>
  REFUSALS.find(([pattern]) => pattern.test(message))?.[1] ??
  (message || text('We could not verify your access. Please check your details.'))

/** The video's address in the answer to an access request; empty while there is no replay. */
export const replaySourceOf = (answer: unknown): string =>
  safeLink(recordOf(answer).recording) ?? safeLink(recordOf(answer).recordingUrl) ?? ''

/** The token of a replay that is open to everybody: from the address, else from the webinar. */
export function findReplayShareToken(search: URLSearchParams, webinar: AnyRecord): string {
  const recording = recordOf(webinar.recording)
  const candidates = [
    ...['share_token', 'shareToken', 'token', 'replay_token', 'recording_share_token'].map((name) =>
      search.get(name),
    ),
    ...['recording_share_token', 'recordingShareToken', 'replay_share_token', 'replayShareToken'].map(
      (name) => webinar[name],
    ),
    recording.shareToken,
    recording.share_token,
  ]
  return candidates.map(trimmedTextOf).find(Boolean) ?? ''
}

/** The first coming webinar that is another one, else the first. */
export const chooseNextEvent = (upcoming: readonly AnyRecord[], webinarId: string): AnyRecord | undefined =>
  upcoming.find(({ id }) => id !== webinarId) ?? upcoming[0]
