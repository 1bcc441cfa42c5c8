import { choiceOf } from '@protocol/fields'
import { type AgencyCommunications, type AgencySentMessage, MESSAGE_LENGTHS } from '@protocol/partners/agency'
import { audiencesOf, membersIn } from '@/lib/agency/agencyAudiences'
import { text } from '@/lib/language/text'
import { countInvitation } from '../../accounts/invites/mailLimits'
import type { Fields } from '../../ground/http/fields'
import { letter } from '../../ground/letters'
import { badRequest } from '../../ground/refusal'
import { recordKind } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { logAction } from './activity'
import type { PortalVisit, StoredAgency } from './agencies'
import { readHoldings } from './holdings'

const MESSAGES = recordKind<Omit<AgencySentMessage, 'id' | 'sentAt'>>('agency-message')

const MOST_SHOWN = 100

export function showCommunications(platform: Platform, agency: StoredAgency): AgencyCommunications {
  const messages = platform.records.of(MESSAGES)
  const { ownerId } = agency
  return {
    audiences: audiencesOf(readHoldings(platform, agency).joined),
    messages: messages
      .list({ ownerId }, { descending: true, limit: MOST_SHOWN })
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

function readPart(body: Fields, name: keyof typeof MESSAGE_LENGTHS): string {
  const value = body.text(name).trim()
  if (value && value.length <= MESSAGE_LENGTHS[name]) return value
  throw badRequest(`The ${name} must have between 1 and ${MESSAGE_LENGTHS[name]} characters.`)
}

/** One mail for each member of a segment, under the agency's name. */
export function sendCommunication(platform: Platform, visit: PortalVisit, body: Fields): void {
  const { agency } = visit
  const [subject, message] = [readPart(body, 'subject'), readPart(body, 'body')]
  // Nobody is written to who has not accepted: that mail went out with the offer.
  const { joined } = readHoldings(platform, agency)
  const audience = audiencesOf(joined).find(({ key }) => key === body.text('audience'))
  if (!audience?.recipientCount) throw badRequest(text('Nobody would get this message.'))
  // Members can't leave a list that they are on: it counts as one mail to one person.
  countInvitation(platform, agency.ownerId, 'members', { isNew: false })
  const messageType = choiceOf(body.text('messageType'), ['announcement', 'alert'], 'announcement')
  const { label: audienceLabel, recipientCount } = audience
  platform.records.together(() => {
    platform.records
      .of(MESSAGES)
      .create({ ownerId: agency.ownerId, subject, audienceLabel, recipientCount, messageType })
    logAction(platform, visit, {
      type: 'communication',
      actionLabel: text('Message sent'),
      targetName: audienceLabel,
      summary: subject,
    })
  })
  const mail = {
    subject: messageType === 'alert' ? `Alert: ${subject}` : subject,
    lines: [message],
    fromName: agency.name,
    replyTo: agency.supportEmail,
    smallPrint: `Powered by ${agency.name}`,
  }
  for (const { email } of membersIn(joined, audience.key))
    platform.outbox.send(letter({ ...mail, to: email }))
}
