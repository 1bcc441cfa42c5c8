/*
 * Checks the audience figures from outside: pages enter a live meeting in the demo room, act and
 * leave, the host's side ends it, and the statistics are then read over HTTP. A meeting is ended
 * before its figures are read, and where the records already hold other sessions, the tests
 * compare with a figure taken beforehand or filter by host. The later tests cover registrations,
 * clicks on co-host links, months in another time zone, and two planned meetings that follow each
 * other in one room.
 */
import { expect, it } from 'vitest'
import { ORDERS } from '../../commerce/orders/orders'
import { startLiveTest } from '../../live/startLiveTest'
import { entityKind } from '../entities/entityRules'
import { ROOMS } from '../rooms/roomRecord'

const test = startLiveTest()

async function ask(method: string, path: string, body?: object, email?: string) {
  return test.platform.call(method, `/api${path}`, { token: await test.platform.signIn(email), body })
}
/**
 * Signs in anew for each call; without an email, the default user of the test platform asks.
 */
const stats = async (filters: object, email?: string) =>
  (await ask('POST', '/functions/analytics.getGlobalStats', filters, email)).body

it('counts a meeting that was held, for its host, its mode and its workspace only', async () => {
  const before = await stats({ range: '7d' })
  const ada = await test.page('Ada', { token: await test.platform.signIn('ada@example.com') }).enter()
  const gus = await test.page('Gus').enter()
  await test.page('Nia').enter()
  // Ada reacts too, but she started the meeting and so is no guest. If she counted, two people
  // would be engaged among two guests, and the rate below would be 100 instead of 50.
  for (const one of [ada, gus]) await one.ask('meeting-state:reaction', { reaction: '🎉' })
  await ask('POST', '/agora/force-end-meeting/demo', {})
  const after = await stats({ range: '7d' })
  expect(after.totalAttendees).toBe(before.totalAttendees + 2)
  // The meeting had no registrants.
  expect(after.conversionFunnel).toEqual(before.conversionFunnel)
  // The records already hold sessions older than a week, so the wider range must give more.
  expect((await stats({ range: '12m' })).totalAttendees).toBeGreaterThan(after.totalAttendees)
  // The host's id comes from the filter options of the reply, the same list from which a reader
  // would choose.
  const host = after.filterOptions.hosts.find(({ label }: { label: string }) => label === 'Ada Admin').id
  // Of her two guests, one has reacted.
  expect(await stats({ host })).toMatchObject({ totalAttendees: 2, engagementRate: 50 })
  expect(await stats({ host, mode: 'webinar' })).toMatchObject({ totalAttendees: 0 })
  expect(await stats({}, 'other@example.com')).toMatchObject({ totalAttendees: 0, topSessions: [] })
  expect(await stats({}, 'cole@example.com')).toMatchObject({ success: false })
})

it('counts whoever bids, orders or answers a form as engaged, and not who only watches', async () => {
  const ada = await test.page('Ada', { token: await test.platform.signIn('ada@example.com') }).enter()
  // They enter one after another, and after Ada. The first participant of a meeting counts as its
  // starter, so she has to come first.
  const [gus, nia, tom] = [
    await test.page('Gus').enter(),
    await test.page('Nia').enter(),
    await test.page('Tom').enter(),
  ]
  // Eve does nothing, which makes her the fourth guest and the only one who isn't engaged.
  await test.page('Eve').enter()
  const elements = [
    { id: 'lot', type: 'auction', name: 'Print', data: { item: { name: 'Print' }, starting_price: 100 } },
    { id: 'form', type: 'lead_capture', name: 'Guide', data: { design: { v: 2 } } },
  ]
  for (const element of elements) await ada.ask('meeting-state:element-add', { element })
  // The auction was added first, so it is the first element. Its session id is given by the
  // platform and can only be read back from the stage.
  const [lot] = (await ada.ask('meeting-state:stage-sync')).elements
  await ada.ask('auction:start', { sessionId: lot.data._auctionSession.id })
  expect(await gus.ask('meeting-state:auction-bid', { amount: 100 })).toMatchObject({ accepted: true })
  // The form goes over plain HTTP without a token, so the grant from Nia's page is what connects
  // it with her as a participant.
  const form = { leadCaptureId: 'form', formData: { email: 'nia@example.com' }, admissionGrant: nia.grant }
  expect((await test.platform.call('POST', '/api/leads/submit', { body: form })).status).toBe(200)
  // An order that is already in the records will do, because only its binding to Tom matters.
  const order = test.platform.records.of(ORDERS).find({})
  expect((await tom.ask('checkout:bind-order', { orderId: order?.id })).ok).toBe(true)
  await ask('POST', '/agora/force-end-meeting/demo', {})
  const { hosts } = (await stats({})).filterOptions
  const host = hosts.find(({ label }: { label: string }) => label === 'Ada Admin').id
  // Gus, Nia and Tom are 3 of 4 guests, hence 75. No range is given, so the last 30 days count.
  expect(await stats({ host })).toMatchObject({ totalAttendees: 4, engagementRate: 75 })
})

it('counts who registers for a coming event, until that is cancelled', async () => {
  const registered = async () => (await stats({ range: '7d' })).conversionFunnel.registered
  const before = await registered()
  // The event starts tomorrow, but its figures count as of now at the latest, so they fall within
  // the 7 days.
  const scheduledStart = new Date(Date.now() + 86_400_000).toISOString()
  const webinar = { title: 'Scales', sessionType: 'webinar', scheduledStart, requireRegistration: true }
  const { id } = (await ask('POST', '/entities/scheduled-meeting', webinar)).body
  const rita = { meetingId: id, email: 'rita@example.com', firstName: 'Rita' }
  await test.platform.call('POST', '/api/auth/pre-register', { body: rita })
  expect(await registered()).toBe(before + 1)
  // The event never started, so cancelling drops it from the figures together with Rita's
  // registration.
  await ask('PUT', `/entities/scheduled-meeting/${id}`, { status: 'cancelled' })
  expect(await registered()).toBe(before)
})

it('counts the clicks on a co-host’s link, and each browser that joined after one as a conversion', async () => {
  const { records } = test.platform
  const room = records.of(ROOMS).find({ roomPermalink: 'demo' })!
  // The stored total of 9 differs on purpose from the four clicks below: the reply must count the
  // clicks themselves.
  const link = records
    .of(entityKind('attribution-link'))
    .create({ ownerId: room.ownerId, meetingId: room.id, shortCode: 'abc', totalClicks: 9 })
  for (const registrationDevice of ['of Gus', 'of Gus', 'of Nia', 'of Hana']) {
    const click = { linkId: link.id, registrationDevice }
    await test.platform.call('POST', '/api/entities/link-click', { body: click })
  }
  // Hana's browser has clicked as well, but she enters as the host, which is no conversion.
  await test.host({ door: { registrationDevice: 'of Hana' } }).enter()
  for (const registrationDevice of ['of Gus', 'of Gus', 'of Tom'])
    await test.page('Guest', { door: { registrationDevice } }).enter()
  const { body } = await ask('GET', `/rooms/cohost-attribution/${room.id}`)
  const found = body.data.links.find(({ token }: { token: string }) => token === 'abc')
  // All four clicks count, also the repeated one. Of the browsers, Gus's joined twice but converts
  // once, Nia's never joined, and Tom's never clicked.
  expect(found).toMatchObject({ clickCount: 4, conversions: 1 })
})

it('counts a meeting in the month that the reader’s calendar shows', async () => {
  // Half past midnight in London is still the evening before in New York.
  await test.moveClock(Date.UTC(new Date().getUTCFullYear() + 1, 1, 1, 0, 30) - Date.now())
  const ada = await test.page('Ada', { token: await test.platform.signIn('ada@example.com') }).enter()
  const gus = await test.page('Gus').enter()
  await ada.ask('meeting-state:reaction', { reaction: '🎉' })
  await gus.ask('meeting-state:reaction', { reaction: '🎉' })
  await ask('POST', '/agora/force-end-meeting/demo', {})
  // The first series holds the attendees, with the current month as its last value.
  const attendeesByMonth = async (timezone: string) => (await stats({ timezone })).seriesData[0].values
  expect((await attendeesByMonth('UTC')).at(-1)).toBe(1)
  // Now it is noon on 1 February in UTC and morning of the same day in New York. Had the clock
  // stayed at 00:30, New York's last month would still be January, and both readers would see the
  // meeting in their last value.
  await test.moveClock(Date.UTC(new Date().getUTCFullYear() + 1, 1, 1, 12) - Date.now())
  const [inLondon, inNewYork] = [await attendeesByMonth('UTC'), await attendeesByMonth('America/New_York')]
  // The meeting began at 19:30 on 31 January in New York, so there it belongs to the month before.
  expect([inLondon.at(-1), inNewYork.at(-1)]).toEqual([1, 0])
  expect(inNewYork.at(-2)).toBe(inLondon.at(-2) + 1)
})

it('counts the guests of each planned meeting by themselves, also when the host stays from one to the next', async () => {
  const plan = async (title: string, inMinutes: number) => {
    const scheduled_start = new Date(Date.now() + inMinutes * 60_000)
    const body = { title, room_id: 'demo', session_type: 'meeting', scheduled_start, duration_minutes: 30 }
    const { id } = (await ask('POST', '/entities/scheduled-meeting', body)).body
    return { join: { scheduledMeetingId: id, sessionName: title } }
  }
  const before = (await stats({ range: '7d' })).totalAttendees
  const [first, next] = [await plan('Talk with Ida', 0), await plan('Talk with Nia', 30)]
  // Guests bring only the name of the session. The host alone enters with the id of the planned
  // meeting.
  const come = (name: string, { join }: typeof first) =>
    test.page(name, { join: { sessionName: join.sessionName } }).enter()
  await test.host(first).enter()
  const guests = [await come('Ida', first), await come('Her friend', first)]
  await guests[0]?.ask('meeting-state:chat-message', { message: { id: 'hi', message: 'Hello' } })
  await guests[0]?.ask('meeting-state:reaction', { reaction: '🎉' })
  // Both guests of the first meeting are gone before Nia comes, while the host stays.
  for (const guest of guests) await guest.ask('meeting-state:leave', { leftOnPurpose: true })
  // Nia arrives two minutes before the second meeting is due and must still count for that one.
  await test.moveClock(28 * 60_000)
  await come('Nia', next)
  await test.moveClock(32 * 60_000)
  await ask('POST', '/agora/force-end-meeting/demo', {})
  expect((await stats({ range: '7d' })).totalAttendees).toBe(before + 3)
  const figures = await ask('POST', '/functions/analytics.getWebinarStats', {
    webinarId: next.join.scheduledMeetingId,
  })
  // Ida's reaction and her friend's visit stay with the first meeting. The rate is null rather
  // than 0, because nothing is known of what Nia did.
  expect(figures.body).toMatchObject({ totalAttendees: 1, totalReactions: 0, engagementRate: null })
  expect(figures.body).not.toHaveProperty('totalChatMessages')
})
