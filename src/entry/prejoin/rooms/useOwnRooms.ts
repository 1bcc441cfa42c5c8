import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { recordOf } from '@protocol/fields'
import { isOfOwnWorkspace } from '@/lib/rooms/isOfOwnWorkspace'
import { getUserId, type User } from '@/lib/session/user'
import { fetchOwnRooms, toPickedRoom } from './fetchOwnRooms'
import { firstRoomFor } from './firstRoomFor'

/** The largest list that the server gives; the default room may be any of them. */
const MOST_ROOMS = 500

/** The rooms that a host can pick from, and the one picked. Asks nothing without a user. */
export function useOwnRooms(user: User | null) {
  const [pickedId, pick] = useState('')
  const query = useQuery({
    queryKey: ['prejoin-rooms', getUserId(user)],
    queryFn: async ({ signal }) =>
      (await fetchOwnRooms({ limit: MOST_ROOMS, signal })).rooms
        .filter((room) => isOfOwnWorkspace(recordOf(room), user))
        .flatMap((room) => toPickedRoom(room) ?? []),
    enabled: user !== null,
    gcTime: 0,
  })
  const rooms = query.data ?? []
  const picked = rooms.find(({ id }) => id === pickedId) ?? firstRoomFor(user, rooms) ?? null
  return {
    rooms,
    picked,
    pick,
    isLoading: query.isPending,
    error: query.error,
    reload: () => void query.refetch(),
  }
}

export type OwnRooms = ReturnType<typeof useOwnRooms>
