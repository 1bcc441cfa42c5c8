import { dueKind } from '../../ground/dueWork'
import { handleInRounds } from '../../ground/inRounds'
import { within } from '../../ground/storage/conditions'
import { removeFile } from '../../partners/ledger/systemAlerts'
import { FILES } from '../../services/files/fileStore'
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
 * After a session, nobody can open its chat. Its files are deleted, except those that a record
 * still shows, such as the chat of a recording.
 */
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
    const shown = records.findReferredFiles(
      ownerId,
      some.map(({ key }) => key),
      FILES,
    )
    for (const file of some)
      if (shown.includes(file.key)) files.update(file.id, { isInChat: undefined })
      else removeFile(platform, file)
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
