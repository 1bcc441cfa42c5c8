import { completeSettings, type BuildSettings } from '@protocol/buildSettings'
import { createChannels } from './channels/createChannels'
import { registerIpcHandlers } from './channels/registerIpcHandlers'
import { createAppState } from './commands/createAppState'
import { createCommandRunner } from './commands/createCommandRunner'
import { createDesktopZoom } from './commands/createDesktopZoom'
import { createLiveSessions } from './commands/createLiveSessions'
import { createAddresses } from './policies/addresses'
import { configureSession } from './policies/configureSession'
import { createExternalOpener } from './policies/openExternalUrl'
import { readModes } from './readModes'
import type { Runtime } from './runtime/Runtime'
import { declareAppScheme, findLoopbackApi, registerAppProtocol } from './scheme/registerAppProtocol'
import { createScreenShares } from './screen-share/createScreenShares'
import { registerSecurityCheck } from './security-check/registerSecurityCheck'
import { locateShellFiles } from './shellFiles'
import { createLateUpdates } from './updates/createLateUpdates'
import { createStudioWindows } from './windows/createStudioWindows'
import { createWindowOpener } from './windows/createWindowOpener'

/** Groups the app's windows and notifications on the Windows task bar; the installer uses the same name. */
const WINDOWS_APP_ID = 'example.halvo.studio'

export interface ShellOptions {
  /** Where the built shell lies: its pages and bridges. */
  folder: string
  /** The web build, when it does not lie beside the shell's folder. */
  distDir?: string
  env: NodeJS.ProcessEnv
  /** Settings of this build, on top of the shipped ones. */
  settings?: BuildSettings
}

/** Starts the desktop shell; resolves when its first window is open and everything else is in place. */
export async function startShell(runtime: Runtime, options: ShellOptions): Promise<void> {
  const { app, platform } = runtime
  const modes = readModes(runtime, options.env)
  if (modes.remoteDebuggingPort !== null) {
    app.commandLine.appendSwitch('remote-debugging-port', modes.remoteDebuggingPort)
  }
  if (platform === 'win32') app.setAppUserModelId(WINDOWS_APP_ID)
  declareAppScheme(runtime)
  app.on('window-all-closed', () => {
    if (!modes.isMac) app.quit()
  })
  await app.whenReady()
  await openShell(runtime, options, modes)
}

async function openShell(
  runtime: Runtime,
  { folder, distDir, settings: ownSettings }: ShellOptions,
  modes: ReturnType<typeof readModes>,
): Promise<void> {
  const settings = completeSettings(ownSettings)
  const files = locateShellFiles(folder, modes.isDev, distDir)
  const addresses = createAddresses(modes)
  const openExternalUrl = createExternalOpener(runtime, addresses)
  const channels = createChannels(runtime)
  const liveSessions = createLiveSessions()
  const updates = createLateUpdates()
  const screenShares = createScreenShares(runtime)
  const windows = createStudioWindows({ runtime, files, addresses, liveSessions })
  const zoom = createDesktopZoom(runtime, windows, () => appState.broadcastDesktopAppState())
  const appState = createAppState({
    runtime,
    windows,
    getZoomFactor: zoom.getZoomFactor,
    getUpdateStatus: updates.getStatus,
  })
  const runDesktopCommand = createCommandRunner({ runtime, zoom, liveSessions, updates })
  const services = {
    runtime,
    modes,
    files,
    settings,
    addresses,
    channels,
    windows,
    zoom,
    liveSessions,
    screenShares,
    appState,
    updates,
    openExternalUrl,
    runDesktopCommand,
  }
  const createWindow = createWindowOpener(services)

  // The zoom is restored first, so that the strips show it from the start. Pages only load after
  // all policies are set.
  zoom.restoreDesktopZoom()
  zoom.showDesktopZoom()
  registerAppProtocol(runtime, files.distDir, settings)
  configureSession({
    ...services,
    isStudioPage: (pageId) => windows.allStudioWindows().some(({ contents }) => contents.id === pageId),
    hasLoopbackApi: findLoopbackApi(settings) !== undefined,
  })
  registerIpcHandlers(channels, services)
  registerSecurityCheck({ ...services, findAppWindow: windows.findAppWindow })
  windows.registerChromeIpc(channels, runDesktopCommand)
  if (!modes.isMac) runtime.setMenu(null)
  createWindow()
  runtime.app.on('activate', () => {
    if (runtime.allWindows().length === 0) createWindow()
    void updates.checkForDesktopUpdates({ reason: 'focus' })
  })

  // Everything that isn't needed at once is loaded after the first window.
  if (modes.isMac) {
    const { buildMacMenu } = await import('./commands/buildMacMenu')
    runtime.setMenu(buildMacMenu(runtime, windows, runDesktopCommand))
  }
  const { createUpdates } = await import('./updates/createUpdates')
  const loaded = createUpdates({
    ...services,
    createWindow,
    onStatusChange: appState.broadcastDesktopAppState,
  })
  updates.use(loaded)
  await loaded.configureAutoUpdater()
}
