import type { FastifyInstance } from 'fastify'
import { CHAT_FILE_LIMIT_BYTES, chatFileTypeOf } from '@protocol/room/chatFiles'
import { networkOf } from '../../ground/effort'
import { countTry, RateLimit } from '../../ground/http/rateLimit'
import { badRequest, forbidden } from '../../ground/refusal'
import { receiveUpload } from '../../services/files/receiveUpload'
import { participantByGrant } from '../audience/participantByGrant'
import { needGrant } from '../doors/tokenRoutes'
import type { LivePlatform } from '../live'
import { personKeysOf } from '../people/personKey'
import { chatRefusal } from './chatHandlers'

const MEGABYTE = 2 ** 20
/** In an hour. Enough for a whole school behind one address, and a small part of a disk. */
const MEGABYTES_FROM_ONE_NETWORK = 4_000

/** Files for the chat: from people who are in the room and may write there. */
export function attachmentRoute(api: FastifyInstance, live: LivePlatform) {
  const { clock, events } = live.platform
  // Far more than anybody shares in a meeting, and too little to fill the host's disk.
  const limit = new RateLimit(clock.now, { allowed: 100, windowMs: 3_600_000 })
  // Also stops somebody who comes as a new person for each file.
  const megabytes = new RateLimit(clock.now, { allowed: MEGABYTES_FROM_ONE_NETWORK, windowMs: 3_600_000 })
  events.on('platform.reset', () => [limit, megabytes].forEach((one) => one.clear()))

  api.post('/upload/chat', async (request) => {
    const { room, grant } = needGrant(live, request)
    if (!participantByGrant(live, room, grant)) throw forbidden('You are not in this room.')
    countTry(limit, `${room.id} ${personKeysOf(grant)[0]}`)
    const network = networkOf(request.ip)
    countTry(megabytes, network)
    // An upload that does not say its length counts as the largest one.
    const length = Math.min(Number(request.headers['content-length']) || Infinity, CHAT_FILE_LIMIT_BYTES)
    megabytes.count(network, Math.ceil(length / MEGABYTE) - 1)
    const reason = room.state && chatRefusal(room.state, grant.participantId)
    if (reason) throw badRequest('Chat is disabled by the host.', { code: reason })
    const { files: store } = live.platform
    const sessionId = room.state?.sessionId
    const { files } = await receiveUpload(request, store, {
      field: 'file',
      ownerId: room.ownerId,
      largestBytes: CHAT_FILE_LIMIT_BYTES,
      mostFiles: 1,
      chatRoomId: room.id,
      isInChat: true,
      chatAuthor: personKeysOf(grant)[0],
    })
    const [file] = files
    if (room.state?.sessionId !== sessionId) {
      if (file) store.remove(file)
      throw forbidden('You are not in this room.')
    }
    const fileType = file && chatFileTypeOf(file.name)
    if (!fileType) {
      if (file) store.remove(file)
      throw badRequest('This kind of file cannot be sent in the chat.')
    }
    const { name, size } = file
    return { success: true, url: store.urlOf(file), fileName: name, fileType, fileSize: size }
  })
}
