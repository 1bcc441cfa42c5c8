import { afterEach, expect, it, vi } from 'vitest'
import { USERS } from '../accounts/users/users'
import { ORDERS } from '../commerce/orders/orders'
import { PRODUCTS } from '../commerce/products/products'
import { registrationsIn } from '../events/registrations/registration'
import { RUNS } from '../live/recap/runs'
import { TestPage } from '../live/TestPage'
import { LEDGER_ENTRIES } from '../partners/ledger/ledger'
import { PASSWORD, startTestPlatform, type TestPlatform } from '../startTestPlatform'
import { readMessages } from '../testMailbox'
import { crashBeforeEachWrite } from './crashBeforeEachWrite'

type Facts = Record<string, unknown>

interface Deed {
  /** Prepares everything, and answers what a crash may interrupt. */
  prepare: (host: ReturnType<typeof hostOf>) => Promise<() => Promise<unknown>>
  look: (platform: TestPlatform) => Facts | Promise<Facts>
  /** What `look` finds as long as it has not happened, and once it has. */
  nothing: Facts
  all: Facts
}

const GUEST = 'gus@example.com'
const pages: TestPage[] = []

const hostOf = (platform: TestPlatform, token: string) => ({
  platform,
  token,
  post: async (path: string, body: object) =>
    (await platform.call('POST', `/api${path}`, { token, body })).body,
  async enter(name: string, room: string, settings: ConstructorParameters<typeof TestPage>[2] = {}) {
    const page = new TestPage(platform, name, { room, ...settings })
    pages.push(page)
    return page.enter()
  },
})

const mailsTo = async (platform: TestPlatform, to: string, words = '') =>
  (await readMessages(platform, to)).filter(({ subject = '' }) => subject.includes(words)).length

const register = ({ platform }: Pick<ReturnType<typeof hostOf>, 'platform'>, meetingId: string) =>
  platform.call('POST', '/api/auth/pre-register', { body: { meetingId, firstName: 'Gus', email: GUEST } })

const planWebinar = ({ post }: ReturnType<typeof hostOf>) =>
  post('/entities/scheduled-meeting', {
    title: 'Office hours',
    session_type: 'webinar',
    status: 'scheduled',
    scheduled_start: new Date(Date.now() + 3_600_000).toISOString(),
  })

/** A webinar on air, with Oxa's notes and one attendee. */
async function holdWebinar(host: ReturnType<typeof hostOf>) {
  const { id, roomId } = await planWebinar(host)
  await register(host, id)
  const token = host.token
  const hana = await host.enter('Hana', roomId, { token, join: { scheduledMeetingId: id } })
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  const [mail] = await readMessages(host.platform, GUEST)
  const registrationToken = /&r=(\S+)/.exec(mail?.text ?? '')?.[1]
  const gus = await host.enter('Gus', roomId, { door: { registrationToken, registrationDevice: 'gus' } })
  await hana.ask('oxa:invite')
  await hana.ask('oxa:edit', { op: 'todos_update', args: { add: [{ text: 'Send the slides' }] } })
  return { hana, gus }
}

const DEEDS: Record<string, Deed> = {
  'an order is paid': {
    async prepare({ post }) {
      const { data: product } = await post('/commerce/products', {
        name: 'Course',
        price: 10,
        trackInventory: true,
        stockCount: 5,
        downloadUrl: 'https://files.example.com/course.zip',
      })
      const element = await post('/entities/element', {
        type: 'checkout',
        name: 'Shop',
        data: {
          products: [{ id: 'line', productId: product._id, name: 'Course', price: 10 }],
          paymentMethods: [{ type: 'stripe', enabled: true }],
        },
      })
      const { data: order } = await post('/commerce/public/create-checkout-session', {
        elementId: element.id,
        items: [{ id: 'line', quantity: 2 }],
        customer: { name: 'Gus', email: GUEST },
      })
      return () => fetch(`${order.checkoutUrl}/pay`, { method: 'POST', redirect: 'manual' })
    },
    look: async (platform) => ({
      status: platform.records.of(ORDERS).list({}, { descending: true, limit: 1 })[0]?.status,
      stock: platform.records.of(PRODUCTS).list({}, { descending: true, limit: 1 })[0]?.stockCount,
      receipts: await mailsTo(platform, GUEST),
    }),
    nothing: { status: 'pending', stock: 5, receipts: 0 },
    all: { status: 'paid', stock: 3, receipts: 1 },
  },

  'somebody registers': {
    async prepare(host) {
      const { id } = await planWebinar(host)
      return () => register(host, id)
    },
    look: async (platform) => ({
      registrations: registrationsIn(platform).list({ email: GUEST }).length,
      links: await mailsTo(platform, GUEST),
    }),
    nothing: { registrations: 0, links: 0 },
    all: { registrations: 1, links: 1 },
  },

  'somebody signs up': {
    prepare:
      async ({ platform }) =>
      () =>
        platform.call('POST', '/api/auth/register', {
          body: {
            name: 'Gus New',
            email: GUEST,
            password: PASSWORD,
            acceptedTerms: true,
            ageConfirmed: true,
          },
        }),
    look({ records }) {
      const user = records.of(USERS).find({ email: GUEST })
      const entries = user ? records.of(LEDGER_ENTRIES).list({ ownerId: user.id }) : []
      return {
        accounts: Number(!!user),
        rewards: entries.filter(({ reason }) => reason === 'signup').length,
      }
    },
    nothing: { accounts: 0, rewards: 0 },
    all: { accounts: 1, rewards: 1 },
  },

  'a webinar ends': {
    async prepare(host) {
      const { hana } = await holdWebinar(host)
      return () => hana.ask('meeting-state:end')
    },
    look: async (platform) => ({
      runs: platform.records.of(RUNS).list({}, { descending: true }).length,
      status: registrationsIn(platform).find({ email: GUEST })?.status,
      recaps: await mailsTo(platform, 'host@example.com', 'Recap from Oxa'),
    }),
    nothing: { runs: 0, status: 'active', recaps: 0 },
    all: { runs: 2, status: 'attended', recaps: 1 },
  },
}

let platform: TestPlatform
afterEach(async () => {
  pages.splice(0).forEach((page) => page.close())
  await platform.stop()
})

vi.setConfig({ testTimeout: 60_000 })

it.each(Object.entries(DEEDS))('%s: a crash leaves all that belongs to it, or nothing', async (_, deed) => {
  platform = await startTestPlatform({ seed: 'checks', settings: { STUDIO_SIGNUP_DISABLED: '' } })
  const happen = await deed.prepare(hostOf(platform, await platform.signIn()))
  const before = await deed.look(platform)
  const found = await crashBeforeEachWrite(platform, happen, deed.look)
  expect(before).toEqual(deed.nothing)
  expect(found.at(-1)).toEqual(deed.all)
  for (const facts of found) expect([deed.nothing, deed.all]).toContainEqual(facts)
})
