/*
 * Starts the shell with the real Electron runtime, the folder of the running module, the
 * environment and the built-in settings; a failed start is logged, marks the process as failed and
 * quits.
 */
import { dirname } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { BuildSettings } from '@protocol/buildSettings'
import { electronRuntime } from './runtime/electronRuntime'
import { startShell } from './startShell'

/** Written in when the shell is built. */
declare const __SHELL_SETTINGS__: BuildSettings

startShell(electronRuntime, {
  folder: dirname(fileURLToPath(import.meta.url)),
  env: process.env,
  settings: __SHELL_SETTINGS__,
}).catch((error: unknown) => {
  console.error('[desktop] The shell could not start:', error)
  process.exitCode = 1
  electronRuntime.app.quit()
})
