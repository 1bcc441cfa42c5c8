import { getUserId, type User } from '@/lib/session/user'
import { readAccountDevices } from '@/realtime/local-media/devices/memory/accountDevices'

/**
 * The room that is chosen before the user chooses: their default room, else the first that they
 * made, else the first of all. In a colleague's room, the guests of both could meet.
 */
export function firstRoomFor<Item extends { readonly [field: string]: unknown }>(
  user: User | null | undefined,
  rooms: readonly Item[],
): Item | undefined {
  const { defaultRoomId } = readAccountDevices(user)
  return (
    rooms.find(({ id, _id, roomId }) => defaultRoomId && [id, _id, roomId].includes(defaultRoomId)) ??
    rooms.find(({ createdBy }) => createdBy === getUserId(user)) ??
    rooms[0]
  )
}
