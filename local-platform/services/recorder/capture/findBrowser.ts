import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'
import { text } from '@/lib/language/text'

const NAMES = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome']

/** On macOS and Windows a browser is not on the PATH. */
const USUAL_PLACES = [
  '/Applications/Chromium.app/Contents/MacOS/Chromium',
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  String.raw`C:\Program Files\Google\Chrome\Application\chrome.exe`,
]

/** Shown to hosts if this server can't capture rooms. */
export const NO_BROWSER_MESSAGE = text(
  'Recording and streaming need Chromium on the server. Install the package "chromium", or set CHROMIUM_PATH to the program.',
)

/** Whether a program can be run from this path. */
export function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}

/** The first of these programs that is on the PATH. */
export function onPath(names = NAMES): string | undefined {
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean)
  return names.flatMap((name) => folders.map((folder) => join(folder, name))).find(isExecutable)
}

/**
 * The browser that captures rooms: the one in `CHROMIUM_PATH`, or else an installed one. The
 * headless build, which is often used for tests, doesn't work, because it can't capture a tab.
 */
export function findBrowser(): string | undefined {
  const wanted = process.env.CHROMIUM_PATH
  if (wanted && !/headless[-_]shell/i.test(wanted)) return [wanted].find(isExecutable)
  return onPath() ?? USUAL_PLACES.find(isExecutable)
}
