/*
 * Mails a message from an agency to a chosen audience of its joined members and lists what was
 * sent before. `sendCommunication` checks the input, resolves the audience and counts the mail
 * against a limit, then stores the message, logs it and sends the first round. Further rounds are
 * queued as due work and reach `sendRound` through the handler that `sendCommunications`
 * registers, which has to be in place for them to go out.
 */
import { choiceOf } from '@protocol/fields'
import { type AgencyCommunications, type AgencySentMessage, MESSAGE_LENGTHS } from '@protocol/partners/agency'
import { audiencesOf, memberIdOf, membersIn } from '@/lib/agency/agencyAudiences'
import { text } from '@/lib/language/text'
import { countInvitation } from '../../accounts/invites/mailLimits'
import { dueKind } from '../../ground/dueWork'
import type { Fields } from '../../ground/http/fields'
import { letOthersWork } from '../../ground/inPieces'
import { type Letter, letter } from '../../ground/letters'
import { badRequest } from '../../ground/refusal'
import { recordKind } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { logAction } from './activity'
import type { PortalCaller, StoredAgency } from './agencies'
import { readHoldings } from './holdings'

/**
 * `sentAt` isn't stored, since the record's own `createdAt` serves as the time of sending.
 */
const MESSAGES = recordKind<Omit<AgencySentMessage, 'id' | 'sentAt'>>('agency-message')

const MAX_SHOWN = 100
/**
 * How many people are mailed before other requests get their turn. An agency may have fifty
 * thousand members.
 */
const PEOPLE_IN_A_ROUND = 100

/**
 * Holds all that a later round needs. The addresses are fixed when the message is sent, so a
 * change in membership before the round runs doesn't alter who gets it.
 */
interface Round {
  mail: Omit<Letter, 'to'>
  emails: readonly string[]
}

const ROUND = dueKind<Round>('agency-mails')

function sendRound({ outbox }: Platform, { mail, emails }: Round) {
  // Each address gets a letter of its own, so recipients don't see one another.
  for (const to of emails) outbox.send(letter({ ...mail, to }))
}

/** The first members are written to at once, the others round by round. */
export const sendCommunications = (platform: Platform) =>
  platform.due.handle(ROUND, (round) => letOthersWork().then(() => () => sendRound(platform, round)))

export async function showCommunications(
  platform: Platform,
  agency: StoredAgency,
): Promise<AgencyCommunications> {
  const messages = platform.records.of(MESSAGES)
  const { ownerId } = agency
  const { joined } = await readHoldings(platform, agency)
  // The list stops at the newest `MAX_SHOWN` messages, but `totalSent` counts them all. With 130
  // sent, 100 are listed and the total says 130.
  return {
    audiences: audiencesOf(joined),
    messages: messages
      .list({ ownerId }, { descending: true, limit: MAX_SHOWN })
      .map(({ id, subject, audienceLabel, recipientCount, messageType, createdAt: sentAt }) => ({
        id,
        subject,
        audienceLabel,
        recipientCount,
        messageType,
        sentAt,
      })),
    counts: { totalSent: messages.count({ ownerId }) },
  }
}

/**
 * The length is measured after trimming, so a text of nothing but spaces is refused as empty.
 */
function readPart(body: Fields, name: keyof typeof MESSAGE_LENGTHS): string {
  const value = body.text(name).trim()
  if (value && value.length <= MESSAGE_LENGTHS[name]) return value
  throw badRequest(`The ${name} must have between 1 and ${MESSAGE_LENGTHS[name]} characters.`)
}

/** One mail for each member of a segment, under the agency's name. */
export async function sendCommunication(
  platform: Platform,
  visit: PortalCaller,
  body: Fields,
): Promise<void> {
  const { agency } = visit
  const [subject, message] = [readPart(body, 'subject'), readPart(body, 'body')]
  // Only members who have accepted get this mail. The others have got the offer.
  const { joined } = await readHoldings(platform, agency)
  // The key from the request is only matched against audiences built from this agency's joined
  // members, so it can't name people outside them.
  const segment = body.text('audience')
  const audience = audiencesOf(joined, memberIdOf(segment)).find(({ key }) => key === segment)
  // Covers both an unknown audience and a known one with nobody in it.
  if (!audience?.recipientCount) throw badRequest(text('Nobody would get this message.'))
  const messageType = choiceOf(body.text('messageType'), ['announcement', 'alert'], 'announcement')
  const { label: audienceLabel, recipientCount } = audience
  // The 'Alert: ' prefix is only in the mail. The stored message and the log keep the plain
  // subject, with the type stored beside it.
  const mail = {
    subject: messageType === 'alert' ? `Alert: ${subject}` : subject,
    lines: [message],
    fromName: agency.name,
    replyTo: agency.supportEmail,
    smallPrint: `Powered by ${agency.name}`,
  }
  const emails = membersIn(joined, audience.key).map(({ email }) => email)
  // Members can't unsubscribe, so the number of such mails is limited. Each counts like a single
  // mail.
  countInvitation(platform, agency.ownerId, 'members', { isNew: false })
  // The limit is counted before this point, so when it refuses, no message is stored, logged or
  // mailed.
  platform.records.transaction(() => {
    platform.records
      .of(MESSAGES)
      .create({ ownerId: agency.ownerId, subject, audienceLabel, recipientCount, messageType })
    logAction(platform, visit, {
      type: 'communication',
      actionLabel: text('Message sent'),
      targetName: audienceLabel,
      summary: subject,
    })
    // With 250 members, the first 100 are written to here and the loop queues two rounds, 100 to
    // 199 and 200 to 249. With 100 or fewer the loop doesn't run.
    sendRound(platform, { mail, emails: emails.slice(0, PEOPLE_IN_A_ROUND) })
    for (let from = PEOPLE_IN_A_ROUND; from < emails.length; from += PEOPLE_IN_A_ROUND)
      platform.due.add(ROUND, { mail, emails: emails.slice(from, from + PEOPLE_IN_A_ROUND) })
  })
}
