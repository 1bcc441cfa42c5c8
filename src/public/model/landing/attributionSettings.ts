import { type AnyRecord, choiceOf, firstField, numberOf, recordOf } from '@protocol/fields'

/** How long a visitor's referral is kept, for each window that a host can choose. */
export const ATTRIBUTION_WINDOW_HOURS = { live_only: 8, '24h': 24, '48h': 48, '7d': 168 } as const

type AttributionWindow = keyof typeof ATTRIBUTION_WINDOW_HOURS
type AttributionModel = 'first_touch' | 'last_touch' | 'direct_only'

/** Whether a campaign has team share links, and who is credited for what comes by them. */
export interface AttributionSettings {
  enabled: boolean
  attribution_model: AttributionModel
  attribution_window: AttributionWindow
  tier_structure: 'single' | 'two_tier'
  show_commissions: boolean
  /** The most second-tier links under one link; null for no limit. */
  tier2_cap: number | null
}

function readWindow(stored: AnyRecord): AttributionWindow {
  const named = firstField(stored, 'attribution_window', 'attributionWindowKey')
  const key = choiceOf(named, ['live_only', '24h', '48h', '7d'], null)
  const hours = numberOf(firstField(stored, 'attributionWindow', 'attribution_window_hours'))
  if (key || hours <= 0 || hours > 48) return key ?? '7d'
  return hours > 24 ? '48h' : '24h'
}

/** The settings of a stored record in any of its spellings; the defaults for none. */
export function normalizeAttributionSettings(record: unknown): AttributionSettings {
  const stored = recordOf(record)
  const read = (...names: string[]) => firstField(stored, ...names)
  const tiers = read('tier_structure', 'tierStructure')
  const hasTwoTiers = tiers ? tiers === 'two_tier' : read('tier2Enabled', 'tier2_enabled') === true
  const cap = Math.floor(numberOf(read('tier2_cap', 'tier2Cap')))
  const model = read('attribution_model', 'attributionModel')
  return {
    enabled: read('enabled', 'tier1Enabled', 'tier1_enabled') === true,
    attribution_model: choiceOf(model, ['last_touch', 'direct_only'], 'first_touch'),
    attribution_window: readWindow(stored),
    tier_structure: hasTwoTiers ? 'two_tier' : 'single',
    show_commissions: read('show_commissions', 'showCommissions') === true,
    tier2_cap: cap >= 1 ? cap : null,
  }
}

/** The record to save, with every name under which the API reads a setting. */
export function buildAttributionSettingsPayload(record: unknown, eventId: string) {
  const settings = normalizeAttributionSettings(record)
  return {
    ...settings,
    event_id: eventId,
    eventId,
    tier1Enabled: settings.enabled,
    tier2Enabled: settings.tier_structure === 'two_tier',
    attributionModel: settings.attribution_model,
    attributionWindow: ATTRIBUTION_WINDOW_HOURS[settings.attribution_window],
    showCommissions: settings.show_commissions,
    tier2Cap: settings.tier2_cap,
    updated_at: new Date().toISOString(),
  }
}

/** The path of a campaign's page; with a share link, the path that credits its holder. */
export function campaignPath(eventId: string, link?: { token: string; parentToken?: string }): string {
  const query = new URLSearchParams({ id: eventId })
  if (link) query.set('ref', link.token)
  if (link?.parentToken) query.set('src', link.parentToken)
  return `/EventLanding?${query.toString()}`
}
