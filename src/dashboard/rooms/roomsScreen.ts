import { useState } from 'react'
import { type AnyRecord, firstText } from '@protocol/fields'
import { describeFailure } from '@/components/actions/useAction'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { useRoomTranslation } from '@/lib/rooms/useRoomTranslation'
import { toast } from '@/lib/toasts/toast'
import { getRoomName, isRoomActive, type Room } from './room'

/** What the rooms screens can do; an operation that is missing is not allowed. */
export interface RoomOperations {
  onCreateRoom?: (payload: AnyRecord) => Promise<unknown>
  onUpdateRoom?: (roomId: string, changes: AnyRecord) => Promise<unknown>
  onDeleteRoom?: (roomId: string) => Promise<unknown>
  onDeleteStudioRoom?: (folderId: string) => Promise<unknown>
  onGetRoomEditPlan?: (roomId: string) => Promise<AnyRecord>
  onCheckRoomPermalink?: (slug: string) => Promise<boolean>
}

/** How a list stands: "failed" has nothing to show, "stale" shows what it had before a refresh failed. */
export type ListState = 'loading' | 'failed' | 'stale' | 'loaded'

export const RoomEditor = lazyPage(() => import('./editor/RoomEditor'))

/** The id under which a room is changed. */
export const roomRecordId = (room: Room): string => firstText(room, 'id', '_id')

/** The list's copy of a room that was picked from it: the list may have been loaded again since. */
export const latestRoom = (rooms: readonly Room[], picked: Room): Room =>
  rooms.find((room) => roomRecordId(room) === roomRecordId(picked)) ?? picked

/** The properties of a room's on/off switch. It shows the new state while that is being saved. */
export function useRoomSwitch(room: Room, onUpdateRoom: RoomOperations['onUpdateRoom']) {
  const t = useRoomTranslation()
  const [wish, setWish] = useState<boolean | null>(null)
  const roomName = getRoomName(room, t('Untitled Room'))
  const checked = wish ?? isRoomActive(room)
  async function save(isOn: boolean) {
    setWish(isOn)
    const failed = isOn
      ? t('Could not set {room} to active.', { room: roomName })
      : t('Could not set {room} to inactive.', { room: roomName })
    await onUpdateRoom?.(roomRecordId(room), { is_active: isOn }).catch((failure) =>
      toast.error(describeFailure(t, failure, failed)),
    )
    setWish(null)
  }
  return {
    checked,
    disabled: !onUpdateRoom || wish !== null,
    'aria-label': checked
      ? t('Set {roomName} inactive', { roomName })
      : t('Set {roomName} active', { roomName }),
    onCheckedChange: (isOn: boolean) => void save(isOn),
  }
}

/** The state of a list, from the request that loads it. */
export function listStateOf({ data, isError }: { data: unknown; isError: boolean }): ListState {
  if (isError) return data ? 'stale' : 'failed'
  return data ? 'loaded' : 'loading'
}
