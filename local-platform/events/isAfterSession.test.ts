/*
 * Checks when a session lets go of the room it was held in. Each test plans a session in the room
 * `demo`, brings in its host and guests, and moves the test clock past the planned time. A later
 * guest then shows whether the room still counts as the session's, by a co-host's access to it or
 * by the name the guest sees.
 */
import { expect, it } from 'vitest'
import { startLiveTest } from '../live/startLiveTest'

const test = startLiveTest()

it('gives the co-hosts of a session nothing of what its host does in the same room after it', async () => {
  const { platform, host, page, moveClock } = test
  const [hana, cole] = [await platform.signIn(), await platform.signIn('other@example.com')]
  const body = {
    title: 'Panel',
    room_id: 'demo',
    session_type: 'meeting',
    duration_minutes: 30,
    scheduled_start: new Date(),
    co_host_emails: ['other@example.com'],
  }
  const { id } = (await platform.call('POST', '/api/entities/scheduled-meeting', { token: hana, body })).body
  // Asks with the co-host's token, not the host's. Any status but 200 counts as having no access.
  const readsRoom = async () =>
    (await platform.call('GET', '/api/agora/meeting-state/demo', { token: cole })).status === 200
  const see = (name: string) => page(name, { door: { registrationDevice: name } }).enter()
  await host({ join: { scheduledMeetingId: id } }).enter()
  expect(await readsRoom(), 'before the first guest').toBe(true)
  const ada = await see('Ada')
  // 40 minutes go beyond the 30 planned, but the first guest is still inside when the second
  // comes, so the session goes on and the co-host keeps access.
  await moveClock(40 * 60_000)
  const bob = await see('Bob')
  expect(await readsRoom(), 'the session takes longer').toBe(true)
  for (const guest of [ada, bob]) await guest.ask('meeting-state:leave', { leftOnPurpose: true })

  // The co-host enters before the next guest, so his own presence keeps his access. Once both have
  // left, another guest comes without him, and access must be gone although the host never left.
  const there = await page('Cole', { token: cole }).enter()
  const bea = await see('Bea')
  expect(await readsRoom(), 'with the host when she comes').toBe(true)
  for (const guest of [there, bea]) await guest.ask('meeting-state:leave', { leftOnPurpose: true })
  await see('Cem')
  expect(await readsRoom()).toBe(false)
})

it("never names the next client's meeting after an appointment that ended early", async () => {
  const { platform, host, page, moveClock } = test
  const token = await platform.signIn()
  const plan = { title: 'Divorce of Ann', room_id: 'demo', session_type: 'meeting', duration_minutes: 60 }
  const body = { ...plan, scheduled_start: new Date() }
  const { id } = (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body
  await host({ join: { scheduledMeetingId: id, sessionName: plan.title } }).enter()
  const see = (name: string) => page(name, { door: { registrationDevice: name } }).enter()
  // Reads the name from the guest's own snapshot, because what matters is what that guest gets to
  // see.
  const titleFor = async (guest: Awaited<ReturnType<typeof see>>) =>
    (await guest.snapshot()).body.snapshot.sessionName
  // Comes and leaves at once, then returns with the same `registrationDevice`. So short a visit
  // must not use up the appointment.
  const late = await see('Ann')
  await late.ask('meeting-state:leave', { leftOnPurpose: true })
  const ann = await see('Ann')
  expect(await titleFor(ann), 'she had only tried her camera').toBe(plan.title)
  await moveClock(45 * 60_000)
  await ann.ask('meeting-state:leave', { leftOnPurpose: true })
  // The guest left after 45 of the 60 planned minutes. Another 50 bring the clock to 95, so the
  // next guest comes well after the planned end.
  await moveClock(50 * 60_000)
  const bea = await see('Bea')
  expect(await titleFor(bea)).not.toBe(plan.title)
})

it('never names it after an appointment whose link the host opened only when the guest was there', async () => {
  const { platform, host, page, moveClock } = test
  const token = await platform.signIn()
  const plan = { title: 'Cancer of Bea', room_id: 'demo', session_type: 'meeting', duration_minutes: 30 }
  const body = { ...plan, scheduled_start: new Date() }
  const { id } = (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body
  // The host enters without a meeting id here. The id only arrives with the second entry below,
  // when the guest is already in the room.
  await host().enter()
  const see = (name: string) => page(name, { door: { registrationDevice: name } }).enter()
  const bea = await see('Bea')
  const hana = await host({ join: { scheduledMeetingId: id, sessionName: plan.title } }).enter()
  await moveClock(20 * 60_000)
  await bea.closeTab()
  // A closed tab sends no leave request, so the test waits until the host is told of the guest's
  // changed connection before it moves the clock on. The 20 and 25 minutes add up to 45, past the
  // 30 planned.
  await hana.next(
    'meeting-state:participant-connection',
    ({ participantId }) => participantId === bea.participantId,
  )
  await moveClock(25 * 60_000)
  const { sessionName } = (await (await see('Cem')).snapshot()).body.snapshot
  expect(sessionName).not.toBe(plan.title)
})
