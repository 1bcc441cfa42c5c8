import type { DesktopUpdateStatus } from '@/lib/platform/desktopBridge'

export type UpdateCheckReason = 'startup' | 'interval' | 'focus' | 'settings' | 'deferred' | 'manual'

/** The functions of the updates that other parts of the shell use. */
export interface UpdateControls {
  getStatus: () => DesktopUpdateStatus
  checkForDesktopUpdates: (options?: { reason?: UpdateCheckReason }) => Promise<void>
  installDownloadedUpdate: () => Promise<void>
}
