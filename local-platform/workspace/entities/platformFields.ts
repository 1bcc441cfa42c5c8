import type { AnyRecord } from '@protocol/fields'

/** Who owns a record and when it was made is the platform's knowledge for every kind. */
const OF_EVERY_RECORD = 'id ownerId accountId createdBy createdAt createdDate updatedAt updatedDate'

/**
 * The fields that only the platform writes, by kind of record: what it counts, decides or has seen happen, and links to
 * records of others. What only some people may write, or what depends on the rest of a record, is in `entityWrites`.
 */
const BY_KIND = {
  element: 'sharedSourceElementId stageScope',
  contract: 'signedAt',
  event: 'capacityRemaining ownSessionId recurringRuleId templateEventId userId isGlobalDefault',
  'scheduled-meeting': `status currentStatus startedAt startedInRoomId endedAt runStarts heldInRoomId earlierEndedAt earlierRuns
    earlierRoomIds earlierTitles knownPlan
    seriesStart capacityRemaining registrantCount awaitingApprovalCount registration startLink registrationLink roomKey
    calendarDelivery undeliveredTo retryCalendarInvites inviteEmailResults ownRoomId isClassic
    viewerRole viewerManagementRole callerIsOwner`,
} as const

/** The letters of a field's name. Any spelling of it counts, for pages find a field by all of them. */
export const lettersOf = (name: string): string => name.replaceAll('_', '').toLowerCase()

const readNames = (names: string): ReadonlySet<string> => new Set(names.split(/\s+/).map(lettersOf))

const EVERYWHERE = readNames(OF_EVERY_RECORD)
const NAMES = new Map(Object.entries(BY_KIND).map(([kind, names]) => [kind, readNames(names)]))

const without = (record: AnyRecord, names?: ReadonlySet<string>): AnyRecord =>
  names ? Object.fromEntries(Object.entries(record).filter(([name]) => !names.has(lettersOf(name)))) : record

/** A record with some fields under these names and no other spelling: one that stands beside the name itself goes. */
export function underOneName(names: readonly string[], record: AnyRecord): AnyRecord {
  const own = new Map(names.map((name) => [lettersOf(name), name]))
  const fields = Object.entries(record).map(
    ([key, value]) => [own.get(lettersOf(key)) ?? key, key, value] as const,
  )
  return Object.fromEntries(
    fields.filter(([name, key]) => name === key || !(name in record)).map(([name, , value]) => [name, value]),
  )
}

/** A record less what holds for every kind. */
export const withoutOwnership = (record: AnyRecord): AnyRecord => without(record, EVERYWHERE)

/** A record less what its kind alone has from the platform. */
export const withoutPlatformFields = (kind: string, record: AnyRecord): AnyRecord =>
  without(record, NAMES.get(kind))
