import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { isExecutable, onPath } from '../local-platform/services/recorder/capture/findBrowser'

const SHELL_NAMES = ['chromium-headless-shell', 'chrome-headless-shell']

/** On a fresh Debian machine the tests bring their own browser; emoji need a font of their own. */
function installOnDebian() {
  const isRoot = process.getuid?.() === 0
  if (!isRoot || !existsSync('/etc/debian_version')) return
  console.log('No Chromium here: installing the package chromium.')
  const environment = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  spawnSync('apt-get', ['update', '-q'], { stdio: 'ignore', env: environment })
  const install = (packages: string[], errors: 'inherit' | 'ignore') =>
    // Another script may be installing the same.
    spawnSync('apt-get', ['install', '-yq', '-o', 'DPkg::Lock::Timeout=300', ...packages], {
      stdio: ['ignore', 'ignore', errors],
      env: environment,
    })
  // The result isn't checked here, because the callers search for the program afterwards.
  install(['chromium', 'fonts-noto-color-emoji'], 'inherit')
  // Older releases lack this package; the full browser then serves.
  install(['chromium-headless-shell'], 'ignore')
}

/** Finds the browser for tests, benchmarks and the desktop shell's replacement runtime. */
export function findChromium(): string {
  const wanted = process.env.CHROMIUM_PATH
  if (wanted) {
    if (isExecutable(wanted)) return wanted
    throw new Error(`CHROMIUM_PATH names no program that can be run: ${wanted}`)
  }
  const found = onPath()
  if (found) return found
  installOnDebian()
  const installed = onPath()
  if (installed) return installed
  throw new Error('This needs Chromium: install it, or set CHROMIUM_PATH to the program.')
}

/** Chromium without its windows, which costs a fraction; the full one where it is missing or another is asked for. */
export function findHeadlessShell(): string {
  const full = findChromium()
  return process.env.CHROMIUM_PATH ? full : (onPath(SHELL_NAMES) ?? full)
}

/** Like `findChromium`, but ends the script with a sentence if there is no browser. */
export function needChromium(): string {
  try {
    return findChromium()
  } catch (error) {
    console.error(error instanceof Error ? error.message : error)
    process.exit(1)
  }
}
