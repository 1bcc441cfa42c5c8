import type { Runtime } from './runtime/Runtime'

const DEFAULT_DEV_SERVER_URL = 'http://127.0.0.1:3000'
const DEFAULT_DEBUGGING_PORT = '9222'

/** How this start of the shell runs; fixed for the life of the process. */
export interface ShellModes {
  /** Runs from its sources rather than as an installed package. */
  isDev: boolean
  isMac: boolean
  shouldOpenDevTools: boolean
  shouldLogDiagnostics: boolean
  hasUpdateKillSwitch: boolean
  shouldCheckForUpdates: boolean
  /** What an unpackaged shell loads; an installed app never uses it. */
  devServerUrl: string
  /** None in an installed app. */
  remoteDebuggingPort: string | null
}

export function readModes({ app, platform }: Runtime, env: NodeJS.ProcessEnv): ShellModes {
  const isDev = !app.isPackaged
  const hasUpdateKillSwitch = env.HALVO_DESKTOP_UPDATES === 'off'
  const debuggingPort = env.HALVO_DESKTOP_REMOTE_DEBUGGING_PORT || DEFAULT_DEBUGGING_PORT
  return {
    isDev,
    isMac: platform === 'darwin',
    shouldOpenDevTools: isDev || env.HALVO_DESKTOP_OPEN_DEVTOOLS === '1',
    shouldLogDiagnostics: isDev || env.HALVO_DESKTOP_DIAGNOSTICS === '1',
    hasUpdateKillSwitch,
    shouldCheckForUpdates: !isDev && !hasUpdateKillSwitch,
    devServerUrl: env.HALVO_DESKTOP_DEV_URL || DEFAULT_DEV_SERVER_URL,
    remoteDebuggingPort: isDev && debuggingPort !== '0' ? debuggingPort : null,
  }
}
