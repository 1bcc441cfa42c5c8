import type { AnyRecord } from '@protocol/fields'

/** Who owns a record and when it was made is the platform's knowledge for every kind. */
const OF_EVERY_RECORD = 'id ownerId accountId createdBy createdAt createdDate updatedAt updatedDate'

/**
 * Fields that only the platform writes, by kind of record: its counts, decisions and observations,
 * and links to other people's records. Rules that depend on the person or on the rest of the record
 * are in `entityWrites`.
 */
const BY_KIND = {
  element: 'sharedSourceElementId stageScope',
  contract: 'signedAt',
  event: 'capacityRemaining ownSessionId recurringRuleId templateEventId userId isGlobalDefault',
  'scheduled-meeting': `status currentStatus startedAt startedInRoomId startedFor endedAt runStarts heldInRoomId earlierEndedAt earlierRuns
    beforeStart replayKeptSince earlierRoomIds movedAt earlierTitles linkVersion givenAt knownPlan recurringRuleId
    seriesStart capacityRemaining registrantCount awaitingApprovalCount registration startLink registrationLink roomKey
    calendarDelivery undeliveredTo retryCalendarInvites inviteEmailResults ownRoomId isClassic
    viewerRole viewerManagementRole callerIsOwner`,
} as const

/**
 * The letters of a field's name. Other spellings have the same letters, and pages would find the
 * field by any of them.
 */
export const lettersOf = (name: string): string => name.replaceAll('_', '').toLowerCase()

const readNames = (names: string): ReadonlySet<string> => new Set(names.split(/\s+/).map(lettersOf))

const EVERYWHERE = readNames(OF_EVERY_RECORD)
const NAMES = new Map(Object.entries(BY_KIND).map(([kind, names]) => [kind, readNames(names)]))

const without = (record: AnyRecord, names?: ReadonlySet<string>): AnyRecord =>
  names ? Object.fromEntries(Object.entries(record).filter(([name]) => !names.has(lettersOf(name)))) : record

/**
 * A record in which these fields have exactly these names. Another spelling is renamed, or removed
 * if the right name exists, too.
 */
export function underOneName(names: readonly string[], record: AnyRecord): AnyRecord {
  const own = new Map(names.map((name) => [lettersOf(name), name]))
  const fields = Object.entries(record).map(
    ([key, value]) => [own.get(lettersOf(key)) ?? key, key, value] as const,
  )
  return Object.fromEntries(
    fields.filter(([name, key]) => name === key || !(name in record)).map(([name, , value]) => [name, value]),
  )
}

/** A record without the fields that the platform sets for every kind. */
export const withoutOwnership = (record: AnyRecord): AnyRecord => without(record, EVERYWHERE)

/** A record without the fields that the platform sets for this kind. */
export const withoutPlatformFields = (kind: string, record: AnyRecord): AnyRecord =>
  without(record, NAMES.get(kind))
