/*
 * Turns webinars, inbound webhooks and test answers into the texts that the inbound cards and
 * panel display. The labels are joined from parts, and parts without a value drop out. Reference
 * samples are built as real objects and then serialised, while test answers go through outcomeOf,
 * which gives the result box and the toast the same reading of a status. Text constants are marked
 * with text() at module level and translated with t only when they are shown.
 */
import {
  INBOUND_SAMPLE_REQUEST,
  type InboundRegistrationAnswer,
  type InboundRegistrationWebhook,
  type InboundTestResult,
  type IntakeWebinar,
  type WebinarBlock,
} from '@protocol/webhooks'
import { text, type Translate } from '@/lib/language/translate'
import { getPublicAppOrigin } from '@/lib/links/publicAppUrl'
import { formatTimeZoneAbbreviation, formatWeekdayMoment } from '@/lib/time/formats'
import { toast } from '@/lib/toasts/toast'

/**
 * Uses || and not ??, so an empty title counts as untitled as well as a missing one.
 */
export const webinarTitle = (t: Translate, webinar?: WebinarBlock): string =>
  webinar?.title || t('Untitled webinar')

/** In the webinar's own time zone. */
export const formatWebinarStart = ({ starts_at: start, timezone }: WebinarBlock): string =>
  start
    ? `${formatWeekdayMoment(start, { timeZone: timezone })} ${formatTimeZoneAbbreviation(start, timezone)}`
    : ''

/**
 * Joins title, start and approval note with dots. A webinar without a start yields an empty string
 * and one without approval a falsy value; both are filtered out, so no stray separator remains.
 */
export const webinarOptionLabel = (t: Translate, webinar: IntakeWebinar): string =>
  [webinarTitle(t, webinar), formatWebinarStart(webinar), webinar.approval_required && t('approval required')]
    .filter(Boolean)
    .join(' · ')

/**
 * The switch state comes before the count: a disabled webhook with 5 requests reads "Off", an
 * enabled one "5 requests".
 */
export function inboundRequestCountText(
  t: Translate,
  { enabled, request_count: count }: InboundRegistrationWebhook,
): string {
  if (!enabled) return t('Off')
  // Covers a count of 0 and a missing count alike.
  if (!count) return t('No requests yet')
  return count === 1 ? t('1 request') : t('{count} requests', { count })
}

/**
 * The keys define both the ReferenceTab type and the tab order in the panel, so a new entry
 * becomes a tab. inboundReferenceText must then know it too, since it treats any key other than
 * request and pending as the approved response.
 */
export const INBOUND_REFERENCE_TABS = {
  request: { label: text('Request'), note: text('Required: firstName, email') },
  response: { label: text('Response'), note: text('join_link is the attendee’s personal link') },
  pending: { label: text('Pending approval'), note: text('Approval webinars: no link until approved') },
}

export type ReferenceTab = keyof typeof INBOUND_REFERENCE_TABS

/**
 * Stands in for a webinar in the reference when none is chosen.
 */
const SAMPLE_WEBINAR: WebinarBlock = {
  id: '65a4f0c2b7d94e0012ab34cd',
  title: 'Product launch',
  starts_at: '2026-01-15T12:00:00-05:00',
  timezone: 'America/New_York',
}

/**
 * Builds the answer a caller would receive for the sample request. isPending switches the statuses
 * together and sets join_link to null, so the two response tabs differ in just those fields.
 */
function buildInboundSampleResponse(
  { id, title, starts_at, timezone }: WebinarBlock,
  isPending: boolean,
): InboundRegistrationAnswer {
  // Taking external_id out of the spread lets it appear at the end of the registrant. Left in, the
  // key would keep its earlier position in the JSON even though the later value wins.
  const { external_id: _placeholder, ...person } = INBOUND_SAMPLE_REQUEST
  return {
    status: isPending ? 'pending_approval' : 'registered',
    registrant: {
      name: `${person.firstName} ${person.lastName}`,
      ...person,
      status: isPending ? 'pending_approval' : 'approved',
      approval_status: isPending ? 'pending' : 'approved',
      customFields: {},
      custom_fields: {},
      id: 'reg_4f1c9a7be03d52a86c10',
      join_link: isPending ? null : `${getPublicAppOrigin()}/launch?r=k3Vx9QmT2pLa`,
      external_id: 'contact_8Hq2',
    },
    webinar: { id, title, starts_at, timezone },
  }
}

/**
 * The default applies when webinar is undefined, which is what the panel passes while it has
 * nothing to choose from.
 */
export function inboundReferenceText(t: Translate, tab: ReferenceTab, webinar = SAMPLE_WEBINAR): string {
  const sample =
    tab === 'request' ? INBOUND_SAMPLE_REQUEST : buildInboundSampleResponse(webinar, tab === 'pending')
  const json = JSON.stringify(sample, null, 2)
  if (tab !== 'pending') return json
  const note = t(
    'When the host approves, the Registration Approved outbound event sends this registrant again with status "approved" and the join_link filled in.',
  )
  // The appended comment line makes this text for reading only; it no longer parses as JSON.
  return `${json}\n\n// ${note}`
}

/**
 * Keyed by the status in the answer. The title goes into the result box on the card, the notice
 * into the toast, and "as const" keeps the tones as literals so they can index the looks and toast
 * functions.
 */
const OUTCOMES = {
  pending_approval: {
    tone: 'pending',
    title: text('pending approval, no join link yet'),
    notice: text('Registrant is pending approval. The join link is sent once approved.'),
  },
  waitlisted: {
    tone: 'pending',
    title: text('waitlisted, no join link yet'),
    notice: text('The webinar is full, so the test registrant is on the waitlist.'),
  },
  already_registered: {
    tone: 'ok',
    title: text('already registered, same link returned'),
    notice: text('Already registered. Same join link returned.'),
  },
  registered: { tone: 'ok', title: text('registrant created'), notice: text('Test registrant created.') },
} as const

/**
 * An error has no fixed text, so its reason serves as both title and notice: message first, then
 * error, then an empty string. A status without an entry in OUTCOMES is treated as registered.
 */
function outcomeOf({ status, message, error }: InboundRegistrationAnswer) {
  const reason = message || error || ''
  return status === 'error'
    ? ({ tone: 'error', title: reason, notice: reason } as const)
    : (OUTCOMES[status] ?? OUTCOMES.registered)
}

/**
 * Puts the HTTP status in front of the title. For code 200 with status pending_approval and a null
 * join_link, the title is "200 · pending approval, no join link yet" and the link "null (sent
 * after approval)". Errors get an empty link, which hides that line.
 */
export function describeInboundTestResult(t: Translate, { http_status: code, response }: InboundTestResult) {
  const { tone, title } = outcomeOf(response)
  const missingLink = response.status === 'pending_approval' ? t('null (sent after approval)') : 'null'
  return {
    tone,
    title: `${code} · ${t(title)}`,
    link: tone === 'error' ? '' : (response.registrant?.join_link ?? missingLink),
  }
}

export function toastInboundTestResult(t: Translate, { response }: InboundTestResult) {
  const { tone, notice } = outcomeOf(response)
  // Picks the toast function by tone; pending uses the plain toast, as it is neither a success nor
  // a failure.
  const show = { error: toast.error, pending: toast, ok: toast.success }[tone]
  show(t(notice))
}
