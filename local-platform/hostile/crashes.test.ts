/*
 * Runs a table of deeds against a seeded platform and checks that a crash before any one of their
 * writes leaves either the full result or nothing of it. In a deed, `prepare` builds the data and
 * hands back the action, and `look` reads the few facts that show how far the action got. The test
 * compares these facts with `nothing` before the action, with both states on each restarted copy,
 * and with `all` at the end. Unless the deed is over, it also repeats the action on the copy.
 * Preparation runs before writes are watched, so its own writes are no crash points.
 */
import { randomUUID } from 'node:crypto'
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'libsql'
import { PNG } from 'pngjs'
import { afterEach, expect, it, vi } from 'vitest'
import { textOf } from '@protocol/fields'
import { payoutOffer } from '@protocol/partners/payoutOffer'
import { contractSignatureList, readContract } from '@/elements/records/contract'
import { TEAM_MEMBERS, USERS } from '../accounts/users/users'
import { OFFERS } from '../commerce/orders/offeredCheckouts'
import { ORDERS } from '../commerce/orders/orders'
import { PRODUCTS } from '../commerce/products/products'
import { COPIES } from '../contracts/copies/copyRecord'
import { UPLOADED_CONTRACTS } from '../contracts/earlier/uploadedContracts'
import {
  saveTestTemplate,
  sendTestContract,
  signAsTestHost,
  signByTestLink,
} from '../contracts/testing/sendTestContract'
import { registrationsIn } from '../events/registrations/registration'
import { oneOf } from '../ground/storage/conditions'
import { recordKind } from '../ground/storage/records'
import { RUNS } from '../live/recap/runs'
import { type PageSettings, TestPage } from '../live/TestPage'
import { BALANCES, LEDGER_ENTRIES } from '../partners/ledger/ledger'
import { REFERRALS } from '../partners/referrals/commissions'
import { fakeBrowsers } from '../services/recorder/testing/fakeBrowsers'
import { PASSWORD, startTestPlatform, type TestPlatform } from '../startTestPlatform'
import { readLinkToken, readMessages, readSixDigits } from '../testMailbox'
import { CLIPS } from '../workspace/clips/clipRecords'
import { ELEMENTS } from '../workspace/elements/libraryRecords'
import { entityKind } from '../workspace/entities/entityRules'
import { RECORDING_WORDS, RECORDINGS } from '../workspace/recordings/recordingRecords'
import { ROOMS } from '../workspace/rooms/roomRecord'
import { crashBeforeEachWrite } from './crashBeforeEachWrite'

type Facts = Record<string, unknown>
/**
 * Takes the platform as an argument because the same action runs first on the original and then
 * again on each restarted copy. An action that ignores the argument can work on the original only,
 * and its deed needs `isOver`.
 */
type Happening = (platform: TestPlatform) => Promise<unknown>

interface Deed {
  /** Prepares the data, and returns the action that a crash may interrupt. */
  prepare: (host: Host) => Promise<Happening>
  /**
   * Called before the action, after each restart and repeatedly while a repeat is awaited, so it
   * must not change what it reports. Counts serve better than flags here: an effect that happens
   * twice gives 2 and matches neither state.
   */
  look: (platform: TestPlatform) => Facts | Promise<Facts>
  /** The result of `look` before the action, and after it. */
  nothing: Facts
  /**
   * Must hold after the action was repeated on a copy too, not just after a single run. That is
   * how a second receipt or a stock reduced twice is noticed.
   */
  all: Facts
  /** The action can't be repeated after a restart. */
  isOver?: boolean
}

const HOST = 'host@example.com'
const MEMBER = 'ada@example.com'
const GUEST = 'gus@example.com'
const REFERRER = 'petra@example.com'
/**
 * The length matters for the deed about a group of signers, which needs more people than one round
 * of mails covers. Lowering it could leave that deed passing without a second round.
 */
const SIGNERS = Array.from({ length: 25 }, (_, index) => `signer${index}@example.com`)
/**
 * Given to the first platform and to each copy started from its data, so that a restart changes
 * nothing but the process.
 */
const SETTINGS = { STUDIO_SIGNUP_DISABLED: '' }
/**
 * Clips and PDFs are made in separate processes. On a busy machine these need ten seconds to start.
 */
const PATIENCE = { timeout: 60_000 }
const PNG_START = Buffer.from('89504e470d0a1a0a', 'hex')
const NEW_PASSWORD = 'a brand new password'
const FOLDERS = recordKind<{ name: string }>('entity:element-folder')
const POLL_VOTES = recordKind('poll-vote')
/**
 * Pages entered during the current test. The list is module state, shared by `enter`, which fills
 * it, and `afterEach`, which closes the pages and empties it.
 */
const pages: TestPage[] = []

/**
 * Binds `post` to the platform that `prepare` got. An action that has to work on a restarted copy
 * must therefore go through `left.call` with the token, since `post` would still reach the
 * original.
 */
const hostOf = (platform: TestPlatform, token: string) => ({
  platform,
  token,
  // Gives back the body alone and drops the status, so a refused request shows up later, as a
  // missing field or as wrong facts from `look`.
  post: async (path: string, body: object) =>
    (await platform.call('POST', `/api${path}`, { token, body })).body,
})
type Host = ReturnType<typeof hostOf>

function enter(platform: TestPlatform, name: string, settings: PageSettings): Promise<TestPage> {
  const page = new TestPage(platform, name, settings)
  // Remembered before it enters, so that a page whose entry fails is closed as well.
  pages.push(page)
  return page.enter()
}

/** The same page after a restart. */
const comeBack = (left: TestPlatform, { name, participantId, clientSessionId, grant }: TestPage) =>
  enter(left, name, { participantId, clientSessionId, grant: grant ?? '' })

/**
 * Counts the mails whose subject contains `words`, with upper and lower case distinguished. Deeds
 * narrow the count this way when preparation has already sent the same person other mails.
 */
const mailsTo = async (platform: TestPlatform, to: string, words = '') =>
  (await readMessages(platform, to)).filter(({ subject = '' }) => subject.includes(words)).length

const register = (platform: TestPlatform, meetingId: string, email = GUEST) =>
  platform.call('POST', '/api/auth/pre-register', { body: { meetingId, firstName: 'Gus', email } })

/**
 * The start lies one hour ahead, 3,600,000 ms. The body that comes back carries the `id` and, for
 * entering the meeting, the `roomId`.
 */
const planWebinar = ({ post }: Host) =>
  post('/entities/scheduled-meeting', {
    title: 'Office hours',
    session_type: 'webinar',
    status: 'scheduled',
    scheduled_start: new Date(Date.now() + 3_600_000).toISOString(),
  })

/** A shop that has five courses, and a cart with two. */
async function openShop({ platform, post }: Host) {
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
      pricing: { discountCodesEnabled: true },
      discountCodes: [{ code: 'GIFT', value: 100 }],
    },
  })
  platform.records.of(OFFERS).create({ elementId: element.id, seenAt: Date.now() })
  const customer = { name: 'Gus', email: GUEST }
  // Two of the five in stock: a completed order must leave 3, which is the number the order deeds
  // expect.
  return { elementId: element.id, items: [{ id: 'line', quantity: 2 }], customer }
}

/** The cart, ordered and not paid. */
async function order(host: Host) {
  const { data } = await host.post('/commerce/public/create-checkout-session', await openShop(host))
  // Only the path of the checkout address is kept. Its origin belongs to the platform that made
  // it, and a restarted copy answers at its own, so `pay` joins the path to the origin of the
  // platform it is given.
  const { pathname } = new URL(data.checkoutUrl)
  return {
    id: data.orderId as string,
    // Redirects aren't followed: the payment request is what matters, not the page it leads to.
    pay: ({ origin }: TestPlatform) =>
      fetch(`${origin}${pathname}/pay`, { method: 'POST', redirect: 'manual' }),
  }
}

/**
 * Undefined when there is no order. Deeds read it with `?.`, so a lost order gives facts that
 * match neither state instead of an exception.
 */
const latestOrder = ({ records }: TestPlatform) =>
  records.of(ORDERS).list({}, { descending: true, limit: 1 })[0]

const newestElement = ({ records }: TestPlatform) =>
  records.of(ELEMENTS).list({}, { descending: true, limit: 1 })[0]

const ordersOf = ({ records }: TestPlatform, email: string) =>
  records
    .of(ORDERS)
    .list()
    .filter(({ customerEmail }) => customerEmail === email)

const newestRecording = ({ records }: TestPlatform) =>
  records.of(RECORDINGS).list({}, { descending: true, limit: 1 })[0]

/** Each video that somebody can open is there, and no other. */
async function findLostVideos({ records, dataFolder }: TestPlatform) {
  const clips = records.of(CLIPS)
  // A clip that is still being made may have a file without a key, or no file yet. Comparing
  // before all clips have left these two states would report differences that are merely
  // temporary.
  await vi.waitUntil(() => clips.count({ status: oneOf(['pending', 'processing']) }) === 0, PATIENCE)
  // A recording without a file yields undefined here, and `videosIn` filters that out.
  const ofRecordings = records
    .of(RECORDINGS)
    .list()
    .map(({ file }) => file?.key)
  // Judges by the ending alone. Other stored files, such as pictures, lie in the same folder and
  // would otherwise count as forgotten.
  const videosIn = (keys: (string | undefined)[]) => keys.filter((key = '') => /\.(?:mp4|webm)$/.test(key))
  const wanted = videosIn([...clips.list().map(({ fileKey }) => fileKey), ...ofRecordings])
  const stored = videosIn(readdirSync(join(dataFolder, 'files')))
  // Compares both ways. `lost` names videos that a record points to but the folder lacks;
  // `forgotten` names files that no clip or recording points to any more. With records a.mp4 and
  // b.mp4 and files b.mp4 and c.mp4, a.mp4 is lost and c.mp4 is forgotten.
  return {
    lost: wanted.filter((key) => !stored.includes(key)),
    forgotten: stored.filter((key) => !wanted.includes(key)),
  }
}

/** The stored host controls of the one meeting that runs. */
function readHostControls(dataFolder: string): Facts {
  // Opens a second connection to the platform's database file, and reads what is on the disk, not
  // what the running meeting holds in memory. It needs a meeting whose host controls have been
  // stored: without that row, reading `body` throws.
  const database = new Database(join(dataFolder, 'platform.db'))
  const part = database.prepare("SELECT body FROM session_parts WHERE name = 'field hostControls'").get()
  database.close()
  return JSON.parse((part as { body: string }).body)
}

/**
 * The key becomes the name of the test. To add a deed, choose facts in which each separate effect
 * shows, because an effect that `look` leaves out can get lost in a crash unnoticed.
 */
const DEEDS: Record<string, Deed> = {
  'an order is paid': {
    prepare: async (host) => (await order(host)).pay,
    // The three facts come from different steps: the order, the product and the mail. A copy with
    // status 'paid', stock 3 and no receipt equals neither `nothing` nor `all`, so the test fails.
    look: async (platform) => ({
      status: latestOrder(platform)?.status,
      stock: platform.records.of(PRODUCTS).list({}, { descending: true, limit: 1 })[0]?.stockCount,
      receipts: await mailsTo(platform, GUEST),
    }),
    nothing: { status: 'pending', stock: 5, receipts: 0 },
    all: { status: 'paid', stock: 3, receipts: 1 },
  },

  'an order is refunded': {
    async prepare(host) {
      const { id, pay } = await order(host)
      await pay(host.platform)
      // The body stays the same in a repeat, including the claim that nothing has been refunded
      // yet. After a refund that did get through, this claim is outdated, and the total must stay
      // at 500 and not become 1000.
      const body = { amountMinor: 500, seenRefundedMinor: 0 }
      return (platform) =>
        platform.call('POST', `/api/commerce/orders/${id}/refunds`, { token: host.token, body })
    },
    look: async (platform) => ({
      refunded: latestOrder(platform)?.refundedMinor,
      mails: await mailsTo(platform, GUEST, 'Refund'),
    }),
    nothing: { refunded: 0, mails: 0 },
    all: { refunded: 500, mails: 1 },
  },

  'what costs nothing is ordered': {
    async prepare(host) {
      const cart = await openShop(host)
      // The code is worth 100 and the cart costs 2 × 10 = 20, so nothing is left to pay. The fixed
      // `requestId` goes along with each repeat, and there must still be one order and a stock of
      // 3, not 1.
      const body = { ...cart, discountCode: 'GIFT', requestId: 'once' }
      return (left) => left.call('POST', '/api/commerce/public/create-manual-order', { body })
    },
    look: async (platform) => ({
      orders: ordersOf(platform, GUEST).length,
      stock: platform.records.of(PRODUCTS).list({}, { descending: true, limit: 1 })[0]?.stockCount,
      receipts: await mailsTo(platform, GUEST),
    }),
    nothing: { orders: 0, stock: 5, receipts: 0 },
    all: { orders: 1, stock: 3, receipts: 1 },
  },

  'a payout is requested': {
    async prepare({ platform }) {
      const token = await platform.signIn(REFERRER)
      return async (left) => {
        // The program is read anew at each attempt, so that the request fits the balance of that
        // moment. Once the money is reserved there may be nothing to offer; then an empty body is
        // sent, and the facts must stay as they are.
        const { data } = (await left.call('GET', '/api/affiliate/program', { token })).body
        const body = payoutOffer('referral', data).request ?? {}
        return left.call('POST', '/api/affiliate/payouts', { token, body })
      }
    },
    look({ records }) {
      const { id: ownerId } = records.of(USERS).find({ email: REFERRER }) ?? {}
      const { available, reserved } = records.of(BALANCES).find({ ownerId, program: 'referral' }) ?? {}
      // Counts one before the action, because the seeded data already has such a notification. The
      // request adds the second.
      const news = records.of(entityKind('notification')).count({ ownerId, type: 'withdrawal_pending' })
      return { available, reserved, news }
    },
    nothing: { available: 15_000, reserved: 0, news: 1 },
    all: { available: 0, reserved: 15_000, news: 2 },
  },

  'an uploaded contract is signed': {
    async prepare({ platform, token, post }) {
      const body = new FormData()
      const picture = PNG.sync.write(new PNG({ width: 2, height: 1 }))
      body.append('file', new Blob([new Uint8Array(picture)]), 'lease.png')
      const { file_url: fileUrl } = (await platform.call('POST', '/api/upload/single', { token, body })).body
      const signers = [{ name: 'Gus', email: GUEST }]
      const contract = { name: 'Lease', status: 'sent', fileUrl, signers }
      const { id: contractId } = await post('/entities/contract', contract)
      const link = { contractId, signerName: 'Gus', signerEmail: GUEST }
      const { data } = await post('/contract/local-signature/send', link)
      const path = `/api/contract/public-sign/${data.signerUrl.split('/').at(-1)}`
      // The signature has to name the digest of the document that the signer was shown. It is read
      // once, so a copy must still accept the digest given out before the crash.
      const { documentDigest } = (await platform.call('GET', path)).body.data
      const signature = { signerName: 'Gus', signatureData: 'Gus', signatureType: 'typed', documentDigest }
      return (left) => left.call('POST', `${path}/submit`, { body: signature })
    },
    look: async (platform) => ({
      status: platform.records.of(UPLOADED_CONTRACTS).list({}, { descending: true, limit: 1 })[0]?.status,
      copies: await mailsTo(platform, GUEST, 'Signed: Lease'),
      news: await mailsTo(platform, HOST, 'Contract Signed: Lease'),
    }),
    nothing: { status: 'sent', copies: 0, news: 0 },
    all: { status: 'signed', copies: 1, news: 1 },
  },

  'a guest signs a contract on stage': {
    async prepare({ platform, token, post }) {
      const contract = { content: 'Terms', signatures: { enabled: true } }
      const element = await post('/entities/element', { type: 'contract', name: 'NDA', data: contract })
      const hana = await enter(platform, 'Hana', { token })
      const gus = await enter(platform, 'Gus', { participantId: 'guest-gus' })
      await hana.ask('meeting-state:element-add', { element })
      const typed = { party: 'participant', signature_type: 'typed', signature_data: 'Gus' }
      return async (left) => {
        // The original still has Gus connected. On a copy that connection is gone, so the same
        // participant comes back with his earlier session and grant instead of entering as a new
        // guest.
        const page = left === platform ? gus : await comeBack(left, gus)
        // Assumes that the contract is the first element on the stage. The digest is taken from
        // what this platform shows now, so it fits the document even after a restart.
        const [shown] = (await page.ask('meeting-state:stage-sync')).elements
        const signature = { ...typed, document_digest: shown.data._documentDigest }
        // Must succeed in the repeat too, even if the copy already holds the signature. The guest
        // gets a yes, while the count of signatures and mails stays at 1.
        expect(
          await page.ask('meeting-state:contract-signature', { contractId: element.id, signature }),
        ).toMatchObject({ ok: true })
      }
    },
    look: async (platform) => ({
      signed: contractSignatureList(readContract(newestElement(platform)?.data)).length,
      mails: await mailsTo(platform, HOST, 'NDA'),
    }),
    nothing: { signed: 0, mails: 0 },
    all: { signed: 1, mails: 1 },
  },

  'somebody registers': {
    async prepare(host) {
      const { id } = await planWebinar(host)
      return (platform) => register(platform, id)
    },
    look: async (platform) => ({
      registrations: registrationsIn(platform).list({ email: GUEST }).length,
      links: await mailsTo(platform, GUEST),
    }),
    nothing: { registrations: 0, links: 0 },
    all: { registrations: 1, links: 1 },
  },

  'a request with a key is carried out': {
    async prepare({ token }) {
      // The key is the same in the repeat, and so is the body. Two calls must therefore lead to
      // one folder.
      const request = { token, body: { name: 'Once' }, headers: { 'Idempotency-Key': 'once' } }
      return (platform) => platform.call('POST', '/api/entities/element-folder', request)
    },
    look: ({ records }) => ({
      folders: records
        .of(FOLDERS)
        .list({})
        .filter(({ name }) => name === 'Once').length,
    }),
    nothing: { folders: 0 },
    all: { folders: 1 },
  },

  'somebody signs up': {
    async prepare() {
      const body = {
        name: 'Gus New',
        email: GUEST,
        password: PASSWORD,
        acceptedTerms: true,
        ageConfirmed: true,
        refCode: 'petra-lindqvist',
      }
      return (platform) => platform.call('POST', '/api/auth/register', { body })
    },
    look({ records }) {
      const user = records.of(USERS).find({ email: GUEST })
      // Without an account there is no id to search by, so rewards and referrals count as none. An
      // account that lacks its reward or its referral gives a mix that the test refuses.
      const entries = user ? records.of(LEDGER_ENTRIES).list({ ownerId: user.id }) : []
      return {
        accounts: Number(!!user),
        rewards: entries.filter(({ reason }) => reason === 'signup').length,
        referrals: user ? records.of(REFERRALS).count({ customerId: user.id }) : 0,
      }
    },
    nothing: { accounts: 0, rewards: 0, referrals: 0 },
    all: { accounts: 1, rewards: 1, referrals: 1 },
  },

  'a newcomer accepts an invite': {
    async prepare({ post, platform }) {
      const { id: roomId } = (await post('/rooms', { roomName: 'Backstage' })).data
      await post('/team/members', { email: GUEST, role: 'cohost', roomIds: [roomId] })
      // The token is read from the invitation mail once, and the repeat uses the same link.
      // Accepting must create the account and activate the place together: an account with a place
      // still 'pending' fits neither state.
      const path = `/api/invite/${await readLinkToken(platform, GUEST, '/invite/')}/accept`
      const consent = { acceptedTerms: true, ageConfirmed: true }
      const body = { mode: 'create', name: 'Gus New', password: PASSWORD, ...consent }
      return (left) => left.call('POST', path, { body })
    },
    look: ({ records }) => ({
      accounts: records.of(USERS).count({ email: GUEST }),
      place: records.of(TEAM_MEMBERS).find({ email: GUEST })?.status,
    }),
    nothing: { accounts: 0, place: 'pending' },
    all: { accounts: 1, place: 'active' },
  },

  'a room gets a waiting room while a meeting runs': {
    async prepare({ platform, token }) {
      // Hana's entry makes the meeting run. Without it there would be no stored host controls, and
      // the change would have just one place to reach instead of two.
      await enter(platform, 'Hana', { token })
      const room = platform.records.of(ROOMS).find({ roomPermalink: 'demo' })
      const body = { waitingRoomEnabled: true }
      return (left) => left.call('POST', `/api/rooms/${room?.id}`, { token, body })
    },
    look: ({ records, dataFolder }) => ({
      room: records.of(ROOMS).find({ roomPermalink: 'demo' })?.waitingRoomEnabled ?? false,
      meeting: readHostControls(dataFolder).waitingRoomEnabled ?? false,
    }),
    nothing: { room: false, meeting: false },
    all: { room: true, meeting: true },
  },

  'a password is reset': {
    async prepare({ post, platform }) {
      await post('/auth/recovery', { email: MEMBER })
      // The mailed code is read once, so a repeat sends a code that may already be used up. Its
      // answer is ignored; what counts is that the new password works and that one mail went out.
      const body = { email: MEMBER, code: await readSixDigits(platform, MEMBER), password: NEW_PASSWORD }
      return (left) => left.call('POST', '/api/auth/recoveryWithCode', { body })
    },
    async look(platform) {
      // Tries a real login, since it is the effect of the stored password that matters. Exactly
      // one of the two passwords may work at any time; both or neither fits no expected state.
      const letIn = async (password: string) =>
        (await platform.call('POST', '/api/auth/login', { body: { email: MEMBER, password } })).status === 200
      return {
        isOld: await letIn(PASSWORD),
        isNew: await letIn(NEW_PASSWORD),
        mails: await mailsTo(platform, MEMBER, 'password was changed'),
      }
    },
    nothing: { isOld: true, isNew: false, mails: 0 },
    all: { isOld: false, isNew: true, mails: 1 },
  },

  'the last party signs a contract': {
    async prepare({ platform, token }) {
      const { copyId, signers } = await sendTestContract({ origin: platform.origin, token })
      await signByTestLink(platform.origin, signers[0])
      // A repeat may be refused because the host has already signed. The error is dropped for that
      // reason, and a first attempt that fails is still noticed, as the facts then never reach
      // `all`.
      return ({ origin }) => signAsTestHost({ origin, token }, copyId).catch(() => {})
    },
    async look(platform) {
      const [copy] = platform.records.of(COPIES).list({}, { descending: true, limit: 1 })
      // Looks at the first party's mailbox. The PDF and the mail follow from the signature as
      // later work, so two signatures with status 'none' or without a mail count as half done.
      const mails = await mailsTo(platform, copy?.parties[0]?.email ?? '', 'Signed: ')
      return { signatures: copy?.signatures.length, pdf: copy?.artifact.status, mails }
    },
    nothing: { signatures: 1, pdf: 'none', mails: 0 },
    all: { signatures: 2, pdf: 'ready', mails: 1 },
  },

  'a contract is sent to more people than one round of mails reaches': {
    async prepare({ platform, token }) {
      const { template } = await saveTestTemplate({ origin: platform.origin, token })
      const { templateId, templateRevision } = template
      const people = SIGNERS.map((email) => ({ name: 'Gus', email }))
      // The request key is drawn here and not in the action, so that a repeat carries the same
      // one. Drawn anew each time, it would make the repeat a new request, with 50 copies possible
      // where 25 are expected.
      const body = { templateId, templateRevision, people, requestKey: randomUUID() }
      return (left) => left.call('POST', '/api/contracts-v1/send-group', { token, body })
    },
    async look(platform) {
      const copies = platform.records.of(COPIES).list()
      const invited = await Promise.all(SIGNERS.map((email) => mailsTo(platform, email)))
      // Reduces the 25 counts to the distinct ones. If each person got one mail this is [1]; if 20
      // did and 5 didn't it is [1, 0], and if somebody got two it contains a 2.
      return {
        copies: copies.filter(({ parties }) => SIGNERS.includes(parties[0]?.email ?? '')).length,
        invitations: [...new Set(invited)],
      }
    },
    nothing: { copies: 0, invitations: [0] },
    all: { copies: SIGNERS.length, invitations: [1] },
  },

  'a recording with captions is finished': {
    async prepare({ platform, token, post }) {
      const browsers = fakeBrowsers()
      await enter(platform, 'Hana', { token })
      const gus = await enter(platform, 'Gus', {})
      const { sid } = await post('/recording/start', { meetingId: 'demo' })
      await post('/recording/ready', { meetingId: 'demo', readyToken: browsers[0]?.readyToken })
      browsers[0]?.captures(3)
      const { sessionId } = await gus.ask('caption-health:subscribe', { channelName: 'demo', enabled: false })
      const segment = { id: `${gus.uid}|1`, speakerUid: gus.uid, text: 'Hello' }
      // This caption is sent before the action starts, so both expected states contain one word
      // entry. A crash while the recording is being finished must not lose it.
      await gus.ask('meeting-state:transcript-segment', { sessionId, segment })
      // A crash loses what isn't on the disk yet. The first part of a recording is complete when
      // the second begins.
      const take = join(platform.dataFolder, 'takes', `${newestRecording(platform)!.id}.part`)
      // Splitting gives one piece more than there are markers: two markers make three pieces,
      // which is the first length above 2. Reading as latin1 turns each byte into one character,
      // so the search works on binary data.
      const isKept = () => existsSync(take) && readFileSync(take, 'latin1').split('moof').length > 2
      await vi.waitUntil(isKept, PATIENCE)
      return async () => {
        // Goes to the original platform whatever platform the action is called with, since the
        // recording browser is connected there. This is why the deed can't be repeated on a copy.
        await post('/recording/stop', { meetingId: 'demo', sid })
        await vi.waitUntil(() => newestRecording(platform)?.status === 'completed', PATIENCE)
      }
    },
    async look(platform) {
      const { records } = platform
      // 'processing' is a passing state, neither before nor after. Reading the facts during it
      // would fail the comparison although the work is still going on.
      await vi.waitUntil(() => newestRecording(platform)?.status !== 'processing', PATIENCE)
      const { id, status, transcriptStatus, file } = newestRecording(platform)!
      const { segments = [] } = records.of(RECORDING_WORDS).find({ recordingId: id }) ?? {}
      return { status, transcriptStatus, hasVideo: !!file, words: segments.length }
    },
    nothing: { status: 'recording', transcriptStatus: 'recording', hasVideo: false, words: 1 },
    all: { status: 'completed', transcriptStatus: 'completed', hasVideo: true, words: 1 },
    isOver: true,
  },

  'a clip is cut anew': {
    async prepare({ platform, token }) {
      const clip = await vi.waitUntil(() => platform.records.of(CLIPS).find({ status: 'ready' }))
      // The new start is a fixed time, worked out once. From a clip that starts at 4 the repeat
      // asks for 5 again and doesn't move on to 6.
      const request = { token, body: { startTimeSeconds: clip.startTimeSeconds + 1 } }
      return async (left) => {
        await left.call('PUT', `/api/entities/repurposed-clip/${clip.id}`, request)
        // The cut goes on after the request is answered. Waiting here keeps the writes that
        // replace the video within the watched time, so that they become crash points too.
        await vi.waitUntil(() => left.records.of(CLIPS).get(clip.id)?.status === 'ready', PATIENCE)
      }
    },
    look: findLostVideos,
    nothing: { lost: [], forgotten: [] },
    all: { lost: [], forgotten: [] },
  },

  'a clip and the recording of another are deleted': {
    async prepare({ platform, token }) {
      const { records } = platform
      const clip = await vi.waitUntil(() => records.of(CLIPS).find({ status: 'ready' }))
      const recording = records.of(RECORDINGS).find({ ownerId: clip.ownerId, status: 'completed' })
      return async (left) => {
        await left.call('DELETE', `/api/entities/repurposed-clip/${clip.id}`, { token })
        await left.call('DELETE', `/api/recording/${recording?.id}`, { token })
      }
    },
    look: findLostVideos,
    nothing: { lost: [], forgotten: [] },
    all: { lost: [], forgotten: [] },
  },

  'the server starts at another port': {
    async prepare({ platform, token }) {
      const body = new FormData()
      body.append('avatar', new Blob([PNG_START]), 'photo.png')
      const { url } = (await platform.call('POST', '/api/upload/avatar', { token, body })).body
      await platform.call('PATCH', '/api/auth/profile', { token, body: { logo: url } })
      // The restart itself is the action. Its writes are watched, so a crash in the middle of
      // adapting stored addresses is covered.
      return (left) => left.restart()
    },
    async look({ origin, records }) {
      const logo = textOf(records.of(USERS).find({ email: HOST })?.logo)
      // The logo was stored as a full address. It has to begin with the origin the platform has
      // now, in a copy as well, or the picture would be looked for at the old port.
      return { isAtHome: logo.startsWith(`${origin}/`) }
    },
    nothing: { isAtHome: true },
    all: { isAtHome: true },
  },

  'somebody votes': {
    async prepare({ platform, token }) {
      const hana = await enter(platform, 'Hana', { token })
      const data = { title: 'Lunch?', options: [{ text: 'Yes' }, { text: 'No' }] }
      await hana.ask('meeting-state:element-add', {
        element: { id: 'poll', type: 'poll', data },
        stageScope: '',
      })
      const gus = await enter(platform, 'Gus', { participantId: 'guest-gus' })
      // Option, participant and delivery id are all the same in the repeat. It must be answered
      // with ok and still leave a single vote.
      const vote = { elementId: 'poll', optionIndices: [1], actionDelivery: { id: 'press' } }
      return async (left) => {
        const page = left === platform ? gus : await comeBack(left, gus)
        expect(await page.ask('meeting-state:poll-vote', vote)).toMatchObject({ ok: true })
      }
    },
    look: ({ records }) => ({ votes: records.of(POLL_VOTES).count() }),
    nothing: { votes: 0 },
    all: { votes: 1 },
  },

  'a host cancels a registration, and the next of the waitlist gets the seat': {
    async prepare(host) {
      const { id } = await planWebinar(host)
      const seats = { capacity_limit: 1, enable_waitlist: true }
      await host.platform.call('PUT', `/api/entities/scheduled-meeting/${id}`, {
        token: host.token,
        body: seats,
      })
      // One after the other, because the order decides who gets the single seat: Gus is
      // registered, and the next one is put on the waitlist. In parallel either could come first.
      for (const email of [GUEST, 'next@example.com']) await register(host.platform, id, email)
      const path = `/api/rooms/webinars/${id}/registrants/${GUEST}/turn-away`
      return (left) => left.call('PATCH', path, { token: host.token, body: {} })
    },
    // Cancelling, moving up and the mail belong together. A cancelled Gus with the other still
    // 'waitlisted' would be an empty seat that nobody was told about.
    look: async (platform) => ({
      gus: registrationsIn(platform).find({ email: GUEST })?.status,
      next: registrationsIn(platform).find({ email: 'next@example.com' })?.status,
      mails: await mailsTo(platform, 'next@example.com', "You're in"),
    }),
    nothing: { gus: 'registered', next: 'waitlisted', mails: 0 },
    all: { gus: 'cancelled', next: 'registered', mails: 1 },
  },

  'a webinar ends': {
    async prepare(host) {
      const { platform, token } = host
      const { id, roomId: room } = await planWebinar(host)
      await register(platform, id)
      const hana = await enter(platform, 'Hana', { room, token, join: { scheduledMeetingId: id } })
      await hana.ask('meeting-state:session-update', { webinarStarted: true })
      const [mail] = await readMessages(platform, GUEST)
      // The token is taken from the link in the registration mail. With it Gus enters as the
      // person who registered, which makes his registration 'active' and lets it become 'attended'
      // at the end.
      const registrationToken = /&r=(\S+)/.exec(mail?.text ?? '')?.[1]
      const door = { registrationToken, registrationDevice: 'gus' }
      const gus = await enter(platform, 'Gus', { room, door })
      const element = { id: 'lot', type: 'auction', name: 'Print', data: { item: { name: 'Print' } } }
      await hana.ask('meeting-state:element-add', { element })
      const { elements } = await hana.ask('meeting-state:stage-sync')
      // The session id exists only after the auction was added to the stage, hence the
      // `stage-sync` in between. The bid of Gus must come after the start; ending the webinar then
      // turns it into his order and bill.
      await hana.ask('auction:start', { sessionId: elements[0].data._auctionSession.id })
      await gus.ask('meeting-state:auction-bid', { amount: 100 })
      await hana.ask('oxa:invite')
      await hana.ask('oxa:edit', { op: 'todos_update', args: { add: [{ text: 'Send the slides' }] } })
      // Sent through Hana's page, which is connected to the original. No copy has this connection,
      // so a copy must reach one of the two states by itself.
      return () => hana.ask('meeting-state:end')
    },
    look: async (platform) => ({
      runs: platform.records.of(RUNS).count(),
      status: registrationsIn(platform).find({ email: GUEST })?.status,
      recaps: await mailsTo(platform, HOST, 'Recap from Oxa'),
      orders: ordersOf(platform, GUEST).length,
      bills: await mailsTo(platform, GUEST, 'Payment Reminder'),
    }),
    nothing: { runs: 0, status: 'active', recaps: 0, orders: 0, bills: 0 },
    // The webinar, and the meeting around it.
    all: { runs: 2, status: 'attended', recaps: 1, orders: 1, bills: 1 },
    isOver: true,
  },
}

let platform: TestPlatform
// Also runs when a test fails halfway. It stops the original platform only; the copies are stopped
// by `crashBeforeEachWrite` after their check.
afterEach(async () => {
  pages.splice(0).forEach((page) => page.close())
  vi.unstubAllEnvs()
  await platform.stop()
})

// A deed starts one more platform for each crash point, one after another, so a test takes far
// longer than a single wait of `PATIENCE`.
vi.setConfig({ testTimeout: 180_000 })

it.each(Object.entries(DEEDS))('%s: a crash leaves all that belongs to it, or nothing', async (_, deed) => {
  const { prepare, look, nothing, all, isOver } = deed
  platform = await startTestPlatform({ seed: 'checks', settings: SETTINGS })
  const happen = await prepare(hostOf(platform, await platform.signIn()))
  // Makes sure that the action hasn't happened yet. Otherwise a preparation that already did the
  // work could let the deed pass without testing anything.
  expect(await look(platform)).toEqual(nothing)
  await crashBeforeEachWrite(platform, happen, { settings: SETTINGS }, async (left) => {
    // Either state is fine, depending on whether the crash came before or after the deciding
    // write. Any mixture of the two fails.
    expect([nothing, all]).toContainEqual(await look(left))
    // People who got no answer try again.
    if (isOver) return
    await happen(left)
    // The remaining work is awaited before this check begins, but not after the repeat. Mails and
    // files may therefore arrive late, and the facts are read again until they fit or the time is
    // up.
    await vi.waitFor(async () => expect(await look(left)).toEqual(all), PATIENCE)
  })
  // The run without a crash must be complete as well. No waiting is needed, as
  // `crashBeforeEachWrite` let the original finish its due work before it started the copies.
  expect(await look(platform)).toEqual(all)
})
