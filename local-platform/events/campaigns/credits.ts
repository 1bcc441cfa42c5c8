import { HOUR_MS } from '@protocol/durations'
import { choiceOf, cutText, textOf } from '@protocol/fields'
import { isOrderPaid } from '@/elements/records/selling/commerce'
import { toMajorUnits } from '@/lib/minorUnits'
import { ATTRIBUTION_WINDOW_HOURS } from '@/public/model/landing/attributionSettings'
import { type Order, ORDERS, soldAtOf } from '../../commerce/orders/orders'
import { type Fields, normalizeEmail } from '../../ground/http/fields'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { readFirstText, isSessionOf, sessionsIn } from '../eventRecords'
import { registrationsIn, type StoredRegistration } from '../registrations/registration'
import { attributionSettingsOf, creditsIn, linkClicksIn, shareLinksIn } from './campaignRecords'

/** The link behind a token, while it is active and its campaign has share links on. */
const findLiveLink = (platform: Platform, eventId: string, token: string) =>
  token && attributionSettingsOf(platform, eventId).enabled
    ? shareLinksIn(platform).find({ eventId, token, status: 'active' })
    : null

/**
 * Counts a visit by a share link, once for each of a visitor's browsing sessions. Null when it is not
 * a new one, or the link's holder has tried it.
 */
export function countClick(platform: Platform, visit: Fields, visitorEmail?: string): object | null {
  const link = findLiveLink(platform, visit.text('eventId'), visit.text('token'))
  if (!link || link.holderEmail === visitorEmail) return null
  const read = (name: string) => cutText(visit.text(name), 300)
  const click = { eventId: link.eventId, linkId: link.linkId, analyticsSessionId: read('analyticsSessionId') }
  const clicks = linkClicksIn(platform)
  if (click.analyticsSessionId && clicks.find(click)) return null
  return clicks.create({ ...click, ownerId: link.ownerId, referrer: read('referrer') })
}

/** Credits a registration that came by a campaign's page: to a link, or to nobody. */
function creditRegistration(platform: Platform, registration: StoredRegistration) {
  const { id, ownerId, eventId, attributionType, attributionToken = '' } = registration
  if (!eventId) return
  const credits = creditsIn(platform)
  const outsideTrack = choiceOf(attributionType, ['cohost', 'affiliate'], null)
  const link = outsideTrack ? null : findLiveLink(platform, eventId, attributionToken)
  const linkId = link?.linkId
  const track = link ? (link.track ?? 'unchecked') : (outsideTrack ?? 'organic')
  // Somebody may have come for the replay of an earlier date before. Whoever brings them now takes that credit over.
  const earlier = credits.find({ subjectId: id })
  const isSame = earlier?.track === track && earlier.linkId === linkId
  if (earlier && (track === 'organic' || isSame)) return
  if (earlier) credits.remove(earlier.id)
  credits.create({ eventId, ownerId, subjectId: id, conversionType: 'registration', linkId, track })
}

/**
 * Whether an order was placed during or soon enough after the event that its buyer registered for.
 * The time of payment doesn't count.
 */
function isWithinWindow(
  platform: Platform,
  { webinarId, eventId }: StoredRegistration,
  { roomId = '', ...order }: Stored<Order>,
) {
  const session = sessionsIn(platform).get(webinarId)
  if (!session || !eventId || !isSessionOf(platform, session, roomId)) return false
  const endedAt = Date.parse(readFirstText(session, 'ended_at'))
  const window = attributionSettingsOf(platform, eventId).attribution_window
  const afterMs = window === 'live_only' ? 0 : ATTRIBUTION_WINDOW_HOURS[window] * HOUR_MS
  return Number.isNaN(endedAt) || Date.parse(soldAtOf(order)) <= endedAt + afterMs
}

const saleOf = ({ totalMinor, refundedMinor, currency, isBalanceUnconfirmed }: Order) => ({
  saleAmount: toMajorUnits(totalMinor - refundedMinor, currency),
  saleCurrency: currency,
  isUpperBound: isBalanceUnconfirmed,
})

/**
 * The registration with which a buyer was in the room. Otherwise the latest one with their address,
 * if possible for an event that had begun.
 */
function findRegistrationOf(platform: Platform, order: Stored<Order>) {
  const { ownerId, customerEmail, registrationId = '' } = order
  const registrations = registrationsIn(platform)
  const ofRoom = registrations.get(registrationId)
  if (ofRoom && isWithinWindow(platform, ofRoom, order)) return ofRoom
  if (!customerEmail) return undefined
  const known = registrations
    .list({ ownerId, email: normalizeEmail(customerEmail) }, { descending: true })
    .filter((one) => isWithinWindow(platform, one, order))
  const hadBegun = ({ webinarId }: StoredRegistration) =>
    Date.parse(readFirstText(sessionsIn(platform).get(webinarId) ?? {}, 'started_at')) <=
    Date.parse(soldAtOf(order))
  return known.find(hadBegun) ?? known[0]
}

/** Credits a paid order to the link by which its buyer registered. */
function creditPurchase(platform: Platform, orderId: string) {
  const order = platform.records.of(ORDERS).need(orderId)
  const { ownerId, roomId } = order
  const credits = creditsIn(platform)
  if (!roomId || credits.find({ subjectId: orderId })) return
  const registration = findRegistrationOf(platform, order)
  const first = registration && credits.find({ subjectId: registration.id })
  if (!first?.linkId) return
  const { eventId, linkId, track } = first
  credits.create({
    ...saleOf(order),
    conversionType: 'purchase',
    subjectId: orderId,
    eventId,
    linkId,
    track,
    ownerId,
  })
}

/** Keeps the credits in step with registrations, payments and refunds. */
export function followConversions(platform: Platform) {
  const { events, records } = platform
  events.on('registration.created', ({ data }) =>
    creditRegistration(platform, registrationsIn(platform).need(textOf(data.id))),
  )
  events.on('order.paid', ({ data }) => creditPurchase(platform, textOf(data.orderId)))
  // The room may say only after the payment who has bought. Free orders are paid at once.
  events.on('record.updated', ({ data: { kind, id } }) => {
    if (kind === ORDERS.name && isOrderPaid(records.of(ORDERS).need(textOf(id))))
      creditPurchase(platform, textOf(id))
  })
  events.on('order.refunded', ({ data }) => {
    const order = records.of(ORDERS).need(textOf(data.orderId))
    const credits = creditsIn(platform)
    const credit = credits.find({ subjectId: order.id })
    if (!credit) return
    // The sales figures drop a purchase that was refunded in full, too.
    if (order.paymentStatus === 'refunded') credits.remove(credit.id)
    else credits.update(credit.id, saleOf(order))
  })
}
