import { defineConfig } from '@playwright/test'
import { scratchFolder } from './scripts/folders'

/** Files with roads of half a minute and more. They start first, so that no worker is left alone with one at the end. */
const LONG_ROADS =
  /[\\/](every-screen|webinar|recording|room|media|media-network|media-content|whiteboard|contract-\w+|selling|clinic|live-cards|wheel-prompter|small-content|element-library|element-console|second-factor|auction-and-leads|waiting-room|entry|wendro|compositor|desktop)\.spec\.ts$/

/** Five browsers and a recording at once: on a busy machine each step may wait long, and is right all the same. */
const PATIENT = { timeout: 600_000, expect: { timeout: 60_000 }, use: { actionTimeout: 60_000 } }

export default defineConfig({
  testDir: 'e2e',
  outputDir: scratchFolder('test-results'),
  fullyParallel: true,
  forbidOnly: Boolean(process.env.CI),
  // A meeting of three takes two to three cores; a fourth worker on eight only makes every road slower.
  workers: 3,
  // Browsers that meet on a busy machine can miss each other. The summary names whoever needed a second try.
  retries: 1,
  timeout: 45_000,
  expect: { timeout: 10_000 },
  reporter: 'dot',
  reportSlowTests: null,
  projects: [
    { name: 'week', testMatch: 'host-week.spec.ts', ...PATIENT },
    { name: 'long', testMatch: LONG_ROADS },
    { name: 'short', testIgnore: [LONG_ROADS, 'host-week.spec.ts'] },
  ],
  use: {
    viewport: { width: 1440, height: 900 },
    locale: 'en-US',
    screenshot: 'only-on-failure',
    actionTimeout: 20_000,
  },
})
