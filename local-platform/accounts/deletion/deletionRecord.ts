import { recordKind } from '../../ground/storage/records'
import type { Platform } from '../../platform'

export interface Deletion {
  userId: string
  isCompleted: boolean
  isByStaff?: boolean
  /**
   * Everybody who deals with the account was told of its deletion. Records that they must keep no
   * longer belong to it.
   */
  isTold?: true
  /** With this token the page can ask for the progress after all sign-ins have ended. */
  statusToken: string
}

export const DELETIONS = recordKind<Deletion>('account-deletion', ['userId', 'statusToken', 'isCompleted'])

export const describeDeletion = (deletion: Deletion | null) =>
  deletion && {
    pending: !deletion.isCompleted,
    completed: deletion.isCompleted,
    deletionStatusToken: deletion.statusToken,
  }

/** The accounts that are being deleted: their records are still there, but they count no more. */
export const listUsersInDeletion = ({ records }: Pick<Platform, 'records'>): string[] =>
  records
    .of(DELETIONS)
    .list({ isCompleted: false })
    .map(({ userId }) => userId)

/** How far the deletion of an account is, or null when nobody has asked for one. */
export const deletionOf = ({ records }: Pick<Platform, 'records'>, userId: string) =>
  describeDeletion(records.of(DELETIONS).find({ userId }))
