import type { FastifyInstance } from 'fastify'
import { contentTypeOf } from '../../services/files/fileTypes'
import { receiveUpload } from '../../services/files/receiveUpload'
import { badRequest } from '../../ground/refusal'
import { needGrant } from '../doors/tokenRoutes'
import type { Live } from '../live'
import { chatRefusal } from './chatHandlers'
import { MB } from '../../ground/http/bodyLimits'

const LARGEST_ATTACHMENT = 100 * MB

/** Files for the chat: from people who are in the room and may write there. */
export function attachmentRoute(api: FastifyInstance, live: Live) {
  api.post('/upload/chat', async (request) => {
    const { room, grant } = needGrant(live, request)
    const reason = room.state && chatRefusal(room.state, grant.participantId)
    if (reason) throw badRequest('Chat is disabled by the host.', { code: reason })
    const { files: store } = live.platform
    const { files } = await receiveUpload(request, store, {
      field: 'file',
      ownerId: room.ownerId,
      largestBytes: LARGEST_ATTACHMENT,
    })
    const [file] = files
    if (!file) throw badRequest('Please choose a file.')
    const { name, size } = file
    return {
      success: true,
      url: store.urlOf(file),
      fileName: name,
      fileType: contentTypeOf(name),
      fileSize: size,
    }
  })
}
