import type { Family } from '../../platform'
import { adoptFormWebhooks } from '../../workspace/leads/needKnownWebhook'
import { inboundRoutes } from '../webhooks/inboundRoutes'
import { outboundRoutes } from '../webhooks/outboundRoutes'
import { followEventsForWebhooks } from '../webhooks/outboundWebhooks'
import { apiKeyRoutes } from './automation/apiKeys'
import { automationRoutes } from './automation/automationRoutes'
import { calendarRoutes } from './calendar/calendarRoutes'
import { crmRoutes } from './crm/crmRoutes'
import { quentaRoutes } from './quenta/quentaRoutes'
import { tellOfRestingConnections } from './restingConnections'
import { standInPages } from './standIns'

/** What links a workspace with other systems: calendar, CRM, Quenta, automations, API keys and webhooks both ways. */
export const connectionsFamily: Family = {
  routes(api, platform) {
    followEventsForWebhooks(platform)
    adoptFormWebhooks(platform)
    tellOfRestingConnections(platform)
    standInPages(api, platform)
    calendarRoutes(api, platform)
    crmRoutes(api, platform)
    quentaRoutes(api, platform)
    automationRoutes(api, platform)
    apiKeyRoutes(api, platform)
    outboundRoutes(api, platform)
    inboundRoutes(api, platform)
  },
}
