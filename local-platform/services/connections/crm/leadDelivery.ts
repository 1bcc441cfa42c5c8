import { GO_HIGH_LEVEL_TOKEN_PREFIX } from '@protocol/connections'
import { textOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { recordKind, type Stored } from '../../../ground/storage/records'
import type { Platform } from '../../../platform'
import { type Lead, LEADS } from '../../../workspace/leads/leads'
import { ROOMS } from '../../../workspace/rooms/roomRecord'
import { isMakerUnknown } from '../integrators'
import { handOver } from '../standIns'

export const CRM_LINKS = recordKind<{ locationId: string; hiddenToken: string; createdBy?: string }>(
  'crm-link',
)
export const CRM_TOKEN_PURPOSE = 'crm token'

const TOKEN_FORM = new RegExp(`^${GO_HIGH_LEVEL_TOKEN_PREFIX}[\\da-f]{8}(-[\\da-f]{4}){3}-[\\da-f]{12}$`, 'i')
/** After this long without an answer, the host may send a lead again. */
const CONFIRMATION_MS = 2 * 60_000

/** What GoHighLevel says to a token. Switches for tests: "crm.refused", "crm.silent". */
export function askCrm({ faults }: Platform, token: string): 'accepted' | 'refused' | 'silent' {
  if (faults.switched('crm.silent')) return 'silent'
  return TOKEN_FORM.test(token) && !faults.switched('crm.refused') ? 'accepted' : 'refused'
}

/** The workspace's link with the service's answer to its token; null when there is none. */
export function checkCrmLink(platform: Platform, ownerId: string) {
  const link = platform.records.of(CRM_LINKS).find({ ownerId })
  if (!link || isMakerUnknown(platform, link)) return null
  // A token that can't be read any more counts as refused, so that the host connects again.
  const token = platform.seals.decryptIfKnown(CRM_TOKEN_PURPOSE, link.hiddenToken) ?? ''
  const answer = askCrm(platform, token)
  return { locationId: link.locationId, answer }
}

function pushContact(platform: Platform, lead: Stored<Lead>): Lead['ghlDeliveryStatus'] {
  const ownerId = lead.ownerId ?? ''
  const link = checkCrmLink(platform, ownerId)
  if (!link) return 'not_configured'
  const email = lead.signer.includes('@') ? lead.signer : textOf(lead.formData.email)
  if (!email) return 'skipped'
  if (link.answer !== 'accepted') return link.answer === 'silent' ? 'pending' : 'failed'
  const tag = platform.records.of(ROOMS).get(lead.roomId)?.name ?? lead.meetingId
  // A contact is known by its address, so a repeat never makes a second one.
  handOver(platform, ownerId, {
    service: 'crm',
    subject: email,
    title: lead.participantName,
    detail: `${email} · ${tag}`,
  })
  return 'sent'
}

/** Sends a lead to the workspace's GoHighLevel location, and stores the result. */
export const deliverLead = (platform: Platform, lead: Stored<Lead>): Stored<Lead> =>
  platform.records.of(LEADS).update(lead.id, {
    ghlDeliveryStatus: pushContact(platform, lead),
    ghlAskedAt: platform.clock.isoNow(),
  })

/**
 * Returns a function that says for each lead whether its delivery is pending, and whether it can be
 * sent again.
 */
export function describeLeadDeliveries(platform: Platform, ownerId: string) {
  const isLinked = checkCrmLink(platform, ownerId) !== null
  return ({ ghlDeliveryStatus: status, ghlAskedAt = '' }: Lead) => {
    const isAwaited = status === 'pending' && Date.parse(ghlAskedAt) + CONFIRMATION_MS > platform.clock.now()
    const isOutstanding = status === 'pending' || status === 'failed' || status === 'not_configured'
    return {
      ghlAwaitingConfirmation: isAwaited,
      canRetryGhlDelivery: isLinked && isOutstanding && !isAwaited,
      ...(!isLinked && {
        ghlDeliveryUnavailableReason: text('Connect GoHighLevel under Integrations to send this lead.'),
      }),
    }
  }
}
