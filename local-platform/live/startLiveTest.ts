import { afterAll, afterEach, beforeAll, beforeEach, vi } from 'vitest'
import { startTestPlatform, type TestPlatform } from '../startTestPlatform'
import { type PageSettings, TestPage } from './TestPage'

/** For tests of live rooms: one platform with the rooms of the checks, seeded again for each test. */
export function startLiveTest() {
  // Real sockets on a busy machine take their time.
  vi.setConfig({ testTimeout: 30_000, hookTimeout: 30_000 })
  let platform: TestPlatform
  let hostToken = ''
  const pages: TestPage[] = []

  beforeAll(async () => {
    platform = await startTestPlatform({ seed: 'checks' })
  })
  beforeEach(async () => {
    await platform.call('POST', '/local/reset')
    hostToken = await platform.signIn()
  })
  afterEach(() => pages.splice(0).forEach((page) => page.close()))
  afterAll(() => platform.stop())

  const page = (name: string, settings: PageSettings = {}) => {
    const made = new TestPage(platform, name, settings)
    pages.push(made)
    return made
  }
  return {
    get platform() {
      return platform
    },
    page,
    /** The owner of all rooms. */
    host: (settings: PageSettings = {}) => page('Hana', { token: hostToken, ...settings }),
    /** Asks for a fault or throws a switch. */
    fault: (fault: Record<string, unknown>) => platform.call('POST', '/local/faults', { body: [fault] }),
    moveClock: (aheadMs: number) => platform.call('POST', '/local/clock', { body: { aheadMs } }),
  }
}
