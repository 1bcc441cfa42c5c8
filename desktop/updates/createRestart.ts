import type { Page, Runtime, Updater } from '../runtime/Runtime'
import type { ShellFiles } from '../shellFiles'
import type { StudioWindows } from '../windows/createStudioWindows'
import { logUpdateError } from './updateLog'

const INSTALLER_TAKEOVER_MS = 60_000

interface RestartServices {
  runtime: Runtime
  files: ShellFiles
  windows: StudioWindows
  /** Shows the desktop settings in every window, or in a new one. */
  showDesktopSettings: () => void
  /** The installer never took over. */
  onFailed: () => void
}

/**
 * Restarts the app to install an update. All pages are left first, so that each can ask about
 * unsaved work. If the installer never starts, the windows come back.
 */
export function createRestart({ runtime, files, windows, showDesktopSettings, onFailed }: RestartServices) {
  let updateInstallRunning = false

  /** False when a page stayed; then the others are back where they were. */
  async function leaveAllPages(): Promise<boolean> {
    if (!windows.mayEndMeetings()) return false
    const pages = windows.allStudioWindows().map(({ contents }) => ({ contents, address: contents.getURL() }))
    const updatingPage = files.page('updating')
    const results = await Promise.allSettled(pages.map(({ contents }) => contents.loadFile(updatingPage)))
    if (results.every(({ status }) => status === 'fulfilled')) return true
    pages.forEach(({ contents, address }, index) => {
      if (results[index]?.status === 'fulfilled') loadAgain(contents, address)
    })
    return false
  }

  function startInstaller(updater: Updater): void {
    const bringBack = () => {
      stopWaiting()
      updater.removeListener('error', bringBack)
      if (!updateInstallRunning) return
      updateInstallRunning = false
      onFailed()
      showDesktopSettings()
    }
    const stopWaiting = runtime.clock.after(INSTALLER_TAKEOVER_MS, bringBack)
    updater.on('error', bringBack)
    try {
      updater.quitAndInstall(true, true)
    } catch (error) {
      logUpdateError('quitAndInstall failed', error)
      bringBack()
    }
  }

  return {
    isRunning: () => updateInstallRunning,
    async run(updater: Updater): Promise<void> {
      updateInstallRunning = true
      if (await leaveAllPages()) startInstaller(updater)
      else updateInstallRunning = false
    },
  }
}

function loadAgain(page: Page, address: string): void {
  // Errors are ignored, because a failed load shows its own page.
  if (!page.isDestroyed()) page.loadURL(address).catch(() => {})
}
