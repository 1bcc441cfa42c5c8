/*
 * Drives the updater from a first delayed check to an installed version and holds the one status
 * that the rest of the shell reads. A check that finds a version starts its download. The finished
 * download is staged first on macOS and is ready at once elsewhere, and then the install prompt is
 * scheduled. Live sessions steer this from outside: a report of one holds the prompt, and its end
 * releases the prompt and runs a check that was put off. Until configureAutoUpdater has stored an
 * updater, checks and installs return without doing anything.
 */
import type { DesktopUpdateStatus } from '@/lib/platform/desktopBridge'
import type { LiveSessions } from '../commands/createLiveSessions'
import type { AppAddresses } from '../policies/addresses'
import type { ShellModes } from '../readModes'
import type { Runtime, Updater } from '../runtime/Runtime'
import type { ShellFiles } from '../shellFiles'
import type { StudioWindows } from '../windows/createStudioWindows'
import type { CreateWindow } from '../windows/createWindowOpener'
import { isSignedMacApp } from './codeSignature'
import { createInstallPrompt } from './createInstallPrompt'
import { createMacStaging } from './createMacStaging'
import { createRestart } from './createRestart'
import { isCheckDue, UPDATE_CHECK_STARTUP_DELAY_MS } from './isCheckDue'
import type { UpdateCheckReason, UpdateControls } from './UpdateControls'
import {
  getUpdateVersionLabel,
  logUpdate,
  logUpdateError,
  UPDATER_LOGGER,
  type UpdateInfo,
} from './updateLog'

const UPDATE_CHECK_INTERVAL_MS = 4 * 60 * 60 * 1000
/**
 * In these phases no check is needed: there is no updater, or an update is being handled or is
 * ready.
 */
const BUSY_PHASES: readonly DesktopUpdateStatus['phase'][] = [
  'unavailable',
  'checking',
  'downloading',
  'ready',
]

interface UpdateServices {
  runtime: Runtime
  modes: ShellModes
  files: ShellFiles
  addresses: AppAddresses
  windows: StudioWindows
  liveSessions: LiveSessions
  createWindow: CreateWindow
  /**
   * Runs after the new status is stored, so a listener that calls getStatus already sees it.
   */
  onStatusChange: () => void
}

/**
 * Keeps the installed app up to date without disturbing anybody. During a meeting nothing is
 * checked or downloaded in the background, and each page can refuse the restart.
 */
export function createUpdates(services: UpdateServices) {
  const { runtime, modes, addresses, windows, liveSessions } = services
  const { clock } = runtime
  let updateStatus: DesktopUpdateStatus = { phase: 'idle' }
  let updater: Updater | null = null
  // A first check on focus counts its waiting time from here.
  let updaterReadyAt = 0
  // Set only while the setup runs. A check awaits it, so one that is asked early is decided when
  // the setup has ended.
  let autoUpdaterInitPromise: Promise<void> | null = null
  // Covers the question to the feed, not the download that follows; there the phase 'downloading'
  // keeps other checks away.
  let updateCheckInFlight = false
  // 0 means that no check has counted yet. A check that a meeting puts off leaves this unchanged.
  let lastUpdateCheckAt = 0
  let deferredUpdateAfterSession = false

  // The callbacks here are function declarations further down. They are hoisted, so they can be
  // passed before they appear.
  const prompt = createInstallPrompt(runtime, liveSessions, () => void installDownloadedUpdate())
  const staging = createMacStaging(runtime, { onStaged: markUpdateReady, onFailure: handleUpdateFailure })
  const restart = createRestart({ ...services, showDesktopSettings, onFailed: rememberFailedInstall })

  function setUpdateStatus(next: DesktopUpdateStatus): void {
    updateStatus = next
    services.onStatusChange()
  }

  function clearPendingUpdate(): void {
    prompt.reset()
    staging.drop()
  }

  function handleUpdateFailure(context: string, error: unknown): void {
    logUpdateError(context, error)
    // The windows come back by themselves when the installer does not take over.
    if (restart.isRunning()) return
    clearPendingUpdate()
    setUpdateStatus({ phase: 'error' })
  }

  // 'update-downloaded' leads here directly except on macOS, where staging calls it through
  // onStaged.
  function markUpdateReady(info: UpdateInfo): void {
    staging.drop()
    setUpdateStatus({ phase: 'ready', version: info.version ?? '' })
    prompt.schedule(info)
  }

  async function configureAutoUpdater(): Promise<void> {
    if (!modes.shouldCheckForUpdates) {
      // 'dev' wins when both apply: an app run from its sources with updates switched off reports
      // 'dev'.
      return setUpdateStatus({ phase: 'unavailable', reason: modes.isDev ? 'dev' : 'off' })
    }
    // Stored before it is awaited, so that a check asked meanwhile can wait for the same setup.
    // The catch turns a failure into a status, so such a check doesn't fail with it.
    autoUpdaterInitPromise = setUp().catch((error: unknown) => {
      logUpdateError('updater initialization failed', error)
      setUpdateStatus({ phase: 'unavailable', reason: 'off' })
    })
    await autoUpdaterInitPromise
    autoUpdaterInitPromise = null
  }

  // Each early return leaves updater null, which is what keeps later checks and installs from
  // running.
  async function setUp(): Promise<void> {
    const loaded = await runtime.loadUpdater().catch((error: unknown) => {
      logUpdateError('Automatic updates are disabled because the updater is not available', error)
      return null
    })
    if (!loaded) return setUpdateStatus({ phase: 'unavailable', reason: 'off' })
    // This is asked on every platform, so isSignedMacApp has to answer true outside macOS for
    // updates to work there.
    if (!(await isSignedMacApp(runtime))) {
      logUpdate('macOS automatic updates are skipped for unsigned or ad-hoc builds.')
      return setUpdateStatus({ phase: 'unavailable', reason: 'unsigned' })
    }
    // Whether to download is decided after each check, by who is live at that moment.
    loaded.autoDownload = false
    loaded.autoInstallOnAppQuit = true
    loaded.allowPrerelease = false
    loaded.logger = UPDATER_LOGGER
    // The listeners come before updater is set, because from then on a check can start and send
    // events.
    subscribe(loaded)
    updater = loaded
    updaterReadyAt = clock.now()
    const check = (reason: UpdateCheckReason) => () => void checkForDesktopUpdates({ reason })
    clock.after(UPDATE_CHECK_STARTUP_DELAY_MS, check('startup'), { holdsProcess: false })
    // The tick still passes through isCheckDue. If a return to the app caused a check one minute
    // before, this tick is skipped and the next one comes four hours later.
    clock.every(UPDATE_CHECK_INTERVAL_MS, check('interval'), { holdsProcess: false })
  }

  function subscribe(source: Updater): void {
    source.on('checking-for-update', () => {
      logUpdate('Checking for desktop updates.')
      setUpdateStatus({ phase: 'checking' })
    })
    source.on('update-available', (info) => logUpdate(`Update available: ${getUpdateVersionLabel(info)}.`))
    source.on('update-not-available', (info) => {
      logUpdate(`No update available. Current feed version: ${getUpdateVersionLabel(info)}.`)
      // 'current' is not a busy phase, so later checks can run from here.
      setUpdateStatus({ phase: 'current', checkedAt: clock.now() })
    })
    source.on('download-progress', ({ percent }) => showProgress(percent))
    source.on('update-downloaded', (info) => {
      logUpdate(`Update downloaded: ${getUpdateVersionLabel(info)}.`)
      if (!modes.isMac) return markUpdateReady(info)
      staging.stage(info)
      // Still 'downloading', at 100 percent. Only onStaged makes it ready, and until then this
      // phase keeps further checks away.
      setUpdateStatus({ phase: 'downloading', version: info.version ?? '', percent: 100 })
    })
    source.on('error', (error) => handleUpdateFailure('updater error', error))
  }

  // Pushes a status only when the whole percent changes. After 0, the values 41.2, 41.7 and 41.96
  // give 41, 41 and 42, because 41.96 is first rounded to 42.0; that makes two pushes. A value
  // that is not finite counts as 0.
  function showProgress(percent: number): void {
    const shown = Number.isFinite(percent) ? percent.toFixed(1) : '0.0'
    logUpdate(`Downloading update: ${shown}%.`)
    const whole = Math.floor(Number(shown))
    if (updateStatus.phase !== 'downloading' || updateStatus.percent === whole) return
    setUpdateStatus({ ...updateStatus, percent: whole })
  }

  // A manual check passes over the meeting, the failed install and the cooldowns, but not over a
  // running check, restart or staging, nor over a busy phase.
  function mayCheck(reason: UpdateCheckReason): boolean {
    if (updateCheckInFlight || restart.isRunning() || staging.isStaging()) return false
    if (BUSY_PHASES.includes(updateStatus.phase)) return false
    if (reason === 'manual') return true
    // This matters for the phase 'error' after a failed install on macOS; a failed install in
    // 'ready' has already been stopped as busy.
    const hasFailedInstall = 'installFailed' in updateStatus && updateStatus.installFailed === true
    if (liveSessions.isLiveSessionOpen() || hasFailedInstall) return false
    return isCheckDue(reason, {
      nowMs: clock.now(),
      lastCheckAtMs: lastUpdateCheckAt,
      readyAtMs: updaterReadyAt,
    })
  }

  async function checkForDesktopUpdates({ reason = 'manual' }: { reason?: UpdateCheckReason } = {}) {
    await autoUpdaterInitPromise
    if (!updater || !mayCheck(reason)) return
    // Cleared before the check. Otherwise a deferred check that fails would be started again at
    // once by the finally block, over and over.
    if (reason === 'deferred') deferredUpdateAfterSession = false
    // Nothing is awaited between mayCheck and this line, so two callers can't both get through.
    updateCheckInFlight = true
    try {
      await lookForUpdate(updater, reason)
    } catch (error) {
      // A failure counts for the cooldowns too, so an app without a connection doesn't try again
      // at every return to it.
      lastUpdateCheckAt = clock.now()
      handleUpdateFailure('update check failed', error)
    } finally {
      updateCheckInFlight = false
      // A meeting may have ended during this check, when its own call was turned away by
      // updateCheckInFlight. So this must come after that is cleared.
      checkAfterSession()
    }
  }

  async function lookForUpdate(source: Updater, reason: UpdateCheckReason): Promise<void> {
    const result = await source.checkForUpdates()
    if (!result) return
    // A meeting may have begun while the feed was asked.
    if (result.isUpdateAvailable && reason !== 'manual' && liveSessions.isLiveSessionOpen()) {
      deferredUpdateAfterSession = true
      // 'checking' is a busy phase and would block the deferred check; 'idle' lets it through.
      return setUpdateStatus({ phase: 'idle' })
    }
    // A manual check that gets here during a meeting also settles an earlier one that was put off.
    deferredUpdateAfterSession = false
    lastUpdateCheckAt = clock.now()
    if (!result.isUpdateAvailable) return
    clearPendingUpdate()
    setUpdateStatus({ phase: 'downloading', version: result.updateInfo.version ?? '', percent: 0 })
    // Not awaited, so the check ends while the download goes on.
    source.downloadUpdate().catch((error: unknown) => {
      // The updater can report the same failure through its 'error' event first. The phase has
      // then changed, and the failure is not handled twice.
      if (updateStatus.phase === 'downloading') handleUpdateFailure('update download failed', error)
    })
  }

  // With no Studio window open the flag stays set, and a later call can still use it.
  function checkAfterSession(): void {
    const isFree = !liveSessions.isLiveSessionOpen() && windows.allStudioWindows().length > 0
    if (deferredUpdateAfterSession && isFree) void checkForDesktopUpdates({ reason: 'deferred' })
  }

  liveSessions.onReport((active) => {
    if (active) return prompt.hold()
    prompt.offerPendingUpdate()
    checkAfterSession()
  })

  async function installDownloadedUpdate(): Promise<void> {
    if (!updater || updateStatus.phase !== 'ready' || restart.isRunning()) return
    prompt.drop()
    await restart.run(updater)
  }

  /** macOS can't install the same download again; elsewhere the person may try once more. */
  function rememberFailedInstall(): void {
    if (modes.isMac) {
      clearPendingUpdate()
      // 'error' is not a busy phase, but installFailed stops automatic checks. Only a manual one
      // can fetch the version again.
      setUpdateStatus({ phase: 'error', installFailed: true })
    } else if (updateStatus.phase === 'ready') setUpdateStatus({ ...updateStatus, installFailed: true })
  }

  function showDesktopSettings(): void {
    const address = `${addresses.getAppOrigin()}/Dashboard?tab=desktop`
    const open = windows.allStudioWindows()
    // Without an open window a new one gets the address, and the loop below has nothing to do.
    // Otherwise every open window loads it.
    if (open.length === 0) services.createWindow(address)
    for (const { contents } of open) contents.loadURL(address).catch(() => {})
  }

  const controls: UpdateControls = {
    getStatus: () => updateStatus,
    checkForDesktopUpdates,
    installDownloadedUpdate,
  }
  return { ...controls, configureAutoUpdater }
}
