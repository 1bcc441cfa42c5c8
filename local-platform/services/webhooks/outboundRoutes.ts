/*
 * Lets a workspace manage the webhooks that carry its events to other systems, and resume paused
 * ones of its forms. The routes settle the owner, read the request and change records, while
 * outboundWebhooks makes the secrets and queues the deliveries. Hooks subscribed by programs lie
 * in the same records but have an accessId, so the list and needWebhook accept only null. After a
 * webhook was switched off for its failures, it has to be reconnected first and then enabled by a
 * separate patch.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { PausedFormWebhook } from '@protocol/webhooks'
import { bodyOf, type IdRequest } from '../../ground/http/fields'
import { notFound, Refusal } from '../../ground/refusal'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { FORM_WEBHOOKS } from '../../workspace/leads/needKnownWebhook'
import { isMakerUnknown, needIntegratedAccount } from '../connections/integrators'
import { tellOfConnection } from '../connections/tellOfConnection'
import { noticeOf, reachNotice } from './deliverWebhook'
import {
  addWebhook,
  issueSecret,
  needWebAddress,
  readEventIds,
  sendToWebhook,
  showWebhook,
  type Webhook,
  WEBHOOKS,
} from './outboundWebhooks'

/**
 * Throws on a bad address but only drops unknown events: attendance.recorded sent twice along with
 * an unknown name leaves a single event.
 */
function readTarget(request: FastifyRequest) {
  const body = bodyOf(request)
  return { url: needWebAddress(body.text('url').trim()), events: readEventIds(body.all.events) }
}

/** The webhooks that a workspace manages in its console. */
export function outboundRoutes(api: FastifyInstance, platform: Platform) {
  const webhooks = platform.records.of(WEBHOOKS)
  const show = (webhook: Stored<Webhook>) => showWebhook(platform, webhook)

  function needWebhook(request: IdRequest) {
    const ownerId = needIntegratedAccount(platform, request)
    const webhook = webhooks.find({ id: request.params.id, ownerId, accessId: null })
    if (!webhook) throw notFound()
    return webhook
  }

  api.get('/webhooks', (request) => {
    const own = webhooks.list({ ownerId: needIntegratedAccount(platform, request) })
    const data = own.filter(({ accessId }) => accessId === null).map(show)
    return { success: true, data, notice: reachNotice(platform) }
  })

  const ofForms = platform.records.of(FORM_WEBHOOKS)
  /** Webhooks in forms that are paused until somebody takes responsibility for them. */
  const listPausedForms = (ownerId: string) =>
    ofForms.list({ ownerId }).filter((webhook) => isMakerUnknown(platform, webhook))

  api.get('/webhooks/paused-forms', (request) => {
    const paused = listPausedForms(needIntegratedAccount(platform, request))
    return { success: true, data: paused.map(({ id, url }): PausedFormWebhook => ({ id, url })) }
  })

  api.post('/webhooks/paused-forms/:id/resume', (request: IdRequest) => {
    const paused = listPausedForms(needIntegratedAccount(platform, request))
    // Searches only the paused ones, so nobody can take over a form webhook whose maker is known.
    const webhook = paused.find(({ id }) => id === request.params.id)
    if (!webhook) throw notFound()
    // There is no flag to switch, because the pause is computed from the maker. Recording the
    // caller as maker is the whole resumption.
    ofForms.update(webhook.id, { createdBy: platform.callers.need(request).user.id })
    return { success: true }
  })

  api.post('/webhooks', (request, reply) => {
    const ownerId = needIntegratedAccount(platform, request)
    // Only an exact false adds it switched off; a missing value or the text "false" leaves it on.
    // The address is checked here, before an earlier webhook is removed below.
    const wish = { ...readTarget(request), enabled: bodyOf(request).all.enabled !== false, accessId: null }
    const { user } = platform.callers.need(request)
    const requestKey = bodyOf(request).text('requestKey') || undefined
    // The answer to the first request was lost, and with it the secret. Two would send everything twice.
    if (requestKey) webhooks.removeWhere({ ownerId, requestKey })
    // Has to follow the removal, since addWebhook refuses at 50. A repeated request in a full
    // workspace first brings the count down to 49 and then fits.
    const data = addWebhook(platform, ownerId, { ...wish, createdBy: user.id, requestKey })
    tellOfConnection(platform, ownerId, user, `added a webhook to ${new URL(wish.url).host}`)
    void reply.header('Cache-Control', 'no-store')
    return { success: true, data }
  })

  api.patch('/webhooks/:id', (request: IdRequest) => {
    const webhook = needWebhook(request)
    const { id, disabledReason, createdBy } = webhook
    const { enabled, events } = bodyOf(request).all
    // Looks at the stored reason. The reason "unconfirmed" is only computed for display, so such a
    // webhook passes and can be confirmed below.
    if (disabledReason) throw new Refusal(409, 'Webhook needs a new endpoint and signing secret.')
    // Sending `enabled: true` also makes the caller responsible if the maker is missing or
    // unknown; otherwise the maker stays. An empty list of events is valid and ends all
    // subscriptions.
    const changed = webhooks.update(id, {
      ...(typeof enabled === 'boolean' && { enabled }),
      ...(enabled === true &&
        (!createdBy || isMakerUnknown(platform, webhook)) && {
          createdBy: platform.callers.need(request).user.id,
        }),
      ...(Array.isArray(events) && { events: readEventIds(events) }),
    })
    return { success: true, data: show(changed) }
  })

  api.post('/webhooks/:id/reconnect', (request: IdRequest, reply) => {
    const { id, ownerId, url } = needWebhook(request)
    const { secret, stored } = issueSecret(platform)
    // Stays off until it is enabled by a patch, which leaves time to give the receiver its new
    // secret. The failures must be cleared: with 20 of them and an old failingSince, the next
    // failure would switch it off again.
    const fresh = { enabled: false, consecutiveFailures: 0, failingSince: undefined, disabledReason: null }
    // The person who changes the address becomes responsible for the webhook.
    const { user } = platform.callers.need(request)
    // The events are replaced along with the address, so the request has to send both. A bad
    // address throws before anything is stored.
    const target = { ...readTarget(request), createdBy: user.id }
    const changed = webhooks.update(id, { ...target, ...stored, ...fresh })
    if (changed.url !== url)
      tellOfConnection(platform, ownerId ?? '', user, `led a webhook to ${new URL(changed.url).host}`)
    void reply.header('Cache-Control', 'no-store')
    return { success: true, data: { ...show(changed), secret } }
  })

  api.post('/webhooks/:id/rotate-secret', (request: IdRequest, reply) => {
    const { id } = needWebhook(request)
    const { secret, stored } = issueSecret(platform)
    void reply.header('Cache-Control', 'no-store')
    // Deliveries already waiting are signed with the new secret, because it is read when they are
    // sent.
    return { success: true, data: { ...show(webhooks.update(id, stored)), secret } }
  })

  api.post('/webhooks/:id/test', (request: IdRequest) => {
    // Uses the shown state, which is also off for unconfirmed webhooks. Their ping would otherwise
    // be dropped without a word.
    const { id, url, enabled } = show(needWebhook(request))
    if (!enabled) throw new Refusal(409, 'This webhook is switched off.')
    // Only queues the ping, so success doesn't mean that it arrived. It is tried once, and a
    // failure adds to consecutive_failures.
    sendToWebhook(platform, id, 'test.ping', { webhook_id: id })
    return { success: true, notice: noticeOf(platform, url) }
  })

  api.delete('/webhooks/:id', (request: IdRequest) => {
    webhooks.remove(needWebhook(request).id)
    return { success: true }
  })
}
