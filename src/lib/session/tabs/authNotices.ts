import { writeStorageItem } from '@/lib/platform/storage'

/** Tabs of one browser tell each other here how a session ended. */
export const AUTH_NOTICE_KEY = 'halvo.session.notice'

export const SIGNED_OUT_NOTICE = 'signed-out'
export const SESSION_REJECTED_NOTICE = 'session-rejected'
export const ACCOUNT_DELETED_NOTICE = 'account-deleted'

const REASONS = [SIGNED_OUT_NOTICE, SESSION_REJECTED_NOTICE, ACCOUNT_DELETED_NOTICE] as const

export interface AuthNotice {
  readonly reason: (typeof REASONS)[number]
  /** Whose session ended; empty when nobody said. */
  readonly userId?: string
}

/** Tells the browser's other tabs how the session ended. */
export function broadcastAuthNotice({ reason, userId = '' }: AuthNotice): void {
  // Tabs hear of a changed value only, so two equal notices need a part that differs.
  writeStorageItem(
    'localStorage',
    AUTH_NOTICE_KEY,
    `${reason}:${Math.random().toString(36).slice(2)}:${userId}`,
  )
}

export function parseAuthNotice(value: string): AuthNotice | null {
  const [name, , userId = ''] = value.split(':')
  const reason = REASONS.find((known) => known === name)
  return reason ? { reason, userId } : null
}
