/*
 * Stores the room presets of a workspace and serves them under `/room-presets`. Whatever is sent
 * passes `readContent`, which builds a new object from known fields, and `showPreset` flattens a
 * stored record again for pages. The routes that change something begin with `open`, which checks
 * the permission and ties lookups to the caller's account. Rooms refer to a preset by
 * `defaultTemplateId`, so changing or deleting one also concerns the rooms that use it.
 */
import type { FastifyRequest } from 'fastify'
import { cutText, recordOf, textOf, trimmedTextOf, type AnyRecord } from '@protocol/fields'
import type { Caller } from '../../accounts/users/callers'
import { bodyOf, queryOf, type IdRequest } from '../../ground/http/fields'
import { badRequest, forbidden, notFound } from '../../ground/refusal'
import type { Stored } from '../../ground/storage/records'
import { readField } from '../../ground/storage/spellings'
import { standingIn } from '../../live/doors/identifyAsker'
import { liveOf } from '../../live/live'
import type { Family, Platform } from '../../platform'
import { DOCTORS_DECIDE } from '../rooms/doctorsDoor'
import { isKeptOutside } from '../rooms/pastMeetings'
import { needPermission } from '../rooms/roomAccess'
import { ROOMS } from '../rooms/roomRecord'
import { hasWaitingRoom, type Preset, PRESETS } from './presetRecord'

/** The tables of a preset, and the types that their values may have. */
const TABLES = {
  core_features: ['boolean'],
  commerce_features: ['boolean'],
  permissions: ['string'],
  advanced_settings: ['boolean', 'number'],
}
/**
 * Counted after unusable entries have been dropped, so these take no places.
 */
const MAX_ENTRIES = 40
/**
 * At most 40 characters, the first of them a letter. Text values must match it as well as keys.
 */
const KEY = /^[a-z][a-z\d_]{0,39}$/

/** The language model may write "Host only" for "host_only". Without the value, the preset would allow everybody. */
const toKey = (value: unknown) =>
  typeof value === 'string'
    ? value
        .trim()
        .toLowerCase()
        .replaceAll(/[\s-]+/g, '_')
    : value

/**
 * Drops what it can't use instead of refusing the request. With `['boolean']`, `{ waiting_room:
 * true, recording: 'yes', 'Q and A': true }` becomes `{ waiting_room: true }`: one value has the
 * wrong type, and the other key has capitals and spaces.
 */
function readTable(sent: unknown, types: readonly string[]): AnyRecord {
  const isUsable = ([key, value]: [string, unknown]) =>
    KEY.test(key) && types.includes(typeof value) && (typeof value !== 'string' || KEY.test(value))
  // Values are rewritten before they are filtered, because "Host only" itself wouldn't match `KEY`
  // and would be lost. Keys are left as they were sent.
  const entries = Object.entries(recordOf(sent)).map(([key, value]): [string, unknown] => [key, toKey(value)])
  return Object.fromEntries(entries.filter(isUsable).slice(0, MAX_ENTRIES))
}

/**
 * The result is complete and owes nothing to an earlier version: an update that leaves out
 * `layout` sets it back to "gallery", and one without a table empties that table.
 */
function readContent(sent: AnyRecord): AnyRecord {
  const read = (field: string, longest: number) => cutText(trimmedTextOf(readField(sent, field)), longest)
  if (!read('name', 100)) throw badRequest('Give the preset a name.')
  return {
    name: read('name', 100),
    description: read('description', 1000),
    category: read('category', 40) || 'custom',
    layout: read('layout', 60) || 'gallery',
    brand_kit_id: read('brand_kit_id', 64) || null,
    ...Object.fromEntries(
      Object.entries(TABLES).map(([table, types]) => [table, readTable(readField(sent, table), types)]),
    ),
  }
}

/**
 * The content is spread first, so that the record's own id, times and count win over fields of the
 * same name.
 */
const showPreset = ({
  id,
  content,
  isDefault = false,
  launchCount = 0,
  createdAt,
  updatedAt,
}: Stored<Preset>) => ({
  ...content,
  id,
  is_default: isDefault,
  launchCount,
  createdAt,
  updatedAt,
})

/** A room was launched with a preset, if it has one. */
export function countPresetLaunch({ records }: Platform, id = '') {
  const preset = records.of(PRESETS).get(id)
  // A preset without a count starts at 0, so the first launch of the seeded "Product demo" stores
  // 1.
  if (preset) records.of(PRESETS).update(id, { launchCount: (preset.launchCount ?? 0) + 1 })
}

/** The presets of a workspace as pages get them. */
export const listPresets = ({ records }: Platform, ownerId: string) =>
  records.of(PRESETS).list({ ownerId }).map(showPreset)

/** Co-hosts from another workspace start a room's sessions by the preset that it has there. */
function listOfRoom(platform: Platform, caller: Caller, roomName: string) {
  const live = liveOf(platform)
  const found = roomName ? live.rooms.find(roomName) : null
  // The owner's own account is left out because `listPresets` already gives it all its presets,
  // and this one would appear twice.
  if (!found || found.record.ownerId === caller.accountId || !standingIn(live, found, caller)) return []
  const { ownerId, defaultTemplateId: id = '' } = found.record
  // Asking for the owner too means that a room can't show a preset of some other account. A room
  // without a preset gives an empty list.
  return platform.records.of(PRESETS).list({ id, ownerId }).map(showPreset)
}

/**
 * Nothing is looked up before the permission is checked. `presets.update` and `presets.remove` go
 * by the id alone, so a route has to pass a received id through `need` first.
 */
function open({ callers, records }: Platform, request: FastifyRequest, permission: string) {
  const caller = callers.need(request)
  needPermission(caller, permission)
  const presets = records.of(PRESETS)
  const ownerId = caller.accountId
  function need(id: string): Stored<Preset> {
    // A preset of another account gets the same answer as one that doesn't exist.
    const preset = presets.find({ id, ownerId })
    if (!preset) throw notFound('This preset does not exist.')
    return preset
  }
  return { presets, ownerId, need }
}

/**
 * Seeds go through `readContent` like posted presets, so they get the same defaults: "Team
 * meeting" names no layout and is stored with "gallery".
 */
export const addPreset = ({ records }: Platform, ownerId: string, preset: Preset) =>
  records.of(PRESETS).create({ ...preset, content: readContent(preset.content), ownerId })

const SEEDED: readonly Preset[] = [
  {
    isDefault: true,
    launchCount: 48,
    content: {
      name: 'Team meeting',
      description: 'Everybody talks, breakouts ready.',
      category: 'meeting',
      core_features: { breakout_rooms: true },
    },
  },
  {
    launchCount: 7,
    content: {
      name: 'Customer webinar',
      description: 'Recorded, with questions and a lobby.',
      category: 'webinar',
      layout: 'focus',
      core_features: { recording: true, waiting_room: true, q_and_a: true },
      permissions: { who_can_unmute: 'host_only', who_can_share: 'host_only' },
      advanced_settings: { max_participants: 1000, mute_on_entry: true, auto_record_on_start: true },
    },
  },
  {
    content: {
      name: 'Product demo',
      description: 'Show it, then sell it.',
      category: 'sales',
      layout: 'presenter_pip',
      commerce_features: { product_showcase: true, checkout: true },
    },
  },
]

/** Refuses to let colleagues who may not see patients take the waiting room from doctors' rooms that have it by a preset. */
function needLobbies(platform: Platform, caller: Caller, before: Stored<Preset>, content: AnyRecord) {
  // Goes on only if the change takes the waiting room away. Renaming a preset, or adding a waiting
  // room to it, needs no look at the rooms.
  if (!hasWaitingRoom(before) || hasWaitingRoom({ content })) return
  const rooms = platform.records.of(ROOMS).list({ ownerId: before.ownerId, defaultTemplateId: before.id })
  // A room with a waiting room of its own keeps it whatever the preset says, so it is no reason to
  // refuse.
  if (rooms.some((room) => !room.waitingRoomEnabled && isKeptOutside(platform, caller, room)))
    throw forbidden(DOCTORS_DECIDE.unlockingByPreset)
}

/** Room presets: how a session starts. People who run a room can read them, owner and admins change them. */
export const presetsFamily: Family = {
  routes(api, platform) {
    const { callers, records, events } = platform

    api.get('/room-presets', (request) => {
      const caller = callers.need(request)
      const ofRoom = listOfRoom(platform, caller, queryOf(request).text('roomId'))
      return { success: true, data: [...listPresets(platform, caller.accountId), ...ofRoom] }
    })

    // Creates a preset, or replaces the content of an existing one if an id is sent.
    api.post('/room-presets', (request) => {
      const { presets, ownerId, need } = open(platform, request, 'templates.edit')
      const { sent } = bodyOf(request)
      const id = textOf(sent.id)
      const content = readContent(sent)
      // `need(id)` also makes sure that the preset belongs to the caller's account before the
      // update below.
      if (id) needLobbies(platform, callers.need(request), need(id), content)
      // Only the content is handed over, so an edit leaves the launch count and the default mark
      // alone.
      const saved = id ? presets.update(id, { content }) : presets.create({ ownerId, content })
      events.announce(id ? 'record.updated' : 'record.created', ownerId, { kind: PRESETS.name, id: saved.id })
      return { success: true, data: showPreset(saved) }
    })

    api.delete('/room-presets/:id', (request: IdRequest) => {
      const { presets, ownerId, need } = open(platform, request, 'templates.delete')
      const { id } = need(request.params.id)
      const rooms = records.of(ROOMS)
      // Both steps succeed or fail together. Otherwise a failure halfway could leave rooms that
      // have lost a preset which still exists.
      records.transaction(() => {
        for (const room of rooms.list({ ownerId, defaultTemplateId: id }))
          rooms.update(room.id, { defaultTemplateId: '' })
        presets.remove(id)
      })
      events.announce('record.deleted', ownerId, { kind: PRESETS.name, id })
      return { success: true }
    })

    api.post('/room-presets/:id/default', (request: IdRequest) => {
      const { presets, ownerId, need } = open(platform, request, 'templates.edit')
      const { id } = need(request.params.id)
      // The former default is cleared before the new one is set. In the other order, the loop
      // would find the new one too and clear it again.
      const saved = records.transaction(() => {
        for (const former of presets.list({ ownerId, isDefault: true }))
          presets.update(former.id, { isDefault: false })
        return presets.update(id, { isDefault: true })
      })
      return { success: true, data: showPreset(saved) }
    })

    api.post('/room-presets/:id/launch', (request: IdRequest) => {
      const { need } = open(platform, request, 'studio.manageSession')
      countPresetLaunch(platform, need(request.params.id).id)
      // Read again after counting, so that the answer has the new count.
      return { success: true, data: showPreset(need(request.params.id)) }
    })
  },

  seed(platform, { hostId, isForChecks }) {
    for (const preset of isForChecks ? SEEDED : []) addPreset(platform, hostId, preset)
  },
}
