/*
 * Gathers the API modules in one object and hands out entity clients by name. Reading a property
 * of `entities` goes through a proxy to a map of clients, which starts with the special ones and
 * gains a general `EntityClient` when a new name is first read. The service role shares that proxy
 * and so the same clients.
 */
import { appLogsApi } from '@/lib/api/appLogsApi'
import { authApi } from '@/lib/api/authApi'
import { assetLibraryClient } from '@/lib/api/entities/assetLibraryClient'
import { auditLogClient } from '@/lib/api/entities/auditLogClient'
import { leadsClient } from '@/lib/api/entities/leadsClient'
import { usersClient } from '@/lib/api/entities/usersClient'
import { EntityClient, type EntityOperations } from '@/lib/api/entityClient'
import { functionsApi } from '@/lib/api/functionsApi'
import { integrationsApi } from '@/lib/api/resources/integrationsApi'
import { sceneOverlayBindingsApi } from '@/lib/api/resources/sceneOverlayBindingsApi'
import { webinarsApi } from '@/lib/api/resources/webinarsApi'

/** Entities with endpoints of their own. */
const SPECIAL_CLIENTS = {
  User: usersClient,
  LeadSubmission: leadsClient,
  AuditLog: auditLogClient,
  AssetLibrary: assetLibraryClient,
} as const

/**
 * These names get the general client. The list exists for the compiler alone: at run time an
 * unlisted name gets a client too, so a misspelling shows up as a type error or not at all.
 */
type EntityName =
  | 'Attribution'
  | 'AttributionLink'
  | 'AuctionBid'
  | 'AuctionParticipant'
  | 'AuctionPayment'
  | 'AuctionSession'
  | 'BrandKit'
  | 'CoHost'
  | 'Contract'
  | 'Element'
  | 'ElementFolder'
  | 'Event'
  | 'EventAttribution'
  | 'EventAttributionSettings'
  | 'EventFolder'
  | 'EventLinkClick'
  | 'EventShareLink'
  | 'FollowUpCampaign'
  | 'LeadCapture'
  | 'LinkClick'
  | 'Notification'
  | 'OverlayPack'
  | 'OverlayTemplate'
  | 'RecurringEventRule'
  | 'RepurposedClip'
  | 'RewardsConfig'
  | 'ScheduledMeeting'
  | 'SceneTemplate'
  | 'Settings'
  | 'SharedClip'
  | 'SharedPresentation'
  | 'TokenTransaction'
  | 'UserOverlay'
  | 'UserTokenBalance'
  | 'WebinarQuestion'
  | 'WebinarRegistration'
  | 'WebinarScene'

/**
 * Special clients promise just the common operations, the others the full `EntityClient`.
 */
type EntityClients = Readonly<Record<EntityName, EntityClient>> &
  Readonly<Record<keyof typeof SPECIAL_CLIENTS, EntityOperations>>

/**
 * Filled with the special clients beforehand, so that `clientOf` finds `User` here and never
 * builds a general client for it.
 */
const clients = new Map<string, EntityOperations>(Object.entries(SPECIAL_CLIENTS))

function clientOf(entityName: string): EntityOperations {
  const known = clients.get(entityName)
  if (known) return known
  const client = new EntityClient(entityName)
  // Stored before it is returned: the second read of `BrandKit` then gives the same object.
  clients.set(entityName, client)
  return client
}

/** One client for each entity, made at its first use and the same ever after. */
const entities = new Proxy({} as EntityClients, {
  // Symbols, which the runtime or a debugger may ask for, are no entity names and must not create
  // clients.
  get: (_target, entityName) => (typeof entityName === 'string' ? clientOf(entityName) : undefined),
})

/** The one object through which the application reads and stores what lies behind the API. */
export const apiClient = {
  auth: authApi,
  functions: functionsApi,
  webinars: webinarsApi,
  integrations: integrationsApi,
  sceneOverlayBindings: sceneOverlayBindingsApi,
  appLogs: appLogsApi,
  entities,
  asServiceRole: { entities },
} as const
