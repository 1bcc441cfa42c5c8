/*
 * Answers some GET requests that carry no token before the route's own handler runs. The address
 * decides which record is looked up, and a page or kit that visitors may not see is refused as not
 * found. All other requests go on to their usual handler.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { type AnyRecord, recordOf } from '@protocol/fields'
import { tokenOf } from '../../accounts/users/callers'
import { queryOf } from '../../ground/http/fields'
import { notFound } from '../../ground/refusal'
import type { Platform } from '../../platform'
import { entityKind } from '../../workspace/entities/entityRules'
import { attributionSettingsOf } from '../campaigns/campaignRecords'
import { eventPagesIn, readFirst } from '../eventRecords'
import { isOpenPage, pickNamed, showBrandKit } from '../publicEvent'

/**
 * A field that is missing here does not reach visitors, so a new field of a page has to be added
 * before they can see it.
 */
const PAGE_FIELDS = `id status name title description type format layout_type date_time_start date_time_end duration_minutes
  timezone hero_headline hero_subheadline hero_bullets hero_image_url cover_image_url logo_url cta_text form_title host_name host_title
  organizer_name organizer_title speakers agenda_items social_proof_elements faq evergreen_cta_type evergreen_times
  capacity_total capacity_remaining show_countdown show_limited_seats seats_threshold_warning brand_kit_id brand_primary_color primary_color
  brand_accent_color accent_color custom_registration_fields linked_meeting_id`
const SETTINGS_FIELDS =
  'preferred_layout_type brand_primary_color primaryColor brand_accent_color accentColor logo_url timezone'

function showPage(platform: Platform, id: string): AnyRecord | null {
  const page = eventPagesIn(platform).get(id)
  // A page that is missing and one that is not open give the same null, so a visitor cannot tell
  // them apart.
  if (!page || !isOpenPage(platform, page)) return null
  return {
    ...pickNamed(page, PAGE_FIELDS),
    settings: pickNamed(recordOf(readFirst(page, 'settings')), SETTINGS_FIELDS),
  }
}

function showKitOfPage(platform: Platform, id: string): AnyRecord | null {
  const kit = platform.records.of(entityKind('brand-kit')).get(id)
  // A kit has no state of its own that opens it: at least one open page of the same owner must use
  // it.
  const pages = kit ? eventPagesIn(platform).list({ ownerId: kit.ownerId, brandKitId: id }) : []
  return kit && pages.some((page) => isOpenPage(platform, page)) ? showBrandKit(kit) : null
}

function showAttributionRules(platform: Platform, eventId: string): AnyRecord[] {
  const { attribution_window, attribution_model } = attributionSettingsOf(platform, eventId)
  return [{ attribution_window, attribution_model }]
}

/** Undefined if the request is for another record. */
function findShown(platform: Platform, request: FastifyRequest): object | null | undefined {
  // The id must run up to the query or the end of the address. So `/entities/event/abc?x=1` gives
  // "event" and "abc", while a longer path such as `/entities/event/abc/copy` does not match and
  // leaves both undefined.
  const [, name, id] = /\/entities\/([a-z-]+)(?:\/(\w+))?(?:\?|$)/.exec(request.url) ?? []
  if (name === 'event' && id) return showPage(platform, id)
  if (name === 'brand-kit' && id) return showKitOfPage(platform, id)
  const eventId = name === 'event-attribution-settings' && queryOf(request).text('eventId')
  return eventId ? showAttributionRules(platform, eventId) : undefined
}

/**
 * Lets visitors read a published page, its brand kit and its attribution rules, at the same
 * addresses as hosts.
 */
export function showRecordsToVisitors(api: FastifyInstance, platform: Platform) {
  api.addHook('preHandler', async (request, reply) => {
    // Null means that the record was asked for but may not be shown; undefined means that this
    // hook has nothing to say. Only null may lead to the refusal below, or requests of hosts would
    // fail too.
    const shown = request.method === 'GET' && !tokenOf(request) ? findShown(platform, request) : undefined
    if (shown === null) throw notFound()
    // Returning the reply ends the request here, whereas undefined lets Fastify go on to the
    // handler.
    return shown && reply.send(shown)
  })
}
