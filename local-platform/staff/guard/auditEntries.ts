import type { AuditAction } from '@protocol/staff'
import { recordKind } from '../../ground/storage/records'

/** What a change was done to, and what was done, in words for the audit log. */
export interface AuditNote {
  /** "user", "announcement", "payout", … */
  entityType: string
  entityLabel: string
  summary: string
  /** The action, if one route has several. */
  action?: AuditAction
}

/** Belongs to no account, so that it outlives both the staff member and the customer. */
export interface AuditEntry extends Omit<AuditNote, 'action'> {
  /** A key such as "platform.user.force_logout". */
  action: string
  actor: { id: string; name: string; email: string } | null
  ip: string
}

export const AUDIT_ENTRIES = recordKind<AuditEntry>('audit-entry', ['action'])
