import { defineConfig } from '@playwright/test'
import { scratchFolder } from './scripts/folders'

/** Files with roads of half a minute and more. They start first, so that no worker is left alone with one at the end. */
const LONG_ROADS =
  /[\\/](every-screen|host-week|webinar|recording|room|media|media-network|media-content|whiteboard|contract-\w+|selling|clinic|live-cards|wheel-prompter|small-content|element-library|element-console|second-factor|auction-and-leads|waiting-room|entry|wendro|compositor|desktop)\.spec\.ts$/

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
    { name: 'long', testMatch: LONG_ROADS },
    { name: 'short', testIgnore: LONG_ROADS },
  ],
  use: {
    viewport: { width: 1440, height: 900 },
    locale: 'en-US',
    screenshot: 'only-on-failure',
    actionTimeout: 20_000,
  },
})
