import { randomBytes } from 'node:crypto'
import { isEmailAddress } from '@protocol/emailAddress'
import { cutText, listOf, recordOf, textOf } from '@protocol/fields'
import { campaignPath } from '@/public/model/landing/attributionSettings'
import { delayMail } from '../../accounts/invites/mailLimits'
import { senderName } from '../../accounts/users/senderName'
import { USERS } from '../../accounts/users/users'
import { Fields, normalizeEmail } from '../../ground/http/fields'
import { inPieces } from '../../ground/inPieces'
import { letter } from '../../ground/letters'
import { cleanPersonName } from '../../ground/personName'
import { badRequest, notFound, Refusal } from '../../ground/refusal'
import type { Stored } from '../../ground/storage/records'
import { brandNameOf } from '../../partners/agency/agencies'
import type { Platform } from '../../platform'
import type { EventRecord } from '../eventRecords'
import { titleOf } from '../eventSettings'
import { deliver } from '../mails/deliver'
import { attributionSettingsOf, type ShareLink, shareLinksIn } from './campaignRecords'

const MAX_IMPORTED = 1_000
const ADDED_AT_ONCE = 20

interface Holder {
  email: string
  name: string
  /** Makes it a second-tier link. */
  parentToken?: string
}

function needRoomUnder(platform: Platform, eventId: string, parentToken: string) {
  const { tier_structure, tier2_cap } = attributionSettingsOf(platform, eventId)
  const links = shareLinksIn(platform)
  if (tier_structure !== 'two_tier') throw badRequest('This campaign has no Tier 2 links.')
  if (!links.find({ eventId, token: parentToken, holderType: 'tier1', status: 'active' }))
    throw notFound('This share link does not exist.')
  if (tier2_cap !== null && links.count({ eventId, parentToken, status: 'active' }) >= tier2_cap)
    throw new Refusal(409, 'This member has reached the cap of Tier 2 links.')
}

/** Whether a second-tier link has lost its first-tier link. No page offers to remove it then. */
const isLeftBehind = (platform: Platform, { eventId, parentToken }: ShareLink) =>
  parentToken !== undefined &&
  !shareLinksIn(platform).find({ eventId, token: parentToken, holderType: 'tier1', status: 'active' })

/**
 * Creates the link of an address for a campaign. Each address has only one. If it was removed, it
 * is restored: people still come by it, and its holder has earned the credits.
 */
export function addShareLink(platform: Platform, campaign: EventRecord, holder: Holder): Stored<ShareLink> {
  const { id: eventId, ownerId } = campaign
  const links = shareLinksIn(platform)
  const holderEmail = normalizeEmail(holder.email)
  if (holderEmail.length > 254 || !isEmailAddress(holderEmail))
    throw badRequest('Please enter a valid email address.')
  const held = links.find({ eventId, holderEmail, status: 'active' })
  if (held && !isLeftBehind(platform, held))
    throw new Refusal(409, 'This email address already has a link for this campaign.')
  if (holder.parentToken) needRoomUnder(platform, eventId, holder.parentToken)
  const wish = {
    holderName: cutText(holder.name.replace(/\s+/g, ' ').trim(), 200),
    holderType: holder.parentToken ? 'tier2' : 'tier1',
    parentToken: holder.parentToken,
    status: 'active',
  } as const
  const former = held ?? links.find({ eventId, holderEmail }, { descending: true })
  if (former) return links.update(former.id, wish)
  return links.create({
    ...wish,
    eventId,
    ownerId,
    token: randomBytes(6).toString('hex'),
    linkId: `lnk_${randomBytes(8).toString('hex')}`,
    holderEmail,
  })
}

/** Mails a link to its holder, and says whether the mail is on its way. */
export function mailShareLink(platform: Platform, campaign: EventRecord, link: ShareLink): boolean {
  if (delayMail(platform, campaign.ownerId, link.holderEmail, { isListed: true }) > 0) return false
  const title = titleOf(campaign)
  const owner = platform.records.of(USERS).get(campaign.ownerId ?? '')
  // Only a person's name, so that nobody can send strangers a message with it.
  const name = cleanPersonName(link.holderName, 50)
  const mail = letter({
    to: link.holderEmail,
    fromName: senderName(owner, brandNameOf(platform, campaign.ownerId)),
    subject: `Your share link for ${title}`,
    lines: [
      name ? `Hi ${name},` : 'Hi,',
      `This is your own link to “${title}”. Registrations and purchases that come through it are credited to you.`,
    ],
    links: [{ label: 'Your share link', address: platform.origin + campaignPath(campaign.id, link) }],
  })
  return deliver(platform, mail) !== 'failed'
}

/**
 * Creates and mails a first-tier link for each holder, a few at a time. A refused one doesn't stop
 * the others. Each time, `readCampaign` checks that the campaign may still be changed.
 */
export async function addShareLinks(
  platform: Platform,
  readCampaign: () => EventRecord,
  holders: readonly Holder[],
) {
  if (holders.length > MAX_IMPORTED) throw badRequest('Import at most 1,000 members at a time.')
  const errors: { email: string; error: string }[] = []
  const addOne = (campaign: EventRecord, holder: Holder) => {
    try {
      const link = addShareLink(platform, campaign, holder)
      if (!mailShareLink(platform, campaign, link))
        errors.push({ email: link.holderEmail, error: 'The email could not be sent. Please try again.' })
      return [link]
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
      errors.push({ email: cutText(holder.email, 254), error: error.message })
      return []
    }
  }
  const links = await inPieces(holders, ADDED_AT_ONCE, (some) =>
    platform.records.transaction(() => {
      const campaign = readCampaign()
      return some.flatMap((holder) => addOne(campaign, holder))
    }),
  )
  return { created: links.length, errors }
}

/** The people of an imported list. */
export const readMembers = (sent: unknown): Holder[] =>
  listOf(sent).map((row) => {
    const { email, firstName, lastName } = new Fields(recordOf(row)).all
    return { email: textOf(email), name: `${textOf(firstName)} ${textOf(lastName)}` }
  })
