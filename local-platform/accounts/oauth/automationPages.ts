import type { FastifyInstance } from 'fastify'
import { queryOf } from '../../ground/http/fields'
import { sendOutsidePage } from '../../ground/http/outsidePage'
import { newSecret } from '../../ground/oneTimeSecrets'
import type { Platform } from '../../platform'
import { readCookie } from '../users/sessionCookie'
import { AUTOMATION_PATH, clientSecretOf } from './clients'

const SERVICE = 'Automation service'
const CLIENT_ID = 'halvo-automation'
const STATE_COOKIE = 'automation_state'
/** Its one automation hears of registrations here, so they show in the outbox. */
const HOOK_URL = 'https://hooks.automation.example/registrations'
const OWN_PATH = AUTOMATION_PATH.replace(/^\/api/, '')

/**
 * The pages of an outside automation service. It asks for access to an account and uses it like any
 * other service.
 */
export function automationPages(api: FastifyInstance, platform: Platform) {
  const redirectUri = () => `${platform.origin}${AUTOMATION_PATH}/connected`
  const connect = { label: 'Connect Halvo', address: `${AUTOMATION_PATH}/connect` }

  api.get(OWN_PATH, (_, reply) =>
    sendOutsidePage(reply, {
      service: SERVICE,
      title: 'Connect your Halvo account',
      text: 'Your automations can then start when something happens in your rooms.',
      actions: [connect],
    }),
  )

  // Connecting asks no further question, so it must not start with a link from a stranger's page.
  api.post(`${OWN_PATH}/connect`, (_, reply) => {
    const state = newSecret()
    const wish = {
      client_id: CLIENT_ID,
      redirect_uri: redirectUri(),
      response_type: 'code',
      state,
      scope: 'events',
    }
    void reply.header(
      'Set-Cookie',
      `${STATE_COOKIE}=${state}; Path=${AUTOMATION_PATH}; HttpOnly; SameSite=Lax`,
    )
    return reply.redirect(`/api/oauth/authorize?${new URLSearchParams(wish)}`, 303)
  })

  api.get(`${OWN_PATH}/connected`, async (request, reply) => {
    const query = queryOf(request)
    const isOwnWish = query.text('state') !== '' && query.text('state') === readCookie(request, STATE_COOKIE)
    const email = isOwnWish ? await useCode(query.text('code')) : null
    return sendOutsidePage(reply, {
      service: SERVICE,
      title: email ? 'Halvo is connected' : 'Halvo is not connected',
      text: email
        ? `Your automations work with ${email}.`
        : 'The connection could not be finished. Please try again.',
      actions: email ? [] : [connect],
    })
  })

  /** Whose account it is, or null when the code is worth nothing. */
  async function useCode(code: string): Promise<string | null> {
    const exchange = await fetch(`${platform.origin}/api/oauth/token`, {
      method: 'POST',
      body: new URLSearchParams({
        grant_type: 'authorization_code',
        client_id: CLIENT_ID,
        client_secret: clientSecretOf(platform, CLIENT_ID),
        redirect_uri: redirectUri(),
        code,
      }),
    })
    if (!exchange.ok) return null
    const { access_token: accessToken } = (await exchange.json()) as { access_token: string }
    const headers = { Authorization: `Bearer ${accessToken}` }
    const me = await fetch(`${platform.origin}/api/oauth/me`, { headers })
    await fetch(`${platform.origin}/api/v1/zapier/hooks`, {
      method: 'POST',
      headers,
      body: new URLSearchParams({ event: 'registration.created', url: HOOK_URL }),
    })
    return me.ok ? ((await me.json()) as { email: string }).email : null
  }
}
