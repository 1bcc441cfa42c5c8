import { spawnSync } from 'node:child_process'
import { resolve } from 'node:path'
import { ensureBuild } from './ensureBuild'
import { needChromium } from './findChromium'
import { testBuildFolder } from './folders'

/** Builds the application with the developers' pages, then runs the browser tests. */
needChromium()
ensureBuild(testBuildFolder(), { hasDevPages: true })
const playwright = resolve('node_modules/@playwright/test/cli.js')
const { status } = spawnSync(process.execPath, [playwright, 'test', ...process.argv.slice(2)], {
  stdio: 'inherit',
})
process.exit(status ?? 1)
