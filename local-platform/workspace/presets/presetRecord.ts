import { type AnyRecord, recordOf } from '@protocol/fields'
import type { HostControls } from '@protocol/room/records'
import { MADE_BY_HAND, recordKind, type Records, type Stored } from '../../ground/storage/records'
import type { Room } from '../rooms/roomRecord'

export interface Preset {
  /** As pages and preset files spell it. */
  content: AnyRecord
  isDefault?: boolean
  launchCount?: number
}

export const PRESETS = recordKind<Preset>('room-preset', [], MADE_BY_HAND)

export const hasWaitingRoom = ({ content }: Preset): boolean =>
  recordOf(content.core_features).waiting_room === true

type RoomWithPreset = Pick<Stored<Room>, 'ownerId' | 'defaultTemplateId'>

function presetOf(records: Pick<Records, 'of'>, { ownerId, defaultTemplateId = '' }: RoomWithPreset) {
  const preset = records.of(PRESETS).get(defaultTemplateId)
  return preset?.ownerId === ownerId ? preset : null
}

/** Whether a room's preset has people wait until a host lets them in. */
export function hasLobbyByPreset(records: Pick<Records, 'of'>, room: RoomWithPreset): boolean {
  const preset = presetOf(records, room)
  return preset !== null && hasWaitingRoom(preset)
}

/** Whether a room's preset has its sessions recorded automatically. */
const recordsByPreset = (records: Pick<Records, 'of'>, room: RoomWithPreset): boolean =>
  recordOf(presetOf(records, room)?.content.advanced_settings).auto_record_on_start === true

/** Whether a running session is recorded automatically: by its event, its room or the room's preset. */
export const recordsByItself = (
  records: Pick<Records, 'of'>,
  room: RoomWithPreset & Pick<Room, 'autoRecordWebinar'>,
  ofSession: Pick<HostControls, 'recordsByItself'>,
): boolean => (ofSession.recordsByItself ?? room.autoRecordWebinar === true) || recordsByPreset(records, room)

/** Whether people wait in a room until a host lets them in, by its own setting or by its preset. */
export const hasLobby = ({ records }: { records: Pick<Records, 'of'> }, room: Stored<Room>): boolean =>
  room.waitingRoomEnabled === true || hasLobbyByPreset(records, room)
