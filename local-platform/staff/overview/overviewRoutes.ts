/*
 * Registers three read routes for staff: one answers from the caller's own rights, one hands over
 * to readStats, and one pages through the stored audit entries in descending order.
 */
import type { AuditLogEntry, PlatformAdminRole } from '@protocol/staff'
import type { Platform } from '../../platform'
import { AUDIT_ENTRIES } from '../guard/auditEntries'
import { hasStaffRight } from '../guard/staffRights'
import { pageWanted, type StaffRoutes } from '../guard/staffRoutes'
import { readStats } from './readStats'

/** The caller's role, the platform's figures, and what staff have done. */
export function overviewRoutes(routes: StaffRoutes, platform: Platform) {
  routes.read('/role', ({ staff: { user } }): PlatformAdminRole => {
    const canWrite = hasStaffRight(user, 'write')
    return { role: user.adminRole ?? '', canWrite, canViewAccounts: canWrite }
  })

  routes.read('/stats', () => readStats(platform))

  routes.read('/audit-log', ({ query }) => {
    const entries = platform.records.of(AUDIT_ENTRIES)
    // An empty action counts as 'all', which becomes an empty match, so the page and the total
    // both cover every entry.
    const action = query.text('action') || 'all'
    const match = action === 'all' ? {} : { action }
    const logs: AuditLogEntry[] = entries.list(match, { ...pageWanted(query), descending: true })
    return { logs, total: entries.count(match) }
  })
}
