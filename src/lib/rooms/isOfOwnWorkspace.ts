import { firstText } from '@protocol/fields'
import type { User } from '@/lib/session/user'

/**
 * Whether a room belongs to the workspace that the user works in. Anybody can invite them to run another: it is listed,
 * too, but their own sessions don't begin there, where its owner walks in and keeps the recording.
 */
export function isOfOwnWorkspace(
  room: { readonly [field: string]: unknown },
  user: User | null | undefined,
): boolean {
  const [home, owner] = [user, room].map((record) => firstText(record, 'accountId', 'account_id'))
  return !home || !owner || home === owner
}
