import { firstText, recordOf } from '@protocol/fields'
import { apiClient } from '@/lib/api/apiClient'
import { statusOf } from '@/lib/api/ApiError'
import { text } from '@/lib/language/translate'
import { buildStudioUrl } from '@/lib/links/studioUrl'
import { getRoomName, type Room } from './room'
import { getSessionTypeKey, getUnifiedRoomId } from './unifiedRooms'

export const QUICK_MEETING_NAME = 'Quick Meeting'
export const QUICK_LIVE_STREAM_NAME = 'Quick Live Stream'

const NAMES_TO_TRY = 20
/** Later numbers are drawn: in a large team, everybody has such a room. */
const NUMBERS_IN_ORDER = 5

const numberFor = (attempt: number): number =>
  attempt <= NUMBERS_IN_ORDER ? attempt : attempt + Math.floor(Math.random() * 100_000)

export interface QuickRoomOptions {
  roomName?: string
  sessionType?: string
  /** Only a room that this user created counts. */
  ownerUserId?: string
}

const comparable = (name: string): string => name.trim().replace(/\s+/g, ' ').toLowerCase()

async function listFolders(): Promise<Room[]> {
  try {
    return await apiClient.entities.EventFolder.list()
  } catch (cause) {
    if (statusOf(cause) !== 401) throw cause
    throw new Error(text('Sign in before starting a quick meeting.'), { cause })
  }
}

/** Null when the name is taken. */
async function createFolder(name: string, sessionType: string): Promise<Room | null> {
  try {
    return await apiClient.entities.EventFolder.create({ name, session_type: sessionType })
  } catch (error) {
    if (recordOf(error).code === 'ROOM_NAME_TAKEN') return null
    throw error
  }
}

/** The studio room behind "start now", made at its first use; under a numbered name when the plain one is taken. */
export async function findOrCreateQuickRoom({
  roomName = QUICK_MEETING_NAME,
  sessionType = 'meeting',
  ownerUserId,
  createIfMissing = true,
}: QuickRoomOptions & { createIfMissing?: boolean } = {}): Promise<Room | null> {
  let folders = await listFolders()
  const isOwn = (folder: Room) =>
    getUnifiedRoomId(folder) !== '' &&
    (getSessionTypeKey(folder) || 'meeting') === getSessionTypeKey({ sessionType }) &&
    (!ownerUserId || firstText(folder, 'userId', 'user_id', 'createdBy', 'created_by') === ownerUserId)
  const find = (isIt: (name: string) => boolean) =>
    folders.find((folder) => isOwn(folder) && isIt(comparable(getRoomName(folder))))
  const plain = comparable(roomName)
  // A colleague may have taken the plain name, and this user's room has a number.
  const known = find((name) => name === plain) ?? find((name) => name.replace(/ \(\d+\)$/, '') === plain)
  if (known || !createIfMissing) return known ?? null

  for (let attempt = 1; attempt <= NAMES_TO_TRY; attempt += 1) {
    const name = attempt === 1 ? roomName : `${roomName} (${numberFor(attempt)})`
    const room = await createFolder(name, sessionType)
    if (room) return room
    // Another tab of the same host may just have made it.
    folders = await listFolders()
    const justMade = find((made) => made === comparable(name))
    if (justMade) return justMade
  }
  throw new Error(text('Quick meeting rooms are unavailable right now.'))
}

/** The Studio path of the quick room. */
export async function createQuickRoomLaunchUrl({
  roomName = QUICK_MEETING_NAME,
  sessionType = 'meeting',
  ownerUserId,
  extraParams = {},
}: QuickRoomOptions & { extraParams?: Readonly<Record<string, string | undefined>> } = {}): Promise<string> {
  const roomId = getUnifiedRoomId((await findOrCreateQuickRoom({ roomName, sessionType, ownerUserId })) ?? {})
  if (!roomId) throw new Error(text('Quick meeting room was created without a room id.'))
  const [path, search] = buildStudioUrl({ roomId, type: sessionType, eventName: roomName }).split('?')
  const query = new URLSearchParams(search)
  for (const [name, value] of Object.entries(extraParams)) if (value) query.set(name, value)
  return `${path}?${query}`
}
