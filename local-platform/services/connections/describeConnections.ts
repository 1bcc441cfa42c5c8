import { GRANTS } from '../../accounts/oauth/grants'
import type { Platform } from '../../platform'
import { WEBHOOKS } from '../webhooks/outboundWebhooks'
import { API_KEYS } from './automation/apiKeys'
import { CALENDAR_LINKS } from './calendar/calendarLinks'
import { CRM_LINKS } from './crm/leadDelivery'
import { QUENTA_LINKS } from './quenta/quentaLinks'

const KINDS = [
  ['webhooks', WEBHOOKS],
  ['API keys', API_KEYS],
  ['automations', GRANTS],
  ['Google Calendar', CALENDAR_LINKS],
  ['GoHighLevel', CRM_LINKS],
  ['Quenta', QUENTA_LINKS],
] as const

/** What goes on hearing from a workspace when its owner has a new password, in words for a mail; empty for nothing. */
export function describeConnections({ records }: Pick<Platform, 'records'>, ownerId: string): string {
  const connected = KINDS.filter(([, kind]) => records.of<object>(kind).find({ ownerId })).map(([name]) => name)
  if (connected.length === 0) return ''
  return `Still connected with your workspace: ${connected.join(', ')}. Delete what you do not know on the integrations page.`
}
