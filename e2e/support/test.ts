import { test as base, type BrowserContext, type Page } from '@playwright/test'

import { Platform, type PlatformOptions } from './platform'

interface WorkerTools {
  /** How the platform of this file starts: `test.use({ platformOptions: { … } })` at its top. */
  platformOptions: PlatformOptions
  platform: Platform
}

interface TestTools {
  /** Texts of faults that a test provokes on purpose. */
  expectedFaults: RegExp[]
  /** Fails the test when a page breaks the content policy or throws. */
  watchPages: void
}

function watch(page: Page, faults: string[]) {
  page.on('pageerror', (error) => faults.push(`${page.url()}: ${error.message}`))
  page.on('console', (message) => {
    const text = message.text()
    if (/Content Security Policy|TrustedHTML|TrustedScript/.test(text)) faults.push(`${page.url()}: ${text}`)
  })
}

export const test = base.extend<TestTools, WorkerTools>({
  platformOptions: [{}, { scope: 'worker', option: true }],
  platform: [
    async ({ platformOptions }, provide) => {
      const platform = await Platform.start(platformOptions)
      await provide(platform)
      await platform.stop()
    },
    { scope: 'worker' },
  ],
  baseURL: async ({ platform }, provide) => provide(platform.origin),
  expectedFaults: [[], { option: true }],
  watchPages: [
    async ({ context, expectedFaults }, provide) => {
      const faults: string[] = []
      context.on('page', (page) => watch(page, faults))
      await provide()
      const unexpected = faults.filter((fault) => !expectedFaults.some((pattern) => pattern.test(fault)))
      if (unexpected.length > 0) throw new Error(`The page reported faults:\n${unexpected.join('\n')}`)
    },
    { auto: true },
  ],
})

export { expect } from '@playwright/test'

/** Puts a signed-in session into a browser before its first page opens. */
export async function signInBrowser(context: BrowserContext, platform: Platform) {
  const { token, user } = await platform.signIn()
  await context.addInitScript(
    ([sessionToken, sessionUser, origin]) => {
      if (location.origin !== origin || localStorage.getItem('e2e.signedIn')) return
      localStorage.setItem('e2e.signedIn', '1')
      localStorage.setItem('halvo.session.token', sessionToken)
      localStorage.setItem('halvo.session.user', sessionUser)
    },
    [token, JSON.stringify(user), platform.origin] as const,
  )
  return token
}
