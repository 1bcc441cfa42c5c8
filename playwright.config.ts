import { defineConfig } from '@playwright/test'
import { scratchFolder } from './scripts/folders'

/**
 * Files with tests of half a minute and more. They start first, so that no worker is left with a
 * long one at the end.
 */
const LONG_FILES =
  /[\\/](every-screen|webinar|recording|room|media|media-network|media-content|whiteboard|contract-\w+|selling|clinic|live-cards|wheel-prompter|small-content|element-library|element-console|second-factor|auction-and-leads|waiting-room|entry|wendro|compositor|desktop)\.spec\.ts$/

/**
 * These tests run up to five browsers and a recording at once. On a busy machine a correct step can
 * take long.
 */
const PATIENT = { timeout: 600_000, expect: { timeout: 60_000 }, use: { actionTimeout: 60_000 } }

export default defineConfig({
  testDir: 'e2e',
  outputDir: scratchFolder('test-results'),
  fullyParallel: true,
  forbidOnly: Boolean(process.env.CI),
  // A meeting of three people takes two to three cores. On a machine with eight, a fourth worker
  // only slows all tests.
  workers: 3,
  // On a busy machine, browsers can fail to connect to each other. The summary lists the tests that
  // needed a second try.
  retries: 1,
  timeout: 45_000,
  expect: { timeout: 10_000 },
  reporter: 'dot',
  reportSlowTests: null,
  projects: [
    { name: 'week', testMatch: 'host-week.spec.ts', ...PATIENT },
    { name: 'long', testMatch: LONG_FILES },
    { name: 'short', testIgnore: [LONG_FILES, 'host-week.spec.ts'] },
  ],
  use: {
    viewport: { width: 1440, height: 900 },
    locale: 'en-US',
    screenshot: 'only-on-failure',
    actionTimeout: 20_000,
  },
})
