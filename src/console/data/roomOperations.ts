import { isRecord, type AnyRecord } from '@protocol/fields'
import { apiClient } from '@/lib/api/apiClient'
import { text } from '@/lib/language/translate'
import { getUserId } from '@/lib/session/user'
import { ensureConsoleSessionToken } from '../access/sessionGuard'
import type { Workspace } from '../access/WorkspaceProvider'
import { toConsoleRooms } from './consoleRoom'
import { ROOMS_KEY, STUDIO_ROOMS_KEY } from './rooms'
import { buildRoomSavePayload, withStoredSettings, type RoomFormValues } from './roomSavePayload'

const pathOf = (roomId: string): string => `/rooms/${encodeURIComponent(roomId)}`

/** What the rooms screens can do. Each change settles after its list has been read again. */
export function roomOperations({ client, user }: Pick<Workspace, 'client' | 'user'>) {
  /** Read now rather than from the list, which may be a minute old. */
  async function readSettings(roomId: string): Promise<object> {
    const [room] = toConsoleRooms([(await client.read(pathOf(roomId))).data])
    if (!room) throw new Error(text('This room is not available right now.'))
    return room.settings
  }

  return {
    createRoom: (values: RoomFormValues) =>
      client.create(ROOMS_KEY, '/rooms', buildRoomSavePayload(values, { isUpdate: false, user })),

    async updateRoom(roomId: string, values: RoomFormValues): Promise<AnyRecord> {
      if (!user) throw new Error(text('User session is missing. Please sign in again.'))
      if (!roomId.trim()) throw new Error(text('A room ID and edited room settings are required.'))
      // Checked first: for another user who has signed in meanwhile, the room doesn't exist.
      await ensureConsoleSessionToken(getUserId(user) ?? '')
      const whole = values.settings ? withStoredSettings(values, await readSettings(roomId)) : values
      return client.send(
        ROOMS_KEY,
        'POST',
        pathOf(roomId),
        buildRoomSavePayload(whole, { isUpdate: true, user }),
      )
    },

    deleteRoom: (roomId: string) => client.send(ROOMS_KEY, 'DELETE', pathOf(roomId)),

    deleteStudioRoom: (folderId: string) =>
      client.change(STUDIO_ROOMS_KEY, () => apiClient.entities.EventFolder.delete(folderId)),

    /** The presets and brand kits of the workspace that owns the room, and its `accountId`. */
    async getRoomEditPlan(roomId: string): Promise<AnyRecord> {
      const { data } = await client.read(`${pathOf(roomId)}/edit-plan`)
      if (!isRecord(data)) throw new Error(text('Room edit plan was unavailable'))
      return data
    },

    /** Whether the address is free. */
    async checkRoomPermalink(permalink: string): Promise<boolean> {
      const { available, isexist } = await client.read(
        `/rooms/check-permalink/${encodeURIComponent(permalink)}`,
      )
      return typeof available === 'boolean' ? available : isexist === false
    },
  }
}
