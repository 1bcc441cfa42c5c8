import type { AuditLogEntry, PlatformAdminRole } from '@protocol/staff'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { AUDIT_ENTRIES, type AuditEntry } from '../guard/auditEntries'
import { hasStaffRight } from '../guard/staffRights'
import { pageWanted, type StaffRoutes } from '../guard/staffRoutes'
import { readStats } from './readStats'

const showEntry = ({ ownerId: _, updatedAt: __, ...entry }: Stored<AuditEntry>): AuditLogEntry => entry

/** The caller's role, the platform's figures, and what staff have done. */
export function overviewRoutes(routes: StaffRoutes, platform: Platform) {
  routes.read('/role', ({ staff: { user } }): PlatformAdminRole => {
    const canWrite = hasStaffRight(user, 'write')
    return { role: user.adminRole ?? '', canWrite, canViewAccounts: canWrite }
  })

  routes.read('/stats', () => readStats(platform))

  routes.read('/audit-log', ({ query }) => {
    const entries = platform.records.of(AUDIT_ENTRIES)
    const action = query.text('action') || 'all'
    const match = action === 'all' ? {} : { action }
    const logs = entries.list(match, { ...pageWanted(query), descending: true }).map(showEntry)
    return { logs, total: entries.count(match) }
  })
}
