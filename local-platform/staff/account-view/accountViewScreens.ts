import { publicFields } from '@protocol/elementViews'
import { type AnyRecord, isRecord, recordOf, textOf } from '@protocol/fields'
import { toSnakeCase } from '@protocol/recordKeys'
import type { StageElement } from '@protocol/room/records'
import type { AccountViewScreenId } from '@protocol/staff'
import type { Caller } from '../../accounts/users/callers'
import type { EventRecord } from '../../events/eventRecords'
import { showSession } from '../../events/schedule/showSession'
import { isAudienceSession, VISIT_ROOM_NAME } from '../../events/schedule/storeSession'
import { Fields } from '../../ground/http/fields'
import { inPieces, listInPieces } from '../../ground/inPieces'
import { readField } from '../../ground/storage/spellings'
import type { Platform } from '../../platform'
import { withoutPatients } from '../../workspace/elements/withoutPatients'
import { mayByRole, reachOf } from '../../workspace/entities/entityReach'
import { ENTITY_RULES, entityKind } from '../../workspace/entities/entityRules'
import { pageOfRecordings } from '../../workspace/recordings/libraryRoutes'
import { RECORDING_FOLDERS } from '../../workspace/recordings/recordingRecords'
import { anyColleagueOf, isKeptFromVisits } from '../../workspace/rooms/pastMeetings'
import { roomsInReach } from '../../workspace/rooms/roomAccess'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { roomViewFor } from '../../workspace/rooms/showRooms'
import { showVisitedRecording } from './accountViewRecordings'

const SHOWN_AT_ONCE = 5

const DOOR_FIELD =
  /(^|_)((password|passcode|pin|secret|token|credential|digest|hash|stream_key|api_key|link|url|src)s?(_|$)|(key|code)s?$)/
const ADDRESS = /^(https?|rtmps?|blob|data):|^\/api\//i
/**
 * Also finds addresses without "https://": "meet.example.com/j/123?pwd=…". They can only begin at
 * the start of a word. Otherwise each character of a long text would start a new search.
 */
const ADDRESS_IN_TEXT = /(?<![\w.-])[\w.-]*(?:\.[a-z]{2,20}(?::\d+)?[/?]|[a-z]:\/\/)\S*/gi

/**
 * Removes secrets and addresses at any depth. Sessions and elements have fields with any name, so
 * there can't be a list of harmless ones.
 */
function withoutDoors(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withoutDoors)
  if (typeof value === 'string') return ADDRESS.test(value) ? '' : value.replace(ADDRESS_IN_TEXT, '…')
  if (!isRecord(value)) return value
  const kept = Object.entries(value).filter(
    ([field, inner]) => typeof inner === 'boolean' || !DOOR_FIELD.test(toSnakeCase(field)),
  )
  return Object.fromEntries(kept.map(([field, inner]) => [field, withoutDoors(inner)]))
}

/** The records of an entity that the customer's own pages would get. */
async function listOwn<T extends AnyRecord = AnyRecord>(platform: Platform, customer: Caller, name: string) {
  const rule = ENTITY_RULES.get(name)
  if (!rule || !mayByRole(rule, customer, 'view')) return []
  const own = reachOf(platform, rule, customer, 'view')
  const listed = await listInPieces(platform.records.of(entityKind(name)), own, { descending: true })
  return listed as unknown as T[]
}

/**
 * Handles many records in pieces, so that other requests aren't delayed while staff look at an
 * account.
 */
const showEach = <Item, Shown>(items: readonly Item[], show: (item: Item) => Shown) =>
  inPieces(items, SHOWN_AT_ONCE, (some) => some.map(show))

const SHOWN_OF_APPOINTMENTS =
  'id sessionType status currentStatus startedAt endedAt roomId scheduledStart scheduledEnd durationMinutes timezone recurringEvent frequency recurrenceEndDate excludedDates createdAt updatedAt'.split(
    ' ',
  )

/**
 * A customer's session. In a clinic, every text of a session without an audience may say who is a
 * patient, and why.
 */
function showVisitedSession(platform: Platform, session: EventRecord): unknown {
  const hasPatients = isKeptFromVisits(platform, anyColleagueOf(session.ownerId))
  if (!hasPatients || isAudienceSession(platform, session))
    return withoutDoors(showSession(platform, session))
  const shown = SHOWN_OF_APPOINTMENTS.map((name) => [name, readField(session, name)])
  return { ...Object.fromEntries(shown), title: VISIT_ROOM_NAME }
}

const listSessions = async (platform: Platform, customer: Caller) =>
  showEach(await listOwn<EventRecord>(platform, customer, 'scheduled-meeting'), (session) =>
    showVisitedSession(platform, session),
  )

async function readRooms(platform: Platform, customer: Caller) {
  const all = await listInPieces(platform.records.of(ROOMS), roomsInReach(customer))
  const show = roomViewFor(platform, customer)
  return {
    rooms: await showEach(
      all.filter(({ isStudioRoom }) => !isStudioRoom),
      show,
    ),
    studioRooms: await showEach(
      all.filter(({ isStudioRoom }) => isStudioRoom),
      show,
    ),
  }
}

async function readRecordings(platform: Platform, customer: Caller, query: Fields) {
  const { recordings, ...page } = await pageOfRecordings(platform, customer, query)
  const folders = platform.records
    .of(RECORDING_FOLDERS)
    .list({ ownerId: customer.user.id }, { orderBy: 'name' })
  return {
    ...page,
    recordings: await showEach(recordings, (recording) =>
      showVisitedRecording(platform, customer, recording),
    ),
    folders: folders.map(({ id, name, color }) => ({ id, name, color })),
  }
}

async function readElements(platform: Platform, customer: Caller) {
  const show = ({ id, type, name, folderId, isFavorite, updatedAt, data }: AnyRecord) => {
    const element = {
      id: textOf(id),
      type: textOf(type),
      name,
      folderId,
      isFavorite,
      updatedAt,
      data: recordOf(data),
    }
    return withoutDoors(publicFields(element as StageElement, element))
  }
  return {
    elements: await showEach(await listOwn(platform, customer, 'element'), (element) =>
      show(withoutPatients(platform, anyColleagueOf(customer.accountId), element)),
    ),
    folders: (await listOwn(platform, customer, 'element-folder')).map(({ id, name }) => ({ id, name })),
  }
}

type ReadScreen = (platform: Platform, customer: Caller, query: Fields) => object | Promise<object>

/**
 * The data of each screen: the customer's records, without anything that gives access to something.
 */
export const VISIT_SCREENS: Record<AccountViewScreenId, ReadScreen> = {
  dashboard: async (platform, customer) => ({
    ...(await readRooms(platform, customer)),
    sessions: await listSessions(platform, customer),
    recordings: (await pageOfRecordings(platform, customer, new Fields({}))).recordings
      .filter(({ recordingType }) => recordingType !== 'transcript_only')
      .map(({ id, startedAt }) => ({ id, createdAt: startedAt })),
  }),
  rooms: readRooms,
  recordings: readRecordings,
  events: async (platform, customer) => ({
    sessions: await listSessions(platform, customer),
    // A landing page that belongs to a session would show that session twice.
    events: await showEach(
      (await listOwn(platform, customer, 'event')).filter(
        (event) => !event.linkedMeetingId && !event.isGlobalDefault,
      ),
      withoutDoors,
    ),
  }),
  elements: readElements,
  settings: () => ({}),
}
