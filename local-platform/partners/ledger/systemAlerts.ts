import type { AnyRecord } from '@protocol/fields'
import { USERS } from '../../accounts/users/users'
import { letter } from '../../ground/letters'
import { containing, oneOf } from '../../ground/storage/conditions'
import { recordKind, type Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import type { StoredFile } from '../../services/files/fileStore'
import { listStaffWith } from '../../staff/guard/staffRights'
import type { Books } from './ledger'

/** Something that staff must check: a problem with money, or a deletion that didn't finish. */
interface SystemAlert {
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

/** Raises an alert that names its user. Returns null, and tells nobody, if staff have not resolved the same alert yet. */
export function alertAbout(
  books: Books,
  userId: string | null,
  type: string,
  what: string,
  data: AnyRecord = {},
) {
  const user = books.records.of(USERS).get(userId ?? '')
  if (!user) return null
  const message = `${user.name} (${user.email}): ${what}`
  if (books.records.of(SYSTEM_ALERTS).find({ status: oneOf(['new', 'acknowledged']), message })) return null
  return raiseAlert(books, { type, message, data: { ...data, userId } })
}

/** Closes some of the alerts that name an id, because staff can't do anything about them any more. */
function endAlerts(
  { records, clock }: Books,
  id: string,
  isOver: (alert: SystemAlert) => boolean,
  resolutionNotes: string,
) {
  const alerts = records.of(SYSTEM_ALERTS)
  const open = alerts.list({ status: oneOf(['new', 'acknowledged']), data: containing(id) })
  for (const alert of open.filter(isOver))
    alerts.update(alert.id, { status: 'resolved', resolvedAt: clock.isoNow(), resolutionNotes })
}

/** Closes the alerts about a payout, or about all payouts of a user. */
export const endPayoutAlerts = (books: Books, id: string, resolutionNotes: string) =>
  endAlerts(books, id, ({ data }) => Boolean(data.payoutId), resolutionNotes)

/** Closes the alert about an account that could not be deleted at first. */
export const endDeletionAlerts = (books: Books, userId: string) =>
  endAlerts(books, userId, ({ type }) => type === 'account_deletion_stalled', 'The account was deleted.')

/**
 * Staff get a mail, because a deletion that somebody has requested must not wait until they open
 * the console.
 */
function mailOperators(platform: Platform, { id, data }: Stored<SystemAlert>) {
  const { records, outbox, clock } = platform
  const operators = listStaffWith(platform, 'super')
  for (const { email } of operators)
    outbox.send(
      letter({
        to: email,
        subject: 'A deletion did not finish',
        lines: [
          'A file or an account that was to be deleted is still there. The console shows it under Alerts.',
        ],
      }),
    )
  const outcome = operators.length > 0 && { notificationSentAt: clock.isoNow() }
  records.of(SYSTEM_ALERTS).update(id, { data: { ...data, ...outcome } })
}

/**
 * Mails staff about failed deletions that couldn't be reported before, because there was nobody to
 * mail.
 */
export function mailLateOperators(platform: Platform) {
  const open = platform.records.of(SYSTEM_ALERTS).list({ status: oneOf(['new', 'acknowledged']) })
  for (const alert of open)
    if (alert.data.error && !alert.data.notificationSentAt) mailOperators(platform, alert)
}

/**
 * Runs a deletion that may fail on the disk. Staff are alerted then. Returns whether everything was
 * deleted.
 */
export function deleteOrAlert(
  platform: Platform,
  userId: string | null,
  { type, what, data }: Pick<SystemAlert, 'type'> & { what: string; data?: AnyRecord },
  work: () => void,
): boolean {
  try {
    work()
    return true
  } catch (error) {
    console.error(what, error)
    const alert = alertAbout(platform, userId, type, what, { ...data, error: String(error) })
    if (alert) mailOperators(platform, alert)
    return false
  }
}

/** Deletes a file that nothing refers to any more. */
export function removeFile(platform: Platform, file: Stored<StoredFile>) {
  const what = `The deleted file “${file.name}” is still on the disk.`
  const alert = { type: 'storage_deletion_blocked', what, data: { cleanupId: file.id } }
  platform.files.remove(file, (erase) => void deleteOrAlert(platform, file.ownerId, alert, erase))
}
