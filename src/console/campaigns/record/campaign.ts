import {
  type AnyRecord,
  firstField,
  firstText,
  isRecord,
  listOf,
  numberOf,
  recordOf,
  textOf,
} from '@protocol/fields'
import { toSnakeCase } from '@protocol/recordKeys'
import { toPublicAppUrl } from '@/lib/links/publicAppUrl'
import { slugifyRoomName } from '@/lib/rooms/roomNames'
import { toLocalTimeText } from '@/lib/time/clockTexts'
import { campaignPath } from '@/public/model/landing/attributionSettings'
import { linkedSessionId } from '@/public/model/landing/eventPage'
import { resolveLandingTemplate } from '@/public/model/page/landingTemplate'
import { DEFAULT_CAMPAIGN_LAYOUT, findLayout } from './catalog'

/** The stored record behind an event landing page. */
export type Campaign = AnyRecord

export const campaignIdOf = (campaign: Campaign): string => firstText(campaign, 'id', '_id')
export const campaignTitleOf = (campaign: Campaign): string => firstText(campaign, 'title', 'name')

export const campaignLayoutOf = (campaign: Campaign): string =>
  firstText(campaign, 'layout_type') ||
  firstText(campaign.settings, 'preferred_layout_type', 'preferredLayoutType')

/** The public address of a campaign's page; empty for a record without an id. */
export function campaignLinkOf(campaign: Campaign): string {
  const id = campaignIdOf(campaign)
  return id && toPublicAppUrl(campaignPath(id))
}

/** The seats that visitors can get, by the campaign's limit or that of its session, whichever is lower. Null without one. */
export function seatsOf(campaign: Campaign, session: AnyRecord = {}): { left: number; total: number } | null {
  const { limit, taken } = recordOf(recordOf(session.registration).seats)
  const limits = [campaign.capacity_total, limit].map((one) => numberOf(one)).filter((one) => one > 0)
  if (limits.length === 0) return null
  const total = Math.min(...limits)
  const left = taken === undefined ? numberOf(campaign.capacity_remaining, total) : total - numberOf(taken)
  return { left: Math.max(0, left), total }
}

const DEFAULT_SEATS_THRESHOLD = 10
const PUBLISHED_STATUSES = ['upcoming', 'live', 'ended', 'published']

/** Records come with every key in two spellings. An edit of one would leave the other stale, so one is kept. */
const inOneSpelling = (record: AnyRecord): AnyRecord =>
  Object.fromEntries(
    Object.entries(record).filter(([key]) => key === toSnakeCase(key) || !(toSnakeCase(key) in record)),
  )

const entriesOf = (list: unknown) => listOf(list).filter(isRecord).map(inOneSpelling)

const isoTimeOf = (localTime: string) => (localTime ? new Date(localTime).toISOString() : null)

/** What the wizard edits: of a stored campaign, or of a new one. */
export function campaignToFormState(campaign?: Campaign | null) {
  const record = campaign ?? {}
  const read = (...names: string[]) => firstText(record, ...names)
  return {
    id: campaignIdOf(record),
    // Drawn here and not at each save: with another address, a repeated save would make a second campaign.
    slugEnd:
      campaignIdOf(record).slice(-6).toLowerCase() || Math.random().toString(36).slice(2, 8).padEnd(6, '0'),
    name: read('name', 'title'),
    title: read('title', 'name'),
    description: read('description', 'hero_subheadline'),
    hero_subheadline: read('hero_subheadline', 'description'),
    hero_image_url: read('hero_image_url'),
    layout_type: campaignLayoutOf(record) || DEFAULT_CAMPAIGN_LAYOUT,
    settings: inOneSpelling(recordOf(record.settings)),
    format: read('format') || 'live',
    type: read('type') || 'webinar',
    status: PUBLISHED_STATUSES.includes(read('status')) ? 'scheduled' : read('status') || 'draft',
    cta_text: read('cta_text'),
    form_title: read('form_title'),
    date_time_start: toLocalTimeText(record.date_time_start),
    replay_available_until: toLocalTimeText(record.replay_available_until),
    capacity_total: String(numberOf(record.capacity_total) || ''),
    seats_threshold_warning: String(numberOf(record.seats_threshold_warning, DEFAULT_SEATS_THRESHOLD)),
    show_limited_seats: record.show_limited_seats !== false,
    linked_meeting_id: linkedSessionId(record),
    brand_kit_id: read('brand_kit_id'),
    landingPageSlug: read('landingPageSlug'),
    speakers: entriesOf(record.speakers),
    agenda_items: listOf(record.agenda_items).map(textOf),
    social_proof_elements: entriesOf(record.social_proof_elements),
    faq: entriesOf(record.faq),
  }
}

export type CampaignForm = ReturnType<typeof campaignToFormState>

/** The record to save. It never names the seats that are left: people register while the form is open. */
export function buildCampaignPayload({ id: _id, slugEnd, ...form }: CampaignForm, userId: string) {
  const name = (form.name || form.title).trim()
  const description = form.description.trim()
  const layout = findLayout(form.layout_type)?.id ?? DEFAULT_CAMPAIGN_LAYOUT
  const { preferredLayoutType: _olderName, ...settings } = form.settings
  return {
    ...form,
    name,
    title: (form.title || name).trim(),
    description,
    hero_subheadline: form.hero_subheadline.trim() || description,
    layout_type: layout,
    settings: { ...settings, preferred_layout_type: layout },
    landingPageSlug: form.landingPageSlug || `${slugifyRoomName(name) || 'event'}-${slugEnd}`,
    userId,
    date_time_start: isoTimeOf(form.date_time_start),
    replay_available_until: isoTimeOf(form.replay_available_until),
    capacity_total: numberOf(form.capacity_total) || null,
    seats_threshold_warning: form.seats_threshold_warning.trim()
      ? numberOf(form.seats_threshold_warning)
      : DEFAULT_SEATS_THRESHOLD,
    agenda_items: form.agenda_items.map((item) => item.trim()).filter(Boolean),
  }
}

/**
 * Events from the event form can have templates that the wizard doesn't offer. They keep theirs
 * until the host chooses another one.
 */
function keepTemplate<Payload extends ReturnType<typeof buildCampaignPayload>>(
  payload: Payload,
  chosen: string,
) {
  const isTemplate = resolveLandingTemplate({ layout_type: chosen }) === chosen
  if (findLayout(chosen) || !isTemplate) return payload
  return { ...payload, layout_type: chosen, settings: { ...payload.settings, preferred_layout_type: chosen } }
}

/**
 * The changes that an edit stores. A colleague's campaign stays theirs. An event with a session of
 * its own gets no page address here, so that the event form goes on editing it.
 */
export function buildCampaignEdit(form: CampaignForm, userId: string, stored: Campaign): AnyRecord {
  const ownerId = firstText(stored, 'userId', 'user_id') || userId
  const { landingPageSlug, ...changes } = keepTemplate(buildCampaignPayload(form, ownerId), form.layout_type)
  const isOfEventForm = stored.own_session_id && !form.landingPageSlug
  return isOfEventForm ? changes : { ...changes, landingPageSlug }
}

/** What belongs to the stored record alone, and the second names of fields that a copy sets anew. */
const NOT_COPIED =
  /^(_?id|(created|updated)_(at|date)|created_by|(user|owner)_id|full_name|landing_page_slug|capacity_remaining)$/

/** A draft with the content of a campaign or template. It belongs to whoever makes it and is never featured. */
export function buildCampaignCopy(source: Campaign, userId: string, as: 'Copy' | 'Template') {
  const content = Object.entries(inOneSpelling(source)).filter(([key]) => !NOT_COPIED.test(toSnakeCase(key)))
  const title = `${campaignTitleOf(source)} ${as}`
  const form = campaignToFormState(source)
  return {
    ...Object.fromEntries(content),
    ...keepTemplate(buildCampaignPayload(form, userId), form.layout_type),
    name: title,
    title,
    status: 'draft',
    is_template: as === 'Template',
    is_global_default: false,
  }
}

/**
 * A user's own campaigns, and the templates that they can start from. `editable` also has those of
 * colleagues: the list of events links to them, and they stay when a colleague leaves.
 */
export function sortOutCampaigns(records: readonly Campaign[], userId: string) {
  const isOwn = (record: Campaign) => firstField(record, 'userId', 'user_id', 'ownerId') === userId
  const editable = records.filter((record) => !record.is_template)
  return {
    editable,
    campaigns: editable.filter(isOwn),
    templates: records.filter((record) => record.is_template && (record.is_global_default || isOwn(record))),
  }
}
