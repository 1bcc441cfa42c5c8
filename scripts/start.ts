import { spawnSync } from 'node:child_process'
import { readdirSync, statSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { explainAndExit, runFromCommandLine } from '../local-platform/runFromCommandLine'

/** Whatever a build is made of. */
const SOURCES = ['src', 'protocol', 'public', 'scripts', 'index.html', 'vite.config.ts', 'package-lock.json']

const distFolder = resolve(process.env.HALVO_DIST || 'dist')
if (process.env.HALVO_KEEP_BUILD !== '1' && isStale(distFolder)) build()
await runFromCommandLine({ distFolder }).catch(explainAndExit)

function isStale(folder: string): boolean {
  const builtAtMs = statSync(join(folder, 'index.html'), { throwIfNoEntry: false })?.mtimeMs
  return builtAtMs === undefined || SOURCES.some((source) => changedAtMs(source) > builtAtMs)
}

function changedAtMs(path: string): number {
  const entry = statSync(path, { throwIfNoEntry: false })
  if (!entry?.isDirectory()) return entry?.mtimeMs ?? 0
  return Math.max(entry.mtimeMs, ...readdirSync(path).map((name) => changedAtMs(join(path, name))))
}

function build() {
  console.log('Building the web application …')
  const vite = resolve('node_modules/vite/bin/vite.js')
  const { status } = spawnSync(process.execPath, [vite, 'build', '--logLevel', 'warn'], { stdio: 'inherit' })
  if (status !== 0) process.exit(status ?? 1)
}
