/*
 * Lists system alerts page by page and lets super staff acknowledge or resolve them. An alert can
 * be resolved straight from new or after it was acknowledged. Both changes load it through one
 * shared check that refuses resolved alerts, so neither route can reopen one or overwrite its
 * notes.
 */
import { choiceOf, recordOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { Refusal } from '../../ground/refusal'
import { SYSTEM_ALERTS } from '../../partners/ledger/systemAlerts'
import type { Platform } from '../../platform'
import { needColleague } from '../guard/staffRights'
import { pageWanted, type StaffCall, type StaffRoutes } from '../guard/staffRoutes'
import { needReason } from './auditWords'

const RULE = { action: 'platform.alert.update', right: 'super' } as const

/** What the platform wants a person to look at. */
export function alertRoutes(routes: StaffRoutes, platform: Platform) {
  const { records, clock } = platform
  const alerts = records.of(SYSTEM_ALERTS)

  function needUnresolved({ staff, param }: StaffCall) {
    const alert = alerts.need(param('id'))
    needColleague(platform, staff, recordOf(alert.data).userId)
    if (alert.status === 'resolved') throw new Refusal(409, text('This alert is already resolved.'))
    return alert
  }

  routes.read(
    '/alerts',
    ({ query }) => {
      // An unknown status becomes null and lists alerts of every status instead of refusing the
      // request.
      const status = choiceOf(query.text('status'), ['new', 'acknowledged', 'resolved'], null)
      const match = status ? { status } : {}
      const page = alerts.list(match, { ...pageWanted(query, 20), descending: true })
      return { data: page.map((alert) => ({ ...alert, _id: alert.id })), total: alerts.count(match) }
    },
    'super',
  )

  routes.change('POST', '/alerts/:id/acknowledge', RULE, (call) => {
    const { id, type, status } = needUnresolved(call)
    // Acknowledging twice succeeds, but keeps the first time and adds no second audit note.
    if (status === 'acknowledged') return { audit: null }
    alerts.update(id, { status: 'acknowledged', acknowledgedAt: clock.isoNow() })
    return { audit: { entityType: 'alert', entityLabel: type, summary: 'Acknowledged the alert' } }
  })

  routes.change('POST', '/alerts/:id/resolve', RULE, (call) => {
    const { id, type } = needUnresolved(call)
    // The notes are read before the update, so a request without them leaves the alert unresolved.
    const resolutionNotes = needReason(call.body, 'notes')
    alerts.update(id, { status: 'resolved', resolvedAt: clock.isoNow(), resolutionNotes })
    return { audit: { entityType: 'alert', entityLabel: type, summary: `Resolved: ${resolutionNotes}` } }
  })
}
