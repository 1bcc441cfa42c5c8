/*
 * Serves campaigns over HTTP: the event list, the attribution settings, the management of share
 * links and the counting of clicks. Link actions and settings writes first resolve their campaign
 * with `needCampaign`, then pass it to the functions that change the records. Credits don't come
 * from these routes: `followConversions` writes them when the platform reports registrations and
 * orders. Links, clicks, credits and settings all carry the campaign's id as `eventId`, by which
 * they are removed together with the event.
 */
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { recordOf, textOf } from '@protocol/fields'
import { MB, upTo } from '../../ground/http/bodyLimits'
import { bodyOf } from '../../ground/http/fields'
import { openKeptVisits } from '../../ground/http/keptVisits'
import { OPEN_TO_VISITORS } from '../../ground/http/openToVisitors'
import { sendList } from '../../ground/http/sendList'
import { badRequest, forbidden, notFound, Refusal } from '../../ground/refusal'
import type { Family, Platform } from '../../platform'
import { type EntityRequest, needEntity, openEntity } from '../../workspace/entities/entitiesFamily'
import { mayByRole, reachOf } from '../../workspace/entities/entityReach'
import { entityKind } from '../../workspace/entities/entityRules'
import { readListQuery } from '../../workspace/entities/readListQuery'
import { eventPagesIn } from '../eventRecords'
import { pickNamed } from '../publicEvent'
import {
  attributionSettingsOf,
  creditsIn,
  linkClicksIn,
  needCampaign,
  settingsIn,
  shareLinksIn,
  storeAttributionSettings,
} from './campaignRecords'
import { countClick, followConversions } from './credits'
import { seedCampaigns } from './seedCampaigns'
import { addShareLink, addShareLinks, mailShareLink, readMembers } from './shareLinks'

/** What other accounts get of a featured template: its words and its layout, nothing that belongs to its owner. */
const FEATURED_FIELDS = `id name title description hero_headline hero_subheadline hero_bullets layout_type format type
  cta_text form_title speakers agenda_items social_proof_elements faq is_template is_global_default`

/**
 * The campaign is resolved before the action is looked at. An unknown action therefore gets "There
 * is no such action" only if share links are on, and "Team share links are off" otherwise.
 */
function manageShareLinks(platform: Platform, request: FastifyRequest) {
  const body = bodyOf(request)
  const action = body.text('action')
  // A function, because `addShareLinks` calls it again for each batch. An import that is under way
  // stops once the campaign may no longer be changed.
  const readCampaign = () =>
    needCampaign(platform, request, body.text('eventId') || body.text('targetEventId'))
  const campaign = readCampaign()
  const links = shareLinksIn(platform)
  const needLink = () => {
    // The campaign's id is part of the search, so a link of another campaign counts as missing, as
    // does one that was removed.
    const link = links.find({ id: body.text('linkId'), eventId: campaign.id, status: 'active' })
    if (!link) throw notFound('This share link does not exist.')
    return link
  }
  // Stands before the settings check, so that links can be removed while share links are off. The
  // record stays, and `addShareLink` restores it with its old token if the address is added again.
  if (action === 'remove') return links.update(needLink().id, { status: 'removed' })
  if (!attributionSettingsOf(platform, campaign.id).enabled) throw badRequest('Team share links are off')

  switch (action) {
    case 'create': {
      const isSecondTier = body.text('holderType') === 'tier2'
      const link = addShareLink(platform, campaign, {
        email: body.text('holderEmail'),
        name: body.text('holderName'),
        parentToken: isSecondTier
          ? body.needText('parentToken', 'This share link does not exist.')
          : undefined,
      })
      // The link is kept even if its mail fails. `notified` is false then, and
      // `resend_notification` can try again, which answers a failure with a 502.
      return { ...link, notified: mailShareLink(platform, campaign, link) }
    }
    case 'resend_notification':
      if (mailShareLink(platform, campaign, needLink())) return { notified: true }
      throw new Refusal(502, 'The email could not be sent. Please try again.')
    case 'bulk_create':
      return addShareLinks(platform, readCampaign, readMembers(body.all.members))
    case 'copy_from_event': {
      const source = needCampaign(platform, request, body.text('sourceEventId'))
      // Only first-tier holders are copied, since a second-tier link hangs on a token of the
      // source campaign. With three first-tier and two second-tier links there, three holders are
      // tried. If one of them already has a first-tier link here, the result is two imported and
      // one error.
      const holders = links
        .list({ eventId: source.id, holderType: 'tier1', status: 'active' })
        .map(({ holderEmail, holderName }) => ({ email: holderEmail, name: holderName }))
      // A link whose mail failed counts as imported and is listed in `errors` too, so the two can
      // add up to more than the holders.
      return addShareLinks(platform, readCampaign, holders).then(({ created: imported, errors }) => ({
        imported,
        errors,
      }))
    }
    default:
      throw badRequest('There is no such action.')
  }
}

/** A campaign has one settings record: creating it again changes that one. */
function settingsRoutes(api: FastifyInstance, platform: Platform) {
  const name = 'event-attribution-settings'
  api.post(`/entities/${name}`, (request, reply) => {
    const body = bodyOf(request)
    const campaign = needCampaign(platform, request, body.text('eventId'))
    void reply.code(201)
    return storeAttributionSettings(platform, campaign, body.sent)
  })
  api.put(`/entities/${name}/:id`, (request: EntityRequest) => {
    const { record } = needEntity(platform, request, 'change', name)
    // The campaign comes from the stored record, so an `eventId` in the body doesn't choose which
    // one is checked.
    const campaign = needCampaign(platform, request, textOf(record.eventId))
    // Sent fields lie over the stored ones, so those that the request leaves out go in with their
    // stored values.
    return storeAttributionSettings(platform, campaign, { ...record, ...bodyOf(request).sent })
  })
}

/** The caller's events; a list that asks for nothing special also has the featured templates of others. */
function listEvents(platform: Platform, request: EntityRequest, reply: FastifyReply) {
  const { rule, caller, kind, ownerId } = openEntity(platform, request, 'event')
  if (!mayByRole(rule, caller, 'view')) throw forbidden()
  const { match, listing } = readListQuery(entityKind('event'), recordOf(request.query))
  // The reach is spread last: where a filter from the query names the same field, the reach wins.
  const pieces = kind.listPieces({ ...match, ...reachOf(platform, rule, caller, 'view') }, listing)
  const read = kind.getAll
  // A filter or a limit ends it here, because the templates added below are neither matched
  // against the filter nor counted towards the limit.
  if (Object.keys(match).length > 0 || listing.limit !== undefined) return sendList(reply, { pieces, read })
  const featured = eventPagesIn(platform)
    .list({ isGlobalDefault: true, isTemplate: true })
    .filter((template) => template.ownerId !== ownerId)
  const more = featured.map((template) => pickNamed(template, FEATURED_FIELDS))
  return sendList(reply, { pieces, read, more })
}

/** Campaigns: their templates, their teams' share links, and what those links brought. */
export const campaignsFamily: Family = {
  routes(api, platform) {
    api.get('/entities/event', (request: EntityRequest, reply) => listEvents(platform, request, reply))
    settingsRoutes(api, platform)
    api.post('/functions/eventShareLinkManager', upTo(MB), async (request) => ({
      success: true,
      data: await manageShareLinks(platform, request),
    }))
    const keepVisit = openKeptVisits(platform)
    api.post('/functions/event-share-link-click', OPEN_TO_VISITORS, (request) => {
      // Lets `countClick` ignore holders who try their own link while signed in. The answer is the
      // same whether or not the click counts.
      const visitorEmail = platform.callers.find(request)?.user.email
      keepVisit(request, () => countClick(platform, bodyOf(request), visitorEmail))
      return { success: true }
    })

    followConversions(platform)
    // A registration's credit has the registration's id as `subjectId`, a purchase's credit has
    // the order's. Removing a registration therefore leaves the credits for its buyer's purchases.
    platform.events.on('record.deleted', ({ data }) => {
      // The host has removed somebody as if they had never registered.
      if (data.kind === 'webinar-registration')
        creditsIn(platform).removeWhere({ subjectId: textOf(data.id) })
      if (data.kind !== 'event') return
      for (const recordsIn of [shareLinksIn, creditsIn, linkClicksIn, settingsIn])
        recordsIn(platform).removeWhere({ eventId: textOf(data.id) })
    })
  },
  seed(platform, { hostId, isForChecks }) {
    if (isForChecks) seedCampaigns(platform, hostId)
  },
}
