import type { FastifyInstance } from 'fastify'
import { USUAL_BODY_BYTES } from '../../ground/http/bodyLimits'
import { bodyOf, type Fields } from '../../ground/http/fields'
import { badRequest, notSignedIn, tooLarge } from '../../ground/refusal'
import type { Family, Platform } from '../../platform'
import { findIntegratedAccount } from '../../services/connections/integrators'
import { tellOfConnection } from '../../services/connections/tellOfConnection'
import { tokenOf } from '../users/callers'
import { isClosed } from '../users/closedAccounts'
import { hasProvedAddress } from '../users/provedAddress'
import { USERS } from '../users/users'
import { automationPages } from './automationPages'
import { findClient, isClientSecret } from './clients'
import { exchangeCode, findGrant, issueCode } from './grants'

/** Lets people connect outside services with their account: the authorization code way of OAuth 2.0. */
export const oauthFamily: Family = {
  routes(api, platform) {
    const { callers, records } = platform
    readForms(api)
    automationPages(api, platform)

    // Services know this address. It leads to the page, which has the person's session.
    api.get('/oauth/authorize', (request, reply) => {
      const query = request.url.split('?', 2)[1] ?? ''
      return reply.redirect(`/oauth/authorize?${query}`)
    })

    api.post('/oauth/authorize', (request) => {
      const { user } = callers.need(request)
      const body = bodyOf(request)
      const { clientId, redirectUri } = needClient(platform, body)
      if (body.text('responseType') !== 'code') throw badRequest('This service asks in a way we do not know.')
      const code = issueCode(platform, { userId: user.id, clientId, redirectUri, scope: body.text('scope') })
      const redirectUrl = new URL(redirectUri)
      redirectUrl.searchParams.set('code', code)
      if (body.text('state')) redirectUrl.searchParams.set('state', body.text('state'))
      return { success: true, redirectUrl: redirectUrl.href }
    })

    api.post('/oauth/token', (request, reply) => {
      const body = bodyOf(request)
      const clientId = body.text('clientId')
      void reply.header('Cache-Control', 'no-store')
      const refuse = (error: string) => reply.code(400).send({ error })
      if (body.text('grantType') !== 'authorization_code') return refuse('unsupported_grant_type')
      if (!isClientSecret(platform, clientId, body.text('clientSecret'))) return refuse('invalid_client')
      const access = exchangeCode(platform, body.text('code'), clientId, body.text('redirectUri'))
      if (!access) return refuse('invalid_grant')
      // The owner is told only now. A link on a stranger's page can make a signed-in page request a
      // code, but this connects nothing.
      const user = records.of(USERS).get(access.userId)
      const ownerId = user && findIntegratedAccount(platform, user.id)
      if (ownerId) tellOfConnection(platform, ownerId, user, 'connected an automation')
      return { access_token: access.accessToken, token_type: 'Bearer', scope: access.scope }
    })

    api.get('/oauth/me', (request) => {
      const grant = findGrant(platform, tokenOf(request))
      const user = grant && records.of(USERS).get(grant.userId)
      if (!user || isClosed(user)) throw notSignedIn()
      const { id, email, name } = user
      // A service may identify people by their email address, so it has to know whether that is
      // proved.
      return { id, email, email_verified: hasProvedAddress(user), name }
    })
  },
}

/** Codes are sent only to registered services, at registered addresses. */
function needClient(platform: Platform, body: Fields) {
  const client = findClient(platform, body.text('clientId'))
  if (!client) throw badRequest('This service is not registered with Halvo.')
  const redirectUri = client.redirectUris.find((known) => known === body.text('redirectUri'))
  if (!redirectUri)
    throw badRequest('This service asked to send you to an address that it has not registered.')
  return { clientId: client.clientId, redirectUri }
}

/**
 * Services send the code as a form. Its size is limited because several functions read each field,
 * which would delay other requests.
 */
function readForms(api: FastifyInstance) {
  api.addContentTypeParser<string>(
    'application/x-www-form-urlencoded',
    { parseAs: 'string' },
    (_, text, done) =>
      text.length > USUAL_BODY_BYTES
        ? done(tooLarge())
        : done(null, Object.fromEntries(new URLSearchParams(text))),
  )
}
