import { CHAT_FILE_LIMIT_BYTES, chatFileTypeOf } from '@protocol/room/chatFiles'
import type { FastifyInstance } from 'fastify'
import { text } from '@/lib/language/text'
import { receiveUpload } from '../../services/files/receiveUpload'
import { countTry, TryLimit } from '../../ground/http/tryLimit'
import { badRequest, forbidden, Refusal } from '../../ground/refusal'
import { placeByGrant } from '../audience/placeByGrant'
import { needGrant } from '../doors/tokenRoutes'
import type { Live } from '../live'
import { personKeysOf } from '../people/personKey'
import { chatRefusal } from './chatHandlers'

/** Guests never take the last of the host's disk, which all else that is stored needs. */
const KEPT_FREE_BYTES = 2 ** 30

/** Files for the chat: from people who are in the room and may write there. */
export function attachmentRoute(api: FastifyInstance, live: Live) {
  // Far more than anybody shares in a meeting, and too little to fill the host's disk.
  const limit = new TryLimit(live.platform.clock.now, { allowed: 100, windowMs: 3_600_000 })
  live.platform.events.on('platform.reset', () => limit.clear())
  let coming = 0

  api.post('/upload/chat', async (request) => {
    const { room, grant } = needGrant(live, request)
    if (!placeByGrant(live, room, grant)) throw forbidden('You are not in this room.')
    countTry(limit, `${room.id} ${personKeysOf(grant)[0]}`)
    const reason = room.state && chatRefusal(room.state, grant.participantId)
    if (reason) throw badRequest('Chat is disabled by the host.', { code: reason })
    const { files: store } = live.platform
    // However many people are made up for it: each brings a limit of their own.
    if (store.freeBytes() < KEPT_FREE_BYTES + (coming + 1) * CHAT_FILE_LIMIT_BYTES)
      throw new Refusal(507, text('The disk is full, so nothing was saved.'), { code: 'DISK_FULL' })
    coming += 1
    const { files } = await receiveUpload(request, store, {
      field: 'file',
      ownerId: room.ownerId,
      largestBytes: CHAT_FILE_LIMIT_BYTES,
      mostFiles: 1,
      chatRoomId: room.id,
    }).finally(() => (coming -= 1))
    const [file] = files
    const fileType = file && chatFileTypeOf(file.name)
    if (!fileType) {
      if (file) store.remove(file)
      throw badRequest('This kind of file cannot be sent in the chat.')
    }
    const { name, size } = file
    return { success: true, url: store.urlOf(file), fileName: name, fileType, fileSize: size }
  })
}
