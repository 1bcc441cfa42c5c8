import { dueKind } from '../../ground/dueWork'
import { handleInRounds } from '../../ground/inRounds'
import { within } from '../../ground/storage/conditions'
import type { Stored } from '../../ground/storage/records'
import { removeFile } from '../../partners/ledger/systemAlerts'
import type { Platform } from '../../platform'
import { FILES, type StoredFile } from '../../services/files/fileStore'
import type { LivePlatform } from '../live'

/** The files that people had sent in a room before a moment, when its session ended. */
interface SentFiles {
  roomId: string
  ownerId: string
  before: string
}

/** Files that stood in a chat which nobody can open any more. */
interface LeftFiles {
  ownerId: string
  leftIn: string
  /** How far the account's records have been looked through. */
  place: number
}

const SENT_FILES = dueKind<SentFiles>('left-chat-files')
const LEFT_FILES = dueKind<LeftFiles>('unshown-chat-files')
const AT_ONCE = 25
const MARKED_AT_ONCE = 500
/** Says that files of earlier versions, which stayed for good, are looked through as well. */
const EARLIER_FACT = 'earlier-chat-files'

/**
 * Deletes what was sent in a chat that nobody can open any more, unless a record still shows it, such
 * as the chat of a recording. Large workspaces take long to look through, so this happens later.
 */
export function leaveFiles(
  { records, due }: Platform,
  ownerId: string,
  sent: readonly Stored<StoredFile>[],
): void {
  if (sent.length === 0) return
  const leftIn = records.nextId()
  for (const { id } of sent) records.of(FILES).update(id, { isInChat: undefined, leftIn })
  due.add(LEFT_FILES, { ownerId, leftIn, place: 0 })
}

function removeLeftFiles(platform: Platform) {
  const { records, due } = platform
  const files = records.of(FILES)
  handleInRounds(due, LEFT_FILES, (left) => {
    const { ownerId, leftIn, place } = left
    const { keys, lastPlace } = records.readFileKeys(ownerId, FILES, place)
    for (const key of keys) {
      const file = files.find({ key })
      if (file?.leftIn === leftIn) files.update(file.id, { leftIn: undefined })
    }
    if (lastPlace !== null) return { ...left, place: lastPlace }
    const some = files.list({ leftIn, isGoing: null }, { limit: AT_ONCE })
    for (const file of some) removeFile(platform, file)
    return some.length === AT_ONCE ? left : null
  })
}

/** After a session, nobody can open its chat, so its files are deleted. */
export function forgetChatFiles(live: LivePlatform) {
  const { platform, rooms } = live
  const { records, events, due, clock } = platform
  const files = records.of(FILES)

  removeLeftFiles(platform)
  handleInRounds(due, SENT_FILES, (sent) => {
    const { roomId, ownerId, before } = sent
    const { meetingStartedAt = Infinity } = rooms.byId(roomId)?.state ?? {}
    // They belong to a session that goes on, and are looked through at its end.
    if (meetingStartedAt < Date.parse(before)) return null
    const some = files.list(
      { chatRoomId: roomId, isInChat: true, isComing: null, isGoing: null, createdAt: within({ before }) },
      { limit: MARKED_AT_ONCE },
    )
    leaveFiles(platform, ownerId, some)
    return some.length === MARKED_AT_ONCE ? sent : null
  })

  events.on('room.ended', ({ ownerId, at, data }) => {
    due.add(SENT_FILES, { roomId: String(data.roomId), ownerId, before: at })
  })

  if (records.fact(EARLIER_FACT)) return
  records.transaction(() => {
    const roomsOf = new Map<string, string>()
    for (const { id, chatRoomId = '', ownerId } of files.list({ chatRoomId: within({}) })) {
      files.update(id, { isInChat: true })
      roomsOf.set(chatRoomId, ownerId ?? '')
    }
    for (const [roomId, ownerId] of roomsOf) due.add(SENT_FILES, { roomId, ownerId, before: clock.isoNow() })
    records.setFact(EARLIER_FACT, 'found')
  })
}
