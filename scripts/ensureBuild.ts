import { spawnSync } from 'node:child_process'
import { existsSync, readdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'

/** All files that influence the build. */
const SOURCES = ['src', 'protocol', 'public', 'scripts', 'index.html', 'vite.config.ts', 'package-lock.json']
const STAMP_FILE = '.stamp.json'
/** Longer than any meeting lasts. */
const OPEN_PAGES_MS = 24 * 3_600_000

interface BuildOptions {
  /** Adds developers' pages such as `/__kit`. */
  hasDevPages: boolean
}

interface Stamp extends BuildOptions {
  startedAtMs: number
  /** The assets that are only left of earlier builds, and when each was replaced. */
  replacedAtMs?: Record<string, number>
}

/**
 * Builds the web application into a folder unless the build there is current or `HALVO_KEEP_BUILD=1` keeps it.
 * A build that fails ends the script and leaves the previous one as it was.
 */
export function ensureBuild(folder: string, options: BuildOptions): void {
  const hasBuild = existsSync(join(folder, 'index.html'))
  if (hasBuild && isCurrent(folder, options)) return
  if (hasBuild && process.env.HALVO_KEEP_BUILD === '1') {
    console.log('Serving an old build, as HALVO_KEEP_BUILD=1 says: what has changed since is not in it.')
    return
  }
  console.log('Building the web application …')
  const draft = `${folder}.draft`
  const startedAtMs = Date.now()
  if (!buildPages(draft, options)) {
    rmSync(draft, { recursive: true, force: true })
    if (hasBuild) console.error('\nThe build failed. HALVO_KEEP_BUILD=1 goes on with the previous one.')
    process.exit(1)
  }
  // Nobody meets on a build for tests. A removal that was interrupted may have left only a part of the old build.
  const hasOpenPages = !options.hasDevPages && existsSync(join(folder, 'assets'))
  const replacedAtMs = hasOpenPages ? keepAssetsOfOpenPages(folder, draft, Date.now()) : {}
  const stamp: Stamp = { ...options, startedAtMs, replacedAtMs }
  writeFileSync(join(draft, STAMP_FILE), JSON.stringify(stamp))
  rmSync(folder, { recursive: true, force: true })
  renameSync(draft, folder)
}

const readStamp = (folder: string): Stamp | null => {
  const file = join(folder, STAMP_FILE)
  return existsSync(file) ? (JSON.parse(readFileSync(file, 'utf8')) as Stamp) : null
}

/**
 * Moves the assets of the old build into the new one, and what it still had of builds that were
 * replaced within a day. People in a meeting keep their page, which may only load a poll or a
 * contract when one is shared. Returns when each of these assets was replaced.
 */
export function keepAssetsOfOpenPages(replaced: string, next: string, nowMs: number): Record<string, number> {
  const earlier = readStamp(replaced)?.replacedAtMs ?? {}
  const kept: Record<string, number> = {}
  for (const name of readdirSync(join(replaced, 'assets'))) {
    const { [name]: replacedAtMs = nowMs } = earlier
    const to = join(next, 'assets', name)
    if (existsSync(to) || replacedAtMs < nowMs - OPEN_PAGES_MS) continue
    renameSync(join(replaced, 'assets', name), to)
    kept[name] = replacedAtMs
  }
  return kept
}

function isCurrent(folder: string, { hasDevPages }: BuildOptions): boolean {
  const stamp = readStamp(folder)
  return stamp?.hasDevPages === hasDevPages && SOURCES.every((path) => changedAtMs(path) < stamp.startedAtMs)
}

function changedAtMs(path: string): number {
  const entry = statSync(path, { throwIfNoEntry: false })
  if (!entry?.isDirectory()) return entry?.mtimeMs ?? 0
  return Math.max(entry.mtimeMs, ...readdirSync(path).map((name) => changedAtMs(join(path, name))))
}

/** Builds the web application into a folder. Returns whether this worked. */
export function buildPages(folder: string, { hasDevPages }: BuildOptions): boolean {
  const vite = resolve('node_modules/vite/bin/vite.js')
  // Vite allows one build of a project at a time; ours go to folders of their own and may run side by side.
  const { status } = spawnSync(process.execPath, [vite, 'build', '--bypass-lock', '--logLevel', 'warn'], {
    stdio: 'inherit',
    env: { ...process.env, HALVO_DIST: folder, HALVO_DEV_PAGES: hasDevPages ? '1' : '' },
  })
  return status === 0
}
