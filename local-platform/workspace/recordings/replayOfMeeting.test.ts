/*
 * Checks which recording of a meeting becomes the replay for its registrants, and how long that
 * replay is. Each test plans a meeting with `openWorkshop`, makes one or more takes with `record`,
 * and finishes with `end`, which closes the meeting and returns the replay's length in whole
 * seconds, or null without one. Where the takes differ in length, the number shows which of them
 * was chosen. Time comes from the test's clock, so the order of the steps decides who was present
 * during which take.
 */
import { expect, it, vi } from 'vitest'
import { HOUR_MS, MINUTE_MS } from '@protocol/durations'
import { sessionsIn } from '../../events/eventRecords'
import { startLiveTest } from '../../live/startLiveTest'
import { fakeBrowsers } from '../../services/recorder/testing/fakeBrowsers'
import { readMessages } from '../../testMailbox'
import { RECORDINGS } from './recordingRecords'

const test = startLiveTest()
/**
 * Starting and finishing go on in the background, and `vi.waitUntil` would give up after one
 * second by default.
 */
const PATIENCE = { timeout: 20_000 }

/** A planned meeting with one registrant, its host in the room, and how many seconds its replay has. */
async function openWorkshop({ isOpenedByLink = true, startsInMs = 0, auto_record = false } = {}) {
  const { platform, host, page } = test
  const browsers = fakeBrowsers()
  const token = await platform.signIn()
  const post = async (path: string, body: object) =>
    (await platform.call('POST', `/api${path}`, { token, body })).body
  const plan = { title: 'Workshop', room_id: 'demo', session_type: 'meeting', require_registration: true }
  const event = await post('/entities/scheduled-meeting', {
    ...plan,
    auto_record,
    scheduled_start: new Date(Date.now() + startsInMs),
  })
  await post('/auth/pre-register', { meetingId: event.id, email: 'rita@example.com', firstName: 'Rita' })
  const [mail] = await readMessages(platform, 'rita@example.com')
  // Takes the value of the `r` parameter from the link in the mail. Without a mail or a link it
  // stays undefined, and Rita's page then has no registration to enter with.
  const registrationToken = /[?&]r=([\w.-]+)/.exec(mail?.text ?? '')?.[1]
  const byLink = { join: { scheduledMeetingId: event.id } }
  // Kept in a variable because `opensLink` replaces it: `end` must ask through the host's latest
  // visit.
  let hana = await host(isOpenedByLink ? byLink : {}).enter()
  const opensLink = async () => void (hana = await host(byLink).enter())
  // `moveClock` gets the total since the start, not the single step: two calls of `pass()` send
  // 5,000 and then 10,000.
  let ahead = 0
  /** Lets some time pass between two steps. */
  const pass = (ms = 5_000) => test.moveClock((ahead += ms))

  // Makes one take from start to stop. The fake browser adds up what it captures: `record(3)`
  // gives 3 seconds, and with `meanwhile` another 6 follow, so an unbroken take has 9.
  async function record(seconds: number, { meanwhile }: { meanwhile?: () => Promise<unknown> } = {}) {
    await pass()
    // The one before is still being saved.
    const sid = await vi.waitUntil(
      async () => (await post('/recording/start', { meetingId: 'demo' })).sid,
      PATIENCE,
    )
    // Reports the newest browser as ready with its own token, which exists only after the start
    // has been accepted.
    await post('/recording/ready', { meetingId: 'demo', readyToken: browsers.at(-1)?.readyToken })
    browsers.at(-1)?.captures(seconds)
    await pass()
    if (meanwhile) {
      await meanwhile()
      // The newest browser is looked up again because `meanwhile` may have split the take. These
      // seconds then belong to the new recording, and their doubled length tells the two apart.
      browsers.at(-1)?.captures(seconds * 2)
      await pass()
    }
    await post('/recording/stop', { meetingId: 'demo', sid })
    await pass()
  }
  async function end() {
    // The order matters: all recordings must be completed first, then the session, and only then
    // is its `replayRecordingId` read.
    await hana.ask('meeting-state:end')
    const recordings = () => platform.records.of(RECORDINGS).list({ eventId: event.id })
    await vi.waitUntil(() => recordings().every(({ status }) => status === 'completed'), PATIENCE)
    await vi.waitUntil(() => sessionsIn(platform).need(event.id).status === 'completed', PATIENCE)
    const replay = recordings().find(({ id }) => id === sessionsIn(platform).need(event.id).replayRecordingId)
    return replay?.file ? Math.round(replay.file.duration) : null
  }
  const rita = page('Rita', { door: { registrationToken, webinarId: event.id } })
  return { rita, record, opensLink, pass, end }
}

it('shows registrants what they have seen of a meeting, but not what its hosts recorded among themselves', async () => {
  const { rita, record, end } = await openWorkshop()
  await record(3)
  await rita.enter()
  await record(1)
  await rita.ask('meeting-state:leave', { leftOnPurpose: true })
  await record(5)
  // The takes have 3, 1 and 5 seconds, and Rita was in the room only for the one in the middle.
  expect(await end()).toBe(1)
})

it('shows them nothing of a meeting that was not recorded itself', async () => {
  const { rita, record, end } = await openWorkshop()
  await record(3)
  await rita.enter()
  await rita.ask('meeting-state:leave', { leftOnPurpose: true })
  expect(await end()).toBeNull()
})

it('shows them what the hosts have recorded for them when nobody could come', async () => {
  const { record, pass, end } = await openWorkshop({ startsInMs: HOUR_MS })
  // The take moves the clock by 10 minutes and four steps of 5 seconds, so the meeting ends long
  // before its planned hour.
  await record(3, { meanwhile: () => pass(10 * MINUTE_MS) })
  expect(await end()).toBe(9)
})

it.each([
  ['nothing of a host who waits in vain', [4], null],
  ['a class that nobody could attend', [40], 9],
  ['a class that nobody could attend, with a break', [20, 20], 9],
])('shows them %s, when the recording has begun by itself', async (_, parts, seconds) => {
  const { record, pass, end } = await openWorkshop({ auto_record: true })
  // One after the other, since a take can start only when the one before is saved. Two takes of 20
  // minutes still give 9 and not 18: the replay is a single recording.
  for (const minutes of parts) await record(3, { meanwhile: () => pass(minutes * MINUTE_MS) })
  expect(await end()).toBe(seconds)
})

it('shows them a meeting whose recording had begun before it, when its host had only opened the room', async () => {
  const { rita, record, end } = await openWorkshop({ isOpenedByLink: false })
  await record(2, { meanwhile: () => rita.enter() })
  // Two seconds were captured before Rita came and four after, so 6 would mean that the take had
  // not been split.
  expect(await end(), 'without what the host had recorded alone').toBe(4)
  const recordings = test.platform.records.of(RECORDINGS)
  const latest = recordings.list({}, { orderBy: 'startedAt', descending: true, limit: 2 })
  // The newest comes first: the part with Rita is open to registrants, and the older one is marked
  // as backstage.
  expect(latest.map(({ isBackstage }) => isBackstage)).toEqual([false, true])
})

it.each(['before', 'after'])(
  'shows them nothing of a client who is still there when its host opens its link, %s pressing Record',
  async (when) => {
    const { record, opensLink, pass, end } = await openWorkshop({ isOpenedByLink: false })
    await test.page('Ann').enter()
    if (when === 'before') await opensLink()
    // With "after", the host opens the link in the middle of the take; with "before", the take
    // runs through without a break. Neither may yield a replay, as Ann came in without a
    // registration.
    await record(2, { meanwhile: when === 'after' ? opensLink : undefined })
    await pass(MINUTE_MS)
    expect(await end()).toBeNull()
  },
)
