import type { FastifyInstance } from 'fastify'
import type { GoHighLevelStatus } from '@protocol/connections'
import { textOf } from '@protocol/fields'
import { bodyOf } from '../../../ground/http/fields'
import { badRequest, Refusal } from '../../../ground/refusal'
import type { Platform } from '../../../platform'
import { LEADS } from '../../../workspace/leads/leads'
import { findPausedLink, needIntegratedAccount, resumeLink } from '../integrators'
import { outsideAddress } from '../standIns'
import { tellOfConnection } from '../tellOfConnection'
import { askCrm, checkCrmLink, CRM_LINKS, CRM_TOKEN_PURPOSE, deliverLead } from './leadDelivery'

const LOCATION_ID = /^[\w-]{1,100}$/

/** Linking a workspace with a GoHighLevel location, which then gets each new lead. */
export function crmRoutes(api: FastifyInstance, platform: Platform) {
  const { records, events, seals, callers } = platform
  const links = records.of(CRM_LINKS)
  events.on('lead.captured', ({ data }) => deliverLead(platform, records.of(LEADS).need(textOf(data.leadId))))

  api.get('/integrations/ghl/status', (request): GoHighLevelStatus => {
    const ownerId = needIntegratedAccount(platform, request)
    const link = checkCrmLink(platform, ownerId)
    const paused = findPausedLink(platform, CRM_LINKS, ownerId)
    return {
      connected: link !== null && link.answer !== 'refused',
      isPaused: paused !== null,
      locationId: (link ?? paused)?.locationId,
      needsReconnect: link?.answer === 'refused',
      checkFailed: link?.answer === 'silent',
      standInUrl: outsideAddress(platform, 'crm', request),
    }
  })

  api.post('/integrations/ghl/connect', (request) => {
    const ownerId = needIntegratedAccount(platform, request)
    const body = bodyOf(request)
    const [token, locationId] = [body.text('apiKey').trim(), body.text('locationId').trim()]
    const answer = askCrm(platform, token)
    if (answer === 'silent')
      throw new Refusal(502, 'We could not check GoHighLevel just now. Please try again.')
    if (answer === 'refused' || !LOCATION_ID.test(locationId))
      throw badRequest('GoHighLevel did not accept this token for this location.')
    records.transaction(() => {
      links.removeWhere({ ownerId })
      const { user } = callers.need(request)
      const hiddenToken = seals.encrypt(CRM_TOKEN_PURPOSE, token)
      links.create({ ownerId, createdBy: user.id, locationId, hiddenToken })
      tellOfConnection(platform, ownerId, user, 'connected GoHighLevel')
    })
    return { success: true }
  })

  api.post('/integrations/ghl/resume', (request) => {
    resumeLink(platform, CRM_LINKS, request)
    return { success: true }
  })

  api.post('/integrations/ghl/disconnect', (request) => {
    links.removeWhere({ ownerId: needIntegratedAccount(platform, request) })
    return { success: true }
  })
}
