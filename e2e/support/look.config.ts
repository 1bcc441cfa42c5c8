import { mkdirSync } from 'node:fs'
import { resolve } from 'node:path'
import { defineConfig } from '@playwright/test'
import tests from '../../playwright.config'
import type { TestOptions, WorkerOptions } from './test'

const scripts = resolve('.tmp/looks')
mkdirSync(scripts, { recursive: true })

/** `npm run look`: the tour, and throw-away scripts in `.tmp/looks/` that take screenshots, with full seed data. */
export default defineConfig<TestOptions, WorkerOptions>({
  ...tests,
  projects: [
    { name: 'scripts', testDir: scripts },
    { name: 'screens', testDir: resolve('e2e/support/tour'), testMatch: 'tour.look.ts' },
  ],
  workers: 1,
  retries: 0,
  timeout: 120_000,
  reporter: 'list',
  use: {
    ...tests.use,
    actionTimeout: 15_000,
    equipment: 'sized',
    seed: 'checks',
    settings: { STUDIO_SIGNUP_DISABLED: '' },
  },
})
