import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { numberOf, recordOf } from '@protocol/fields'
import type { Room } from '@/dashboard/rooms/room'
import { mergeRoomSources } from '@/dashboard/rooms/unifiedRooms'
import { unwrapList } from '@/lib/api/answers'
import { apiClient } from '@/lib/api/apiClient'
import { useWorkspace } from '../access/WorkspaceProvider'
import { CONSOLE_QUERY_RULES, type ConsoleClient } from './consoleClient'
import { toConsoleRooms, type ConsoleRoom } from './consoleRoom'

export const ROOMS_KEY = ['adminRooms']
export const STUDIO_ROOMS_KEY = ['eventFolders']

const ROOMS_PER_PAGE = 500
/** Read every minute, because rooms go live without this page. */
const ROOM_QUERY_RULES = { ...CONSOLE_QUERY_RULES, refetchInterval: 60_000 }

async function loadRooms(client: ConsoleClient): Promise<ConsoleRoom[]> {
  const readPage = (page: number) => client.read(`/rooms?page=${page}&limit=${ROOMS_PER_PAGE}`)
  const first = await readPage(1)
  const furtherPages = numberOf(recordOf(first.pagination).totalPages, 1) - 1
  const rest = await Promise.all(Array.from({ length: furtherPages }, (_, index) => readPage(index + 2)))
  return toConsoleRooms([first, ...rest].flatMap((answer) => unwrapList(answer)))
}

/** The workspace's rooms and those shared with the user. */
export function useRooms() {
  const { client } = useWorkspace()
  return useQuery({ ...ROOM_QUERY_RULES, queryKey: ROOMS_KEY, queryFn: () => loadRooms(client) })
}

/** The studio's event folders, which count as rooms; quick rooms are among them. */
export const useStudioRooms = () =>
  useQuery({
    ...ROOM_QUERY_RULES,
    queryKey: STUDIO_ROOMS_KEY,
    queryFn: async () =>
      (await apiClient.entities.EventFolder.list()).map((folder): Room => ({
        ...folder,
        roomSource: 'eventFolder',
      })),
  })

/**
 * Rooms and studio rooms as one list. They load only once: each further try after a failure makes a
 * query pending again, and would close the dialogs of a page that waits for it.
 */
export function useAllRooms() {
  const { data: rooms, isFetched } = useRooms()
  const { data: studioRooms, isFetched: areStudioRoomsFetched } = useStudioRooms()
  const all = useMemo(() => mergeRoomSources(rooms, studioRooms), [rooms, studioRooms])
  return { rooms: all, isLoading: !isFetched || !areStudioRoomsFetched }
}
