import { defineConfig } from '@playwright/test'
import { scratchFolder } from './scripts/folders'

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
  use: {
    viewport: { width: 1440, height: 900 },
    locale: 'en-US',
    screenshot: 'only-on-failure',
    actionTimeout: 20_000,
  },
})
