import type { HostControls } from '@protocol/room/records'
import type { Room } from '../../workspace/rooms/roomRecord'

/** What the settings of a room say of the sessions in it. */
export const controlsOfRoom = (record: Room): Partial<HostControls> => ({
  waitingRoomEnabled: Boolean(record.waitingRoomEnabled) || record.kind === 'visit',
  autoAdmitRegistered: Boolean(record.autoAdmitRegistered),
  chatDisabledForAll: record.allowChat === false,
  allowGuestReactions: record.allowReactions !== false,
  allowGuestScreenShare: record.allowScreenSharing !== false,
  allowGuestRaiseHand: record.allowRaiseHand !== false,
})
