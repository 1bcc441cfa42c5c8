import type { DesktopUpdateStatus } from '@/lib/platform/desktopBridge'

export type UpdateCheckReason = 'startup' | 'interval' | 'focus' | 'settings' | 'deferred' | 'manual'

/** What the rest of the shell asks of the updates. */
export interface UpdateControls {
  getStatus: () => DesktopUpdateStatus
  checkForDesktopUpdates: (options?: { reason?: UpdateCheckReason }) => Promise<void>
  installDownloadedUpdate: () => Promise<void>
}
