import type { Platform } from '../../platform'
import { recordKind } from '../../ground/storage/records'

export interface Deletion {
  userId: string
  isCompleted: boolean
  isByStaff?: boolean
  /** Whoever has to do with the account has heard that it goes, and what they have to keep is no longer its own. */
  isTold?: true
  /** Lets the page ask how far it is after the sign-ins have ended. */
  statusToken: string
}

export const DELETIONS = recordKind<Deletion>('account-deletion', ['userId', 'statusToken', 'isCompleted'])

export const describeDeletion = (deletion: Deletion | null) =>
  deletion && {
    pending: !deletion.isCompleted,
    completed: deletion.isCompleted,
    deletionStatusToken: deletion.statusToken,
  }

/** How far the deletion of an account is, or null when nobody has asked for one. */
export const deletionOf = ({ records }: Pick<Platform, 'records'>, userId: string) =>
  describeDeletion(records.of(DELETIONS).find({ userId }))
