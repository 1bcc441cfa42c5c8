import type { FastifyRequest } from 'fastify'
import type { AnyRecord } from '@protocol/fields'
import {
  type AttributionSettings,
  normalizeAttributionSettings,
} from '@/public/model/landing/attributionSettings'
import { forbidden, notFound } from '../../ground/refusal'
import type { Platform } from '../../platform'
import { type EntityRequest, openEntity } from '../../workspace/entities/entitiesFamily'
import { mayByRole, reachOf } from '../../workspace/entities/entityReach'
import { entityKind } from '../../workspace/entities/entityRules'
import type { EventRecord } from '../eventRecords'

/** One team member's own address of a campaign's page. */
export interface ShareLink {
  eventId: string
  token: string
  linkId: string
  holderName: string
  holderEmail: string
  holderType: 'tier1' | 'tier2'
  parentToken?: string
  /** Whether the holder belongs to the partner network. Missing until this was checked. */
  track?: 'orvane' | 'independent'
  status: 'active' | 'removed'
}

/** One registration or purchase, and the link that brought it. */
export interface Credit {
  eventId: string
  linkId?: string
  conversionType: 'registration' | 'purchase'
  /** The track of the link's holder. Without a link it is "cohost", "affiliate" or "organic". */
  track: string
  /** The registration or the order. */
  subjectId: string
  /** In major units, less what was refunded. */
  saleAmount?: number
  saleCurrency?: string
  /** PayPal was refunded in part, and doesn't say how much. */
  isUpperBound?: boolean
}

type Ground = Pick<Platform, 'records'>

export const shareLinksIn = ({ records }: Ground) => records.of(entityKind<ShareLink>('event-share-link'))
export const creditsIn = ({ records }: Ground) => records.of(entityKind<Credit>('event-attribution'))
export const linkClicksIn = ({ records }: Ground) => records.of(entityKind('event-link-click'))
export const settingsIn = ({ records }: Ground) => records.of(entityKind('event-attribution-settings'))

/** A campaign's attribution settings; the defaults while it has none. */
export const attributionSettingsOf = (ground: Ground, eventId: string): AttributionSettings =>
  normalizeAttributionSettings(settingsIn(ground).find({ eventId }))

/**
 * Stores the settings record of a campaign. The key `attributionWindow` isn't used, because pages
 * read it as another spelling.
 */
export function storeAttributionSettings(ground: Ground, campaign: EventRecord, sent: AnyRecord) {
  const settings = normalizeAttributionSettings(sent)
  const fields = {
    enabled: settings.enabled,
    attributionModel: settings.attribution_model,
    attributionWindowKey: settings.attribution_window,
    tierStructure: settings.tier_structure,
    showCommissions: settings.show_commissions,
    tier2Cap: settings.tier2_cap,
  }
  const all = settingsIn(ground)
  const known = all.find({ eventId: campaign.id })
  return known
    ? all.update(known.id, fields)
    : all.create({ ...fields, eventId: campaign.id, ownerId: campaign.ownerId })
}

/** A campaign that the caller may change. */
export function needCampaign(platform: Platform, request: FastifyRequest, id: string): EventRecord {
  const { rule, caller, kind } = openEntity(platform, request as EntityRequest, 'event')
  if (!mayByRole(rule, caller, 'change')) throw forbidden()
  const campaign = kind.find({ id, ...reachOf(platform, rule, caller, 'change') })
  if (!campaign) throw notFound('This event does not exist.')
  return campaign
}
