import { spawnSync } from 'node:child_process'
import { existsSync, readdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'

/** All files that influence the build. */
const SOURCES = ['src', 'protocol', 'public', 'scripts', 'index.html', 'vite.config.ts', 'package-lock.json']
const STAMP_FILE = '.stamp.json'

interface BuildOptions {
  /** Adds developers' pages such as `/__kit`. */
  hasDevPages: boolean
}

interface Stamp extends BuildOptions {
  startedAtMs: number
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
  const stamp: Stamp = { ...options, startedAtMs: Date.now() }
  if (!buildPages(draft, options)) {
    rmSync(draft, { recursive: true, force: true })
    if (hasBuild) console.error('\nThe build failed. HALVO_KEEP_BUILD=1 goes on with the previous one.')
    process.exit(1)
  }
  writeFileSync(join(draft, STAMP_FILE), JSON.stringify(stamp))
  // A removal that was interrupted may have left only a part of the old build.
  if (existsSync(join(folder, 'assets'))) keepAssetsOfOpenPages(folder, draft)
  rmSync(folder, { recursive: true, force: true })
  renameSync(draft, folder)
}

const readStamp = (folder: string): Stamp | null => {
  const file = join(folder, STAMP_FILE)
  return existsSync(file) ? (JSON.parse(readFileSync(file, 'utf8')) as Stamp) : null
}

/**
 * Moves the assets of the old build into the new one. People in a meeting keep their page, which
 * may only load a poll or a contract when one is shared. Assets that the old build had itself taken
 * over are removed.
 */
export function keepAssetsOfOpenPages(replaced: string, next: string): void {
  const builtAtMs = readStamp(replaced)?.startedAtMs ?? 0
  for (const name of readdirSync(join(replaced, 'assets'))) {
    const from = join(replaced, 'assets', name)
    const to = join(next, 'assets', name)
    if (!existsSync(to) && statSync(from).mtimeMs >= builtAtMs) renameSync(from, to)
  }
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
