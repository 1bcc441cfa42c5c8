import type { BaseWindow, MessageBoxOptions } from 'electron'
import type { LiveSessions } from '../commands/createLiveSessions'
import type { Runtime } from '../runtime/Runtime'
import { getUpdateVersionLabel, logUpdateError, type UpdateInfo } from './updateLog'

/** Lets the way out of a meeting settle before the question comes. */
const UPDATE_PROMPT_AFTER_SESSION_MS = 3_000
const RESTART = 0
const LATER = 1

/** Offers the restart once for each download, and never while anybody is in a meeting. */
export function createInstallPrompt(runtime: Runtime, liveSessions: LiveSessions, install: () => void) {
  let pendingUpdateInfo: UpdateInfo | null = null
  let stopTimer: (() => void) | null = null
  let installPromptShown = false

  function hold(): void {
    stopTimer?.()
    stopTimer = null
  }

  function offerPendingUpdate(): void {
    if (!pendingUpdateInfo || stopTimer || liveSessions.isLiveSessionOpen()) return
    stopTimer = runtime.clock.after(UPDATE_PROMPT_AFTER_SESSION_MS, () => {
      const info = pendingUpdateInfo
      drop()
      if (info) void promptToInstallDownloadedUpdate(info)
    })
  }

  async function promptToInstallDownloadedUpdate(info: UpdateInfo): Promise<void> {
    try {
      if (!(await askToRestart(runtime, info))) return
    } catch (error) {
      return logUpdateError('failed to show install prompt', error)
    }
    // A meeting may have begun while the question stood there.
    if (!liveSessions.isLiveSessionOpen()) return install()
    pendingUpdateInfo = info
  }

  function drop(): void {
    hold()
    pendingUpdateInfo = null
  }

  return {
    offerPendingUpdate,
    /** Delays the question until after the meeting. */
    hold,
    drop,
    /** The next download gets a question of its own. */
    reset(): void {
      drop()
      installPromptShown = false
    },
    schedule(info: UpdateInfo): void {
      if (installPromptShown) return
      installPromptShown = true
      pendingUpdateInfo = info
      offerPendingUpdate()
    },
  }
}

async function askToRestart(runtime: Runtime, info: UpdateInfo): Promise<boolean> {
  const options: MessageBoxOptions = {
    type: 'info',
    buttons: ['Restart and update', 'Later'],
    defaultId: RESTART,
    cancelId: LATER,
    title: 'Halvo Studio update ready',
    message: `Halvo Studio ${getUpdateVersionLabel(info)} is ready to install.`,
    detail: 'Restart now to install it, or keep working and the update will install when you close the app.',
  }
  const parent = runtime.focusedWindow() ?? runtime.allWindows().find((win) => !win.isDestroyed())
  const { response } = await (parent
    ? runtime.dialog.showMessageBox(parent as BaseWindow, options)
    : runtime.dialog.showMessageBox(options))
  return response === RESTART
}
