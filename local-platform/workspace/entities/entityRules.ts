import type { AnyRecord } from '@protocol/fields'
import type { Caller } from '../../accounts/users/callers'
import { managesContracts } from '../../contracts/requests'
import { recordKind, type RecordKind } from '../../ground/storage/records'

export type EntityAction = 'view' | 'change' | 'remove'

/** Who sees the records of a kind, and who changes them. */
export interface EntityRule {
  /** "account": the workspace they belong to; "person": one user alone; "everybody": all who are signed in. */
  seenBy: 'account' | 'person' | 'everybody'
  /** "platform": requests can't change these records. */
  changedBy: 'owner' | 'platform'
  /** The team permission that a colleague needs for each action; absent for records of one person. */
  needs?: Readonly<Record<EntityAction, string>>
  /**
   * An additional condition for people whom the permissions can't describe. Others can't use these
   * records at all.
   */
  isFor?: (caller: Caller) => boolean
  /** Records that belong to no room are the whole team's to look at. */
  isLibrary?: true
  /**
   * The records contain what people said in meetings. So people who may not look into a patient's
   * visit don't get them.
   */
  isSaidInMeetings?: true
  /**
   * The records belong to an event's page and its guests. A co-host of the team runs the rooms of others
   * while they are live, and manages only what they have planned themselves.
   */
  isForManagers?: true
  /** The whole team also sees the records without an owner, which come with the platform. */
  hasCatalog?: true
}

const ofAccount = (view: string, change = view, remove = change): EntityRule => ({
  seenBy: 'account',
  changedBy: 'owner',
  needs: { view, change, remove },
})

const RUNS_ROOMS = 'studio.manageSession'
export const OF_SESSIONS = ofAccount(RUNS_ROOMS)
const OF_EVENTS: EntityRule = { ...OF_SESSIONS, isForManagers: true }
/** Elements, their folders and what else a team puts on stage. */
export const LIBRARY: EntityRule = { ...ofAccount('studio.manageElements'), isLibrary: true }
const OF_PERSON: EntityRule = { seenBy: 'person', changedBy: 'owner' }
const CATALOG: EntityRule = { seenBy: 'everybody', changedBy: 'platform' }
const LEDGER: EntityRule = { seenBy: 'person', changedBy: 'platform' }

/**
 * The rules for records that only have to be stored, by the name in their address. If one needs
 * more, its family adds its own routes, which come first.
 */
export const ENTITY_RULES: ReadonlyMap<string, EntityRule> = new Map([
  ...rows(LIBRARY, 'element element-folder webinar-scene'),
  ...rows({ ...ofAccount(RUNS_ROOMS, 'brand_kits.edit', 'brand_kits.delete'), isLibrary: true }, 'brand-kit'),
  ...rows({ ...ofAccount(RUNS_ROOMS, 'settings.edit'), isLibrary: true }, 'settings'),
  ...rows(OF_SESSIONS, 'scheduled-meeting recurring-event-rule'),
  ...rows(OF_EVENTS, 'webinar-registration follow-up-campaign event event-attribution-settings'),
  ...rows({ ...OF_EVENTS, changedBy: 'platform' }, 'event-share-link event-attribution event-link-click'),
  ...rows(OF_SESSIONS, 'lead-capture'),
  ...rows({ ...OF_SESSIONS, isFor: managesContracts }, 'contract'),
  ...rows({ ...OF_SESSIONS, changedBy: 'platform' }, 'auction-bid auction-participant auction-session'),
  ...rows({ ...OF_SESSIONS, isSaidInMeetings: true }, 'webinar-question'),
  ...rows({ ...OF_SESSIONS, changedBy: 'platform' }, 'co-host attribution-link'),
  ...rows({ ...ofAccount('billing.view'), changedBy: 'platform' }, 'auction-payment'),
  ...rows({ ...ofAccount('analytics.view'), changedBy: 'platform' }, 'attribution link-click'),
  ...rows(
    { ...ofAccount(RUNS_ROOMS, 'templates.edit', 'templates.delete'), hasCatalog: true },
    'scene-template',
  ),
  ...rows(OF_PERSON, 'notification user-overlay'),
  ...rows(CATALOG, 'overlay-pack overlay-template rewards-config'),
  ...rows(LEDGER, 'token-transaction user-token-balance'),
])

function rows(rule: EntityRule, names: string): [string, EntityRule][] {
  return names.split(' ').map((name) => [name, rule])
}

type Searches = readonly (string | readonly string[])[]

const OF_EVERY_ENTITY: Searches = ['roomId', ['ownerId', 'updatedAt']]

/**
 * The fields by which an entity's lists are filtered or sorted, besides room, owner, creation and
 * change.
 */
const SEARCHES: Readonly<Record<string, Searches>> = {
  'scheduled-meeting': [
    'scheduledStart',
    'endedAt',
    ['recurringEvent', 'ownerId'],
    'ownRoomId',
    ['ownerId', 'scheduledStart'],
    ['roomId', 'scheduledStart'],
    ['ownerId', 'title', 'scheduledStart'],
    ['ownerId', 'earlierTitles', 'scheduledStart'],
  ],
  'webinar-question': [['roomId', 'sessionStartedAt'], 'folderId'],
  'webinar-registration': [
    'webinarId',
    ['webinarId', 'email'],
    ['webinarId', 'device'],
    ['webinarId', 'status'],
    ['webinarId', 'type'],
    ['ownerId', 'registeredAt'],
    'email',
  ],
  event: ['linkedMeetingId', 'isGlobalDefault'],
  'event-attribution': [['eventId', 'linkId'], 'subjectId'],
  'event-attribution-settings': ['eventId'],
  'event-link-click': [
    ['eventId', 'linkId'],
    ['linkId', 'analyticsSessionId'],
  ],
  'event-share-link': ['eventId', 'holderEmail', ['eventId', 'token'], ['eventId', 'holderEmail']],
  'attribution-link': ['shortCode', 'meetingId'],
  'auction-session': [['roomId', 'elementId'], 'status'],
  'auction-bid': ['sessionId', ['sessionId', 'status']],
  'auction-participant': ['sessionId', ['sessionId', 'userId']],
  'auction-payment': ['sessionId', 'orderId'],
  'link-click': [
    ['linkId', 'converted'],
    ['device', 'clickedAt'],
  ],
  contract: [['ownerId', 'signedAt']],
  element: ['sharedSourceElementId', ['ownerId', 'type']],
}

const kinds = new Map<string, RecordKind<AnyRecord>>()

/** The records of an entity, also for families with routes of their own. */
export function entityKind<T extends object = AnyRecord>(name: string): RecordKind<T> {
  const kind =
    kinds.get(name) ?? recordKind(`entity:${name}`, [...OF_EVERY_ENTITY, ...(SEARCHES[name] ?? [])])
  kinds.set(name, kind)
  return kind as RecordKind<T>
}

for (const name of ENTITY_RULES.keys()) entityKind(name)
