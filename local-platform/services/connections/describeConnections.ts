/*
 * Builds one sentence for a mail about who and what can still reach a workspace. Each source is
 * only probed for a first matching record, and a hit adds a phrase to a list: people first, then
 * forms, the address for requests and the sign-in domain, then the linked services from a table.
 * Nothing is written to the store.
 */
import { GRANTS } from '../../accounts/oauth/grants'
import { TEAM_MEMBERS } from '../../accounts/users/users'
import { WEBINAR_ROLES } from '../../events/schedule/storeSession'
import { containing, noneOf, oneOf } from '../../ground/storage/conditions'
import { AGENCIES } from '../../partners/agency/agencies'
import type { Platform } from '../../platform'
import { handoffEmailOf } from '../../workspace/account/handoffEmail'
import { ELEMENTS } from '../../workspace/elements/libraryRecords'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { STREAMING_DESTINATIONS } from '../streaming/destinations'
import { INTAKES } from '../webhooks/intakes'
import { WEBHOOKS } from '../webhooks/outboundWebhooks'
import { API_KEYS } from './automation/apiKeys'
import { CALENDAR_LINKS } from './calendar/calendarLinks'
import { CRM_LINKS } from './crm/leadDelivery'
import { QUENTA_LINKS } from './quenta/quentaLinks'

/**
 * Each pair holds the words for the mail and the record kind to search. The order here is the
 * order in the sentence.
 */
const KINDS = [
  ['webhooks', WEBHOOKS],
  ['inbound webhooks', INTAKES],
  ['streaming destinations', STREAMING_DESTINATIONS],
  ['API keys', API_KEYS],
  ['automations', GRANTS],
  ['Google Calendar', CALENDAR_LINKS],
  ['GoHighLevel', CRM_LINKS],
  ['Quenta', QUENTA_LINKS],
] as const

/**
 * Names the people and programs that still have access to a workspace after the owner's new
 * password, for a mail. Empty if there are none.
 */
export function describeConnections({ records }: Pick<Platform, 'records'>, ownerId: string): string {
  // Pending members count as well as active ones.
  const hasTeam = records.of(TEAM_MEMBERS).find({ ownerId, status: oneOf(['active', 'pending']) })
  // The store compares a list as its JSON text.
  const some = noneOf([null, '[]'])
  // Two lookups, because one match with both fields would require both lists to be filled. The
  // second runs only if the first finds no room.
  const hasCoHosts =
    records.of(ROOMS).find({ ownerId, coHostIds: some }) ??
    records.of(ROOMS).find({ ownerId, coHostInvites: some })
  const formHook = { type: 'lead_capture', data: containing('webhookUrl":"http') }
  // A colleague's connections belong to the workspace in which they work.
  const place = records.of(TEAM_MEMBERS).find({ userId: ownerId, status: 'active' })
  const ofColleague = place ? [{ userId: ownerId }, { createdBy: ownerId }] : []
  // For owner A who works in B's workspace this gives three matches: everything owned by A, and in
  // B's workspace whatever has A as `userId` or as `createdBy`. Without such a place only the
  // first remains.
  const marks = [{ ownerId }, ...ofColleague.map((maker) => ({ ownerId: place?.ownerId, ...maker }))]
  const handoffs = handoffEmailOf({ records }, ownerId)
  const getsRequests = handoffs.isOwnAgency || (handoffs.applicable && handoffs.source === 'custom')
  const portal = records.of(AGENCIES).find({ ownerId, domainVerified: true, sslActive: true })
  const connected = [
    ...(hasTeam ? ['your team'] : []),
    ...(hasCoHosts ? ['co-hosts of your rooms'] : []),
    ...(records.of(WEBINAR_ROLES).find({ ownerId }) ? ['co-hosts and speakers of your events'] : []),
    ...(records.of(ELEMENTS).find({ ...formHook, ownerId }) ? ['webhooks of your forms'] : []),
    ...(getsRequests && handoffs.email ? [`${handoffs.email}, which gets requests for a specialist`] : []),
    ...(portal ? [`${portal.domain}, where your members sign in`] : []),
    ...KINDS.filter(([, kind]) => marks.some((mark) => records.of<object>(kind).find(mark))).map(
      ([name]) => name,
    ),
  ]
  if (connected.length === 0) return ''
  return `These keep their access to your workspace: ${connected.join(', ')}. Look through them, and remove whoever or whatever you do not know.`
}
