import { cutText } from '@protocol/fields'
import { LONGEST_REASON } from '@protocol/partners/affiliateAdmin'
import { USERS } from '../../accounts/users/users'
import type { Fields } from '../../ground/http/fields'
import type { Books } from '../../partners/ledger/ledger'
import type { AuditNote } from '../guard/auditEntries'

/** Name and address of an account; null once it is deleted. */
export function accountNameOf({ records }: Books, userId: string | null) {
  const user = records.of(USERS).get(userId ?? '')
  return user && { name: user.name, email: user.email }
}

/** The audit log's line about something of one account. */
export const auditNoteOn = (
  books: Books,
  entityType: string,
  userId: string | null,
  summary: string,
): AuditNote => ({
  entityType,
  entityLabel: accountNameOf(books, userId)?.email ?? '',
  summary,
})

/** Why staff do something; without it the request is refused. */
export const needReason = (body: Fields, name = 'reason'): string =>
  cutText(body.needText(name, 'Please provide a reason'), LONGEST_REASON)
