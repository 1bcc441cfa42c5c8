import type { FastifyInstance } from 'fastify'
import { queryOf, type IdRequest } from '../../../ground/http/fields'
import { notFound } from '../../../ground/refusal'
import type { Platform } from '../../../platform'
import { needRecording, recordingRoleOf } from '../recordingAccess'
import { RECORDINGS } from '../recordingRecords'
import { createDownloadTokens, sendGuardedFile } from './guardedFiles'
import { openVideoAddress, SIGNATURE_PARAMETER } from './videoAddress'

/** The video of a recording, to play and to save. It is captured with its overlays, so it is its own "original". */
export function fileRoutes(api: FastifyInstance, platform: Platform) {
  const downloads = createDownloadTokens(platform)

  const spendToken = (id: string, token: string) => {
    const maker = downloads.spend(id, token)
    const recording = platform.records.of(RECORDINGS).get(id)
    return maker && recording && recordingRoleOf(platform, maker, recording) ? recording : null
  }

  api.get('/recording/:id/video', (request: IdRequest, reply) => {
    const recording = openVideoAddress(
      platform,
      request.params.id,
      queryOf(request).sent[SIGNATURE_PARAMETER],
    )
    return sendGuardedFile(platform, reply, recording?.file?.key)
  })

  api.get('/recording/:id/download-token', (request: IdRequest) => {
    const { caller, recording } = needRecording(platform, request)
    if (!recording.file) throw notFound('This video is not available.')
    return { success: true, token: downloads.issue(recording.id, caller) }
  })

  api.get('/recording/:id/download', (request: IdRequest, reply) => {
    const { id } = request.params
    const token = queryOf(request).text('dt')
    const recording = token ? spendToken(id, token) : needRecording(platform, request).recording
    // An empty answer leaves the browser on its page. An error would be shown or saved as a file.
    if (!recording) return reply.code(204).send()
    return sendGuardedFile(platform, reply, recording.file?.key, recording.name)
  })
}
