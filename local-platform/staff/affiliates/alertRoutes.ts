import { choiceOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { Refusal } from '../../ground/refusal'
import { SYSTEM_ALERTS } from '../../partners/ledger/systemAlerts'
import type { Platform } from '../../platform'
import { pageWanted, type StaffRoutes } from '../guard/staffRoutes'
import { needReason } from './auditWords'

const RULE = { action: 'platform.alert.update', right: 'super' } as const

/** What the platform wants a person to look at. */
export function alertRoutes(routes: StaffRoutes, { records, clock }: Platform) {
  const alerts = records.of(SYSTEM_ALERTS)

  function needUnresolved(id: string) {
    const alert = alerts.need(id)
    if (alert.status === 'resolved') throw new Refusal(409, text('This alert is already resolved.'))
    return alert
  }

  routes.read(
    '/alerts',
    ({ query }) => {
      const status = choiceOf(query.text('status'), ['new', 'acknowledged', 'resolved'], null)
      const match = status ? { status } : {}
      const page = alerts.list(match, { ...pageWanted(query, 20), descending: true })
      return { data: page.map((alert) => ({ ...alert, _id: alert.id })), total: alerts.count(match) }
    },
    'super',
  )

  routes.change('POST', '/alerts/:id/acknowledge', RULE, ({ param }) => {
    const { id, type, status } = needUnresolved(param('id'))
    if (status === 'acknowledged') return { audit: null }
    alerts.update(id, { status: 'acknowledged', acknowledgedAt: clock.isoNow() })
    return { audit: { entityType: 'alert', entityLabel: type, summary: 'Acknowledged the alert' } }
  })

  routes.change('POST', '/alerts/:id/resolve', RULE, ({ param, body }) => {
    const { id, type } = needUnresolved(param('id'))
    const resolutionNotes = needReason(body, 'notes')
    alerts.update(id, { status: 'resolved', resolvedAt: clock.isoNow(), resolutionNotes })
    return { audit: { entityType: 'alert', entityLabel: type, summary: `Resolved: ${resolutionNotes}` } }
  })
}
