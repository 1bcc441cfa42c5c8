import {
  completeSettings,
  parseSettingsBlock,
  SETTINGS_BLOCK_ID,
  type BuildSettings,
} from '@protocol/buildSettings'

function readPageSettings(): BuildSettings {
  if (typeof document === 'undefined') return {}
  return parseSettingsBlock(document.getElementById(SETTINGS_BLOCK_ID)?.textContent)
}

/** The settings this page runs with, fixed for its life. */
export const BUILD_ENV: BuildSettings = completeSettings(readPageSettings())

/** Which web build this page runs: `id` is compared with the newest build, `commit` is shown and reported. */
export const WEB_BUILD_INFO = {
  id: BUILD_ENV.HALVO_BUILD_ID ?? '',
  commit: BUILD_ENV.HALVO_BUILD_ID ?? '',
} as const

/** Whether the interface is offered in languages other than English. */
export const INTERFACE_LOCALES_ENABLED = BUILD_ENV.INTERFACE_LOCALES === '1'
