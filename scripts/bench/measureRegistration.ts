/*
 * Measures the public registration page in two ways: what a visitor loads and when it paints, and
 * how the platform copes when many people register at the same moment. A signed-in host first
 * creates the webinar, whose id both parts use. The browser visits come first and are over before
 * the rush begins, so neither disturbs the other's times.
 */
import { chromium } from 'playwright-core'
import { needChromium } from '../findChromium'
import type { Figure } from './figures'
import { measureFirstPaint, measureScripts } from './measurePages'
import { withPlatform } from './withPlatform'

const PEOPLE = 1000
/**
 * Fewer seats than people, so that 100 of the 1000 have to go without one and the limit is put to
 * the test.
 */
const SEATS = 900
/** This text is in the frame of every section. */
const CONSOLE_MARK = /Admin navigation/
const HOST = { email: 'bench@example.com', password: 'a long bench password 1!' }

async function measure(origin: string): Promise<Figure[]> {
  // The token is optional because guests register without one. It comes from an untyped answer, so
  // the header is only set if it is a string.
  const post = async (path: string, body: object, token?: unknown) => {
    const headers = {
      'Content-Type': 'application/json',
      ...(typeof token === 'string' && { Authorization: `Bearer ${token}` }),
    }
    const answer = await fetch(`${origin}/api${path}`, {
      method: 'POST',
      headers,
      body: JSON.stringify(body),
    })
    return (await answer.json()) as Record<string, unknown>
  }
  const { token } = await post('/auth/login', HOST)
  const start = new Date(Date.now() + 7 * 86_400_000).toISOString()
  const webinar = {
    title: 'Launch',
    status: 'scheduled',
    session_type: 'webinar',
    scheduled_start: start,
    require_registration: true,
    capacity_limit: SEATS,
  }
  const { id } = await post('/entities/scheduled-meeting', webinar, token)

  const browser = await chromium.launch({ executablePath: needChromium() })
  const address = `${origin}/Register?webinar_id=${String(id)}`
  const { kilobytes, files, countWith } = await measureScripts(browser, address)
  // Both awaits run in turn, so the two slow-phone visits don't compete for the machine. Each
  // opens a context of its own and therefore loads the page as a first visit, without a cache.
  const [paintMs, formMs] = [
    await measureFirstPaint(browser, address),
    await measureFirstPaint(browser, address, 'input[type=email]'),
  ]
  await browser.close()

  const began = performance.now()
  // Starts all requests without waiting in between, so they compete for the last seats. The time
  // runs until the slowest answer is read.
  const answers = await Promise.all(
    Array.from({ length: PEOPLE }, (_, n) =>
      post('/auth/pre-register', { meetingId: id, firstName: 'Guest', email: `guest${n}@example.com` }),
    ),
  )
  const seconds = (performance.now() - began) / 1000
  // Counts the people who were told that they are registered, which is then compared with the
  // number of seats.
  const seated = answers.filter(({ registered }) => registered).length
  return [
    { what: 'public event page: scripts of the first load', measured: kilobytes, aim: 200, unit: 'kB' },
    { what: 'public event page: their files', measured: files, unit: 'files' },
    {
      what: "public event page: the console's code",
      measured: countWith(CONSOLE_MARK),
      aim: 0,
      unit: 'files',
    },
    { what: 'public event page: first paint on a slow phone', measured: paintMs, aim: 1_500, unit: 'ms' },
    { what: 'public event page: its form on a slow phone', measured: formMs, unit: 'ms' },
    {
      what: `${PEOPLE} register at once: seats given`,
      measured: seated,
      aim: SEATS,
      isExact: true,
      unit: 'people',
    },
    { what: `${PEOPLE} register at once: all answered`, measured: seconds, aim: 10, unit: 's' },
  ]
}

/** The page should load 200 kB and paint within 1.5 s; the rush should be over within 10 s. */
export const measureRegistration = (): Promise<Figure[]> => withPlatform({ demoHost: HOST }, measure)
