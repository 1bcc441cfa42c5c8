import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { measureStart } from '../desktop/measureStart'
import { measureRoom } from '../local-platform/live/measureRoom'
import { startLocalPlatform } from '../local-platform/startLocalPlatform'
import { measureMedia } from './bench/measureMedia'
import { measurePages } from './bench/measurePages'
import { needChromium } from './findChromium'

/** Prints figures; people judge them. The shell should load 150 kB or less and paint within 1.8 s. */
const PAGES = ['/Login', '/SignUp', '/demo']

const chromium = needChromium()
const folder = mkdtempSync(join(tmpdir(), 'halvo-bench-'))
const distFolder = join(folder, 'dist')
const build = spawnSync('npx', ['vite', 'build', '--logLevel', 'warn'], {
  stdio: 'inherit',
  env: { ...process.env, HALVO_DIST: distFolder, HALVO_DEV_PAGES: '' },
})
if (build.status !== 0) process.exit(build.status ?? 1)

console.log(`\n${await measureStart()}`)
console.log(`\n${await measureRoom()}`)
console.log(`\n${await measureMedia()}`)

const platform = await startLocalPlatform({ port: 0, dataFolder: join(folder, 'data'), distFolder })
try {
  console.log('\nFirst visit: scripts gzipped, first paint on a slow phone')
  for (const { page, scriptKilobytes, firstPaintMs } of await measurePages(
    platform.origin,
    chromium,
    PAGES,
  )) {
    console.log(
      `  ${page.padEnd(12)} ${String(scriptKilobytes).padStart(5)} kB   ${String(firstPaintMs).padStart(5)} ms`,
    )
  }
} finally {
  await platform.close()
  rmSync(folder, { recursive: true, force: true })
}
