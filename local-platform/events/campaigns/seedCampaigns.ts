/*
 * Fills the store with sample campaigns: a team with links, clicks and credits for an event that
 * the host already has, and three further events. Links and settings go through the same functions
 * as real requests, so their rules apply here too. Clicks and credits are written straight to
 * their stores, without visits, registrations or orders behind them.
 */
import { USERS } from '../../accounts/users/users'
import type { Platform } from '../../platform'
import { eventPagesIn, type EventRecord } from '../eventRecords'
import { creditsIn, linkClicksIn, shareLinksIn, storeAttributionSettings } from './campaignRecords'
import { addShareLink } from './shareLinks'

/**
 * Whoever is named in `under` must come earlier in the list, because their token is looked up
 * while the links are made. Otherwise the member would get a first-tier link.
 */
const TEAM = [
  { name: 'Priya Nair', track: 'orvane', clicks: 42, registrations: 11, sales: [149, 149, 49.5] },
  { name: 'Tom Weber', track: 'independent', clicks: 57, registrations: 8, sales: [149] },
  { name: 'Amara Okafor', clicks: 12, registrations: 3, sales: [] },
  {
    name: 'Leo Marchetti',
    under: 'Priya Nair',
    track: 'orvane',
    clicks: 19,
    registrations: 6,
    sales: [49.5],
  },
  { name: 'Sofia Brandt', under: 'Priya Nair', clicks: 5, registrations: 1, sales: [] },
] as const

/**
 * Credited to no link. With the team's 11 + 8 + 3 + 6 + 1 = 29 this makes 36 registrations.
 */
const ORGANIC_REGISTRATIONS = 7

function seedTeam(platform: Platform, campaign: EventRecord) {
  const of = { eventId: campaign.id, ownerId: campaign.ownerId }
  const [credits, tokens] = [creditsIn(platform), new Map<string, string>()]
  const registration = { ...of, subjectId: '', conversionType: 'registration' } as const
  // Must come before the links: `addShareLink` refuses a second-tier link unless the campaign is
  // `two_tier`. The cap of 5 leaves room for the two members under the first one.
  storeAttributionSettings(platform, campaign, { enabled: true, tier_structure: 'two_tier', tier2_cap: 5 })
  for (const member of TEAM) {
    // The address is made from the first name alone, so first names must differ. A repeated one
    // would be refused with a 409.
    const { id, token, linkId } = addShareLink(platform, campaign, {
      name: member.name,
      email: `${member.name.split(' ')[0]}@lumen.example`,
      parentToken: 'under' in member ? tokens.get(member.under) : undefined,
    })
    tokens.set(member.name, token)
    // Without a track the credits below get `unchecked`, the same as `creditRegistration` gives
    // for such a link.
    const { track = 'unchecked' } = shareLinksIn(platform).update(id, {
      track: 'track' in member ? member.track : undefined,
    })
    for (let left = member.clicks; left > 0; left--) linkClicksIn(platform).create({ ...of, linkId })
    for (let left = member.registrations; left > 0; left--) credits.create({ ...registration, linkId, track })
    // Amounts are in major units, as `saleOf` stores them.
    for (const saleAmount of member.sales)
      credits.create({ ...registration, conversionType: 'purchase', linkId, track, saleAmount })
  }
  for (let left = ORGANIC_REGISTRATIONS; left > 0; left--)
    credits.create({ ...registration, track: 'organic' })
}

/** A team behind one campaign, a cancelled and an unconnected campaign, and somebody else's featured template. */
export function seedCampaigns(platform: Platform, hostId: string) {
  const pages = eventPagesIn(platform)
  // Without this event the team is skipped, but the events below are still added.
  const shared = pages.find({ ownerId: hostId, title: 'Onboarding that pays for itself' })
  if (shared) platform.records.transaction(() => seedTeam(platform, shared))

  // `more` is spread last, so its `ownerId` can replace the host's, as it does for the template.
  const add = (title: string, description: string, more: object) =>
    pages.create({ ownerId: hostId, name: title, title, description, ...more })
  add('Winter product tour', 'Three cities, one evening each.', {
    status: 'cancelled',
    layoutType: 'agenda_first',
  })
  add('Partner summit', 'A day for those who build on our product.', {
    status: 'scheduled',
    layoutType: 'background_card',
  })
  const other = platform.records.of(USERS).find({ email: 'other@example.com' })
  if (!other) return
  // `listEvents` shows it to the host as a featured template because both flags are set and
  // somebody else owns it.
  add('Product launch', 'Show what is new, answer questions, and end with an offer.', {
    ownerId: other.id,
    status: 'draft',
    isTemplate: true,
    isGlobalDefault: true,
    layoutType: 'centered_big_promise',
    ctaText: 'Save my seat',
    agendaItems: ['What we built, and why', 'A live walk through it', 'Your questions'],
  })
}
