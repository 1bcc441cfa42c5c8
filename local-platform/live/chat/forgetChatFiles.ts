import { dueKind } from '../../ground/dueWork'
import { handleInRounds } from '../../ground/inRounds'
import { within } from '../../ground/storage/conditions'
import { FILES } from '../../services/files/fileStore'
import { removeUnlessShown } from '../../services/files/removeUnlessShown'
import type { LivePlatform } from '../live'

/** The files that people had sent in a room before a moment, when its session ended. */
interface SentFiles {
  roomId: string
  ownerId: string
  before: string
}

const SENT_FILES = dueKind<SentFiles>('left-chat-files')
const AT_ONCE = 500
/** Says that files of earlier versions, which stayed for good, are looked through as well. */
const EARLIER_FACT = 'earlier-chat-files'

/**
 * After a session, nobody can open its chat. Its files are deleted, unless a record shows them, such as
 * the chat of a recording.
 */
export function forgetChatFiles(live: LivePlatform) {
  const { platform, rooms } = live
  const { records, events, due, clock } = platform
  const files = records.of(FILES)

  handleInRounds(due, SENT_FILES, (sent) => {
    const { roomId, ownerId, before } = sent
    const { meetingStartedAt = Infinity } = rooms.byId(roomId)?.state ?? {}
    // They belong to a session that goes on, and are looked through at its end.
    if (meetingStartedAt < Date.parse(before)) return null
    const some = files.list(
      { chatRoomId: roomId, isInChat: true, isComing: null, isGoing: null, createdAt: within({ before }) },
      { limit: AT_ONCE },
    )
    for (const { id } of some) files.update(id, { isInChat: undefined })
    removeUnlessShown(platform, ownerId, some)
    return some.length === AT_ONCE ? sent : null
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
