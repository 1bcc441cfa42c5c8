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

const LEFT_FILES = dueKind<SentFiles>('left-chat-files')
const AT_ONCE = 25
/** Says that files of earlier versions, which stayed for good, are looked through as well. */
const EARLIER_FACT = 'earlier-chat-files'

/**
 * Deletes what was sent in a chat that nobody can open any more. Returns the files that a record
 * still shows, such as the chat of a recording.
 */
export function removeUnshownFiles(
  platform: Platform,
  ownerId: string,
  sent: readonly Stored<StoredFile>[],
): Stored<StoredFile>[] {
  const keys = sent.map(({ key }) => key)
  const shown = new Set(platform.records.findReferredFiles(ownerId, keys, FILES))
  for (const file of sent) if (!shown.has(file.key)) removeFile(platform, file)
  return sent.filter(({ key }) => shown.has(key))
}

/** After a session, nobody can open its chat, so its files are deleted. */
export function forgetChatFiles(live: LivePlatform) {
  const { platform, rooms } = live
  const { records, events, due, clock } = platform
  const files = records.of(FILES)

  handleInRounds(due, LEFT_FILES, (sent) => {
    const { roomId, ownerId, before } = sent
    const { meetingStartedAt = Infinity } = rooms.byId(roomId)?.state ?? {}
    // They belong to a session that goes on, and are looked through at its end.
    if (meetingStartedAt < Date.parse(before)) return null
    const some = files.list(
      { chatRoomId: roomId, isInChat: true, isComing: null, isGoing: null, createdAt: within({ before }) },
      { limit: AT_ONCE },
    )
    for (const { id } of removeUnshownFiles(platform, ownerId, some))
      files.update(id, { isInChat: undefined })
    return some.length === AT_ONCE ? sent : null
  })

  events.on('room.ended', ({ ownerId, at, data }) => {
    due.add(LEFT_FILES, { roomId: String(data.roomId), ownerId, before: at })
  })

  if (records.fact(EARLIER_FACT)) return
  records.transaction(() => {
    const roomsOf = new Map<string, string>()
    for (const { id, chatRoomId = '', ownerId } of files.list({ chatRoomId: within({}) })) {
      files.update(id, { isInChat: true })
      roomsOf.set(chatRoomId, ownerId ?? '')
    }
    for (const [roomId, ownerId] of roomsOf) due.add(LEFT_FILES, { roomId, ownerId, before: clock.isoNow() })
    records.setFact(EARLIER_FACT, 'found')
  })
}
