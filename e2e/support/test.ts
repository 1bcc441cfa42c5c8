import { test as base, type BrowserContext, type BrowserContextOptions } from '@playwright/test'
import type { SeedKind } from '../../local-platform/demoHost'
import { contextOptionsFor, equip, type Equipment, launchOptionsFor } from './people/equipment'
import { SCREEN_SIZES, Visitor } from './people/Visitor'
import { PlatformProcess } from './platform'
import { type Person, withVerbs } from './verbs/withVerbs'

/** Chosen for a whole file, at its top: `test.use({ equipment: 'full' })`. Each choice starts a browser and a platform. */
export interface WorkerOptions {
  /** Settings of the pages, such as an open sign-up. */
  settings: Record<string, string>
  equipment: Equipment
}

export interface TestOptions {
  /** "checks" adds more people, rooms and invites. */
  seed: SeedKind
}

interface PersonOptions extends BrowserContextOptions {
  /** True for the demo host, or the email address of another seeded account. */
  signedIn?: boolean | string
  /** A narrow touch screen. */
  phone?: boolean
}

interface TestTools extends TestOptions {
  /** Somebody with a browser context and devices of their own, watched for faults and closed after the test. */
  person: (name: string, options?: PersonOptions) => Promise<Person>
  /** Errors that a test causes on purpose, by their text. */
  expectedFaults: RegExp[]
  /** Fails the test when a page of this context throws or breaks the content policy. */
  watch: (context: BrowserContext, name: string) => void
  seedData: void
}

const PHONE = { viewport: SCREEN_SIZES.phone, hasTouch: true, isMobile: true }
const POLICY_VIOLATION = /Content Security Policy|TrustedHTML|TrustedScript/

export const test = base.extend<TestTools, WorkerOptions & { platform: PlatformProcess }>({
  settings: [{}, { scope: 'worker', option: true }],
  equipment: ['light', { scope: 'worker', option: true }],
  seed: ['demo', { option: true }],
  expectedFaults: [[], { option: true }],

  launchOptions: [({ equipment }, provide) => provide(launchOptionsFor(equipment)), { scope: 'worker' }],
  contextOptions: ({ equipment }, provide) => provide(contextOptionsFor(equipment)),
  baseURL: ({ platform }, provide) => provide(platform.origin),
  platform: [
    async ({ settings }, provide) => {
      const platform = await PlatformProcess.start(settings)
      await provide(platform)
      await platform.stop()
    },
    { scope: 'worker', timeout: 90_000 },
  ],
  /** Each test starts with fresh seed data. */
  seedData: [
    async ({ platform, seed }, provide) => {
      await platform.reset(seed)
      await provide()
    },
    { auto: true },
  ],

  watch: async ({ expectedFaults }, provide) => {
    const faults: string[] = []
    await provide((context, name) => {
      context.on('weberror', (fault) =>
        faults.push(`${name} at ${fault.page()?.url()}: ${fault.error().message}`),
      )
      context.on('console', (line) => {
        if (POLICY_VIOLATION.test(line.text()))
          faults.push(`${name} at ${line.page()?.url()}: ${line.text()}`)
      })
    })
    const unexpected = faults.filter((fault) => !expectedFaults.some((pattern) => pattern.test(fault)))
    if (unexpected.length > 0) throw new Error(`Pages reported faults:\n${unexpected.join('\n')}`)
  },

  context: async ({ context, equipment, watch }, provide) => {
    watch(context, 'The page')
    await equip(context, equipment)
    await provide(context)
  },

  person: async ({ browser, equipment, platform, watch }, provide) => {
    const contexts: BrowserContext[] = []
    await provide(async (name, { signedIn, phone, ...options } = {}) => {
      const context = await browser.newContext({ ...(phone && PHONE), ...options })
      contexts.push(context)
      watch(context, name)
      await equip(context, equipment)
      const token = signedIn
        ? await signInBrowser(context, platform, signedIn === true ? undefined : signedIn)
        : ''
      return withVerbs(new Visitor(name, await context.newPage(), platform, token))
    })
    await Promise.all(contexts.map((context) => context.close()))
  },
})

export { expect } from '@playwright/test'
export type { Person }

/** Puts a signed-in session into a browser before its first page opens. */
async function signInBrowser(context: BrowserContext, platform: PlatformProcess, email?: string) {
  const { token, user } = await platform.signIn(email)
  await context.addInitScript(
    ([sessionToken, sessionUser, origin]) => {
      if (window.origin !== origin || localStorage.getItem('e2e.signedIn')) return
      localStorage.setItem('e2e.signedIn', '1')
      localStorage.setItem('halvo.session.token', sessionToken)
      localStorage.setItem('halvo.session.user', sessionUser)
    },
    [token, JSON.stringify(user), platform.origin] as const,
  )
  return token
}
