import { defineConfig } from '@playwright/test'
import type { TestOptions, WorkerOptions } from '../../e2e/support/test'
import tests from '../../playwright.config'

/** `npm run pictures`: takes the pictures of the README from the sample workspace. */
export default defineConfig<TestOptions, WorkerOptions>({
  ...tests,
  projects: undefined,
  testDir: '.',
  testMatch: 'readmePictures.ts',
  workers: 1,
  retries: 0,
  timeout: 400_000,
  reporter: 'list',
  expect: { timeout: 40_000 },
  use: { ...tests.use, actionTimeout: 40_000, equipment: 'sized', seed: 'sample' },
})
