import { requestReply } from '@/lib/api/requestJson'
import { readStorageItem, removeStorageItem, writeStorageItem } from '@/lib/platform/storage'

/** How far the deletion of an account has come, as the API tells it. */
export interface AccountDeletionStatus {
  /** Deletion was accepted and runs. */
  readonly pending?: boolean
  /** The account is gone. */
  readonly completed?: boolean
  /** The session that asked was signed out on the server. */
  readonly signedOut?: boolean
  /** Deletion stopped and needs the user. */
  readonly needsAttention?: boolean
  readonly message?: string
  /** Lets the status be asked for without a session. */
  readonly deletionStatusToken?: string
}

/** Window event whose detail is an `AccountDeletionStatus`. */
export const ACCOUNT_DELETION_STATUS_EVENT = 'account-deletion-status'

export function announceAccountDeletionStatus(status: AccountDeletionStatus): void {
  window.dispatchEvent(new CustomEvent(ACCOUNT_DELETION_STATUS_EVENT, { detail: status }))
}

const STATUS_TIMEOUT_MS = 10_000

/** What became of the account behind a session token; null when nobody can say. */
export async function fetchAccountDeletionStatus(token: string): Promise<AccountDeletionStatus | null> {
  try {
    // Not through `apiRequest`: its refusals lead here.
    const { status, body } = await requestReply('/auth/account-deletion-status', {
      token,
      timeoutMs: STATUS_TIMEOUT_MS,
    })
    return status < 300 ? body : null
  } catch {
    return null
  }
}

const DELETED_ACCOUNTS_KEY = 'halvo.session.deletedAccounts'
const DELETION_COMPLETED_KEY = 'halvo.session.deletionCompleted'
const KEPT_ACCOUNTS = 10

function readDeletedAccounts(): string[] {
  return (readStorageItem('localStorage', DELETED_ACCOUNTS_KEY) ?? '').split(' ').filter(Boolean)
}

/** Whether this browser already knows that the user's account is gone. */
export function isAccountDeletedLocally(userId: string): boolean {
  return userId !== '' && readDeletedAccounts().includes(userId)
}

/** Remembers a deleted account for every tab, and that the sign-in page should say so once. */
export function markAccountDeleted(userId: string): void {
  if (userId) {
    const others = readDeletedAccounts().filter((known) => known !== userId)
    writeStorageItem(
      'localStorage',
      DELETED_ACCOUNTS_KEY,
      [userId, ...others].slice(0, KEPT_ACCOUNTS).join(' '),
    )
  }
  writeStorageItem('localStorage', DELETION_COMPLETED_KEY, '1')
}

/** Whether the sign-in page still has to say that the account was deleted. */
export function isAccountDeletionCompletedMarked(): boolean {
  return readStorageItem('localStorage', DELETION_COMPLETED_KEY) !== null
}

export function clearAccountDeletionCompletedMark(): void {
  removeStorageItem('localStorage', DELETION_COMPLETED_KEY)
}
