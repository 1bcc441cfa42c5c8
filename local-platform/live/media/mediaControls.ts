/*
 * Hands a media token to whoever posts a channel and uid. The body's number is tried before its
 * text for the uid, and a role other than exactly "audience", or none, becomes "host".
 */
import type { FastifyInstance } from 'fastify'
import { bodyOf } from '../../ground/http/fields'
import type { Platform } from '../../platform'
import { issueMediaToken } from './tokens'

/** Tests get into any channel, without a room around it. */
export function mediaControls(app: FastifyInstance, platform: Platform) {
  app.post('/local/media-token', (request) => {
    const body = bodyOf(request)
    return issueMediaToken(platform, {
      channel: body.needText('channel', 'Name the channel.'),
      uid: body.number('uid') ?? body.text('uid'),
      holder: { is: 'tester' },
      role: body.text('role') === 'audience' ? 'audience' : 'host',
    })
  })
}
