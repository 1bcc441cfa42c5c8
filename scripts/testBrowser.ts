import { spawnSync } from 'node:child_process'
import { resolve } from 'node:path'

import { needChromium } from './findChromium'

/** Builds the application with the pages for those who build, then lets Playwright drive it. */
function run(command: string, args: string[], extra: Record<string, string>) {
  const { status } = spawnSync(command, args, { stdio: 'inherit', env: { ...process.env, ...extra } })
  if (status !== 0) process.exit(status ?? 1)
}

const chromium = needChromium()
const dist = resolve(process.env.HALVO_DIST ?? '.tmp/test-build')
if (process.env.HALVO_KEEP_BUILD !== '1') {
  run('npx', ['vite', 'build', '--logLevel', 'warn'], { HALVO_DIST: dist, HALVO_DEV_PAGES: '1' })
}
run('npx', ['playwright', 'test', ...process.argv.slice(2)], { HALVO_DIST: dist, CHROMIUM_PATH: chromium })
