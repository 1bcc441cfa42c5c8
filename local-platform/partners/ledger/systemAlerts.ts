import type { AnyRecord } from '@protocol/fields'
import { USERS } from '../../accounts/users/users'
import { oneOf } from '../../ground/storage/conditions'
import { recordKind } from '../../ground/storage/records'
import type { Books } from './ledger'

/** Something that staff must look at: money, or a deletion that did not finish. */
export interface SystemAlert {
  type: string
  status: 'new' | 'acknowledged' | 'resolved'
  message: string
  data: AnyRecord
  acknowledgedAt?: string
  resolvedAt?: string
  resolutionNotes?: string
}

export const SYSTEM_ALERTS = recordKind<SystemAlert>('system-alert', ['status'])

export const raiseAlert = ({ records }: Books, alert: Pick<SystemAlert, 'type' | 'message' | 'data'>) =>
  records.of(SYSTEM_ALERTS).create({ ...alert, status: 'new' })

/** Raises an alert that names its user. What staff have not resolved yet is not told again. */
export function alertAbout(
  books: Books,
  userId: string | null,
  type: string,
  what: string,
  data: AnyRecord = {},
) {
  const user = books.records.of(USERS).get(userId ?? '')
  if (!user) return
  const message = `${user.name} (${user.email}): ${what}`
  if (books.records.of(SYSTEM_ALERTS).find({ status: oneOf(['new', 'acknowledged']), message })) return
  raiseAlert(books, { type, message, data: { ...data, userId } })
}

/** Does a deletion that the disk may refuse. Staff hear of a refusal; the answer says whether all is gone. */
export function deleteOrAlert(
  books: Books,
  userId: string | null,
  alert: {
    type: 'account_deletion_stalled' | 'recording_deletion_incomplete'
    what: string
    data?: AnyRecord
  },
  work: () => void,
): boolean {
  try {
    work()
    return true
  } catch (error) {
    console.error(alert.what, error)
    alertAbout(books, userId, alert.type, alert.what, { ...alert.data, error: String(error) })
    return false
  }
}
