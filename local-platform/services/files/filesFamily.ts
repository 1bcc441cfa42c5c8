/*
 * Takes an upload from a signed-in account and serves stored files by key to everybody, unless
 * they are guarded. The two routes meet in `store`: the first answers with the address that the
 * second serves, after converting a presentation. Removals left over from an earlier run are taken
 * up again at registration.
 */
import type { FastifyRequest } from 'fastify'
import { notFound } from '../../ground/refusal'
import type { Family } from '../../platform'
import { convertDeck, isDeck } from '../decks/convertDeck'
import { contentTypeOf, headersOfFile } from './fileTypes'
import { receiveUpload } from './receiveUpload'
import { finishRemovals } from './removeUnlessShown'

export const filesFamily: Family = {
  routes(api, platform) {
    const { callers, files: store } = platform
    finishRemovals(platform)

    api.post('/upload/single', async (request) => {
      const { accountId } = callers.need(request)
      const { files: stored } = await receiveUpload(request, store, { field: 'file', ownerId: accountId })
      const [uploaded] = stored
      if (!uploaded) throw notFound()
      const converted = isDeck(uploaded.name)
      const file = converted ? await convertDeck(store, uploaded) : uploaded
      const fileType = contentTypeOf(file.name)
      return { success: true, file_url: store.urlOf(file), fileName: file.name, fileType, converted }
    })

    api.get('/files/:key', (request: FastifyRequest<{ Params: { key: string } }>, reply) => {
      const file = store.find(request.params.key)
      if (!file || file.isGuarded) throw notFound('This file does not exist.')
      // The key has the ending of the stored name, so it decides the type. `sendFile` must not set
      // its own type and caching over these headers.
      return reply.headers(headersOfFile(file.key)).sendFile(file.key, store.folder, {
        contentType: false,
        cacheControl: false,
      })
    })
  },
}
