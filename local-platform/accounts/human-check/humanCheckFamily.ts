/*
 * Registers the routes of the local verification service and puts the guard before the account
 * doors. Both share one service object, so a token issued by "start" or "click" can be confirmed
 * later by the guard. A page first asks for the site key, then loads the script, which opens the
 * frame, and the frame asks for the token.
 */
import { readFileSync } from 'node:fs'
import type { FastifyReply } from 'fastify'
import { DESKTOP_ORIGINS } from '../../ground/http/allowOrigins'
import { bodyOf } from '../../ground/http/fields'
import { badRequest } from '../../ground/refusal'
import type { Family } from '../../platform'
import { guardDoors } from './guardDoors'
import { SITE_KEY, TOKEN_LIFE_MS, VerificationService } from './verificationService'

const SERVICE = '/outside/human-check'
const readOwn = (name: string) => readFileSync(new URL(`service/${name}`, import.meta.url), 'utf8')

/**
 * Keeps programs away from the account doors. The outside service that recognizes people is
 * replaced by a local one.
 */
export const humanCheckFamily: Family = {
  routes(api, platform) {
    const service = new VerificationService(platform)
    // Tokens live in memory outside the records, so a reset has to clear them separately.
    platform.events.on('platform.reset', () => service.forget())
    guardDoors(api, service)

    // Without a site key in the answer, a page knows that no check is wanted.
    api.get('/auth/turnstile', () => ({
      success: true,
      ...(service.mood !== 'off' && { siteKey: SITE_KEY }),
    }))

    api.get(`${SERVICE}/api.js`, (_, reply) => sendScript(reply, 'api.js'))
    api.get(`${SERVICE}/frame.js`, (_, reply) => sendScript(reply, 'frame.js'))
    // The frame may load scripts from and connect to its own origin only, and can be embedded by
    // this origin and the desktop app's origins.
    api.get(`${SERVICE}/frame`, (_, reply) =>
      reply
        .headers({
          'Content-Security-Policy': [
            "default-src 'none'",
            "script-src 'self'",
            "style-src 'unsafe-inline'",
            "connect-src 'self'",
            `frame-ancestors 'self' ${DESKTOP_ORIGINS.join(' ')}`,
          ].join('; '),
          'Cache-Control': 'no-cache',
        })
        .type('text/html; charset=utf-8')
        .send(readOwn('frame.html')),
    )

    // The moods "click", "fail" and "silent" return no token, only the mood, and the frame decides
    // what to do with it. "unavailable" does return one, because that failure should show at the
    // door.
    api.post(`${SERVICE}/start`, (request) => {
      const action = needAction(bodyOf(request))
      const { mood } = service
      const isPassed = mood === 'pass' || mood === 'unavailable'
      return { mood, ...(isPassed && { token: service.prove(action), livesMs: TOKEN_LIFE_MS }) }
    })
    api.post(`${SERVICE}/click`, (request) => {
      const action = needAction(bodyOf(request))
      if (service.mood === 'fail') throw badRequest('The check failed.')
      return { token: service.prove(action), livesMs: TOKEN_LIFE_MS }
    })
  },
}

const sendScript = (reply: FastifyReply, name: string) =>
  reply.header('Cache-Control', 'no-cache').type('text/javascript; charset=utf-8').send(readOwn(name))

/**
 * Returns the action only if the site key matches and the name is 1 to 32 lower-case letters or
 * underscores, so "mfa_send" passes and "Login" doesn't.
 */
function needAction(body: ReturnType<typeof bodyOf>): string {
  const action = body.text('action')
  if (body.text('siteKey') !== SITE_KEY || !/^[a-z_]{1,32}$/.test(action)) {
    throw badRequest('This check belongs to no page.')
  }
  return action
}
