/*
 * Times the staff's questions about a large number of users, then counts the script files with
 * staff code that reach a customer's console. The two parts use separate platforms:
 * `measureSearches` starts one, fills it and stops it before `withPlatform` provides the other.
 * The questions go straight to the API, so no browser takes part in their times, while the script
 * count needs a real page.
 */
import { chromium } from 'playwright-core'
import { launchOptionsFor } from '../../e2e/support/people/equipment'
import { USERS } from '../../local-platform/accounts/users/users'
import { startTestPlatform } from '../../local-platform/startTestPlatform'
import { type Figure, medianOf } from './figures'
import { openHome, PASSWORD, signIn } from './measureConsole'
import { withPlatform } from './withPlatform'

const COUNT = 20_000
const ROUNDS = 9
/** Every screen of the staff console needs the client, and only the client holds this path. */
const STAFF_MARK = '/admin/platform'

/**
 * The labels depend on `COUNT`. With users 0 to 19,999, "person 171" fits 171, 1710 to 1719 and
 * 17100 to 17199: 1 + 10 + 100 = 111.
 */
const QUESTIONS = {
  'the first page': '/users',
  'a search that finds one': '/users?search=person17017%40',
  'a search that finds 111': '/users?search=person%20171',
  'that search, by last use': '/users?search=person%20171&sortBy=last_active',
  'the dashboard': '/stats',
}

async function measureSearches(): Promise<Figure[]> {
  const platform = await startTestPlatform({ staffEmail: 'host@example.com' })
  try {
    const token = await platform.signIn()
    const users = platform.records.of(USERS)
    // The new users share the hash of an existing one, so no password is hashed 20,000 times.
    const { passwordHash } = users.list()[0] ?? { passwordHash: null }
    platform.records.transaction(() => {
      for (let at = 0; at < COUNT; at += 1) {
        // Spreads the last uses in steps of ten minutes, out of step with the order of creation:
        // user 1 gets step 7919, user 3 gets 23,757 % 20,000 = 3757. As 7919 and 20,000 have no
        // common factor, no step comes twice.
        const lastActiveAt = new Date(Date.now() - ((at * 7919) % COUNT) * 600_000).toISOString()
        users.create({
          name: `Person ${at}`,
          email: `person${at}@example.com`,
          passwordHash,
          ownsWorkspace: true,
          lastActiveAt,
        })
      }
    })
    const figures: Figure[] = []
    for (const [name, path] of Object.entries(QUESTIONS)) {
      const times: number[] = []
      for (let round = 0; round < ROUNDS; round += 1) {
        const startedMs = performance.now()
        const { status } = await platform.call('GET', `/api/admin/platform${path}`, { token })
        // A refusal can be quicker than a real answer, so it must not enter the times.
        if (status !== 200) throw new Error(`${path} answered ${status}.`)
        times.push(performance.now() - startedMs)
      }
      figures.push({ what: `${COUNT} users: ${name}`, measured: medianOf(times), aim: 100, unit: 'ms' })
    }
    return figures
  } finally {
    await platform.stop()
  }
}

async function countStaffScripts(origin: string): Promise<Figure[]> {
  const browser = await chromium.launch(launchOptionsFor('light'))
  try {
    const page = await browser.newPage()
    // Listening starts before the sign-in, so the scripts of that step count too. A body that
    // can't be read becomes an empty text, which doesn't contain the mark.
    const scripts: Promise<string>[] = []
    page.on('response', (answer) => {
      if (answer.request().resourceType() === 'script') scripts.push(answer.text().catch(() => ''))
    })
    await signIn(page, origin)
    await openHome(page, origin)
    const ofStaff = (await Promise.all(scripts)).filter((script) => script.includes(STAFF_MARK))
    return [
      { what: "the staff's code in a customer's console", measured: ofStaff.length, aim: 0, unit: 'files' },
    ]
  } finally {
    await browser.close()
  }
}

/**
 * Measures how fast staff find a user among many, and whether customers also load the staff
 * console's code.
 */
export async function measureStaff(): Promise<Figure[]> {
  const searches = await measureSearches()
  return [
    ...searches,
    ...(await withPlatform({ seed: 'checks', demoHost: { password: PASSWORD } }, countStaffScripts)),
  ]
}
