import { resolve } from 'node:path'
import { defineConfig } from '@playwright/test'
import tests from '../../playwright.config'
import type { WorkerOptions } from './test'

/** `npm run look`: throw-away scripts in `.tmp/looks/` that walk somewhere and take screenshots, with full seed data. */
export default defineConfig<object, WorkerOptions>({
  ...tests,
  testDir: resolve('.tmp/looks'),
  workers: 1,
  retries: 0,
  timeout: 120_000,
  reporter: 'list',
  use: { ...tests.use, actionTimeout: 15_000, equipment: 'sized', platformOptions: { seed: 'checks' } },
})
