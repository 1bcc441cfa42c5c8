import { canPresentRole, isManagerRole, type PermissionRole } from '@protocol/roles'
import type { HostControls } from '@protocol/room/records'
import { text } from '@/lib/language/text'

/** Why the host's controls keep somebody from writing, as a sentence to translate; null when they may write. */
export function chatBlockOf(
  role: PermissionRole,
  { chatDisabledForAll, allowGuestChat }: Pick<HostControls, 'chatDisabledForAll' | 'allowGuestChat'>,
): string | null {
  if (isManagerRole(role)) return null
  if (chatDisabledForAll) return text('Chat is disabled for everyone right now.')
  return allowGuestChat || canPresentRole(role) ? null : text('Chat is disabled by the host.')
}
