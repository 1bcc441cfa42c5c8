/*
 * Runs the waitlist end to end: requests go through the API of one test platform that all tests
 * share, and the checks read the host's list and the mailbox. Each test plans an event under its
 * own title, which is also the domain of its people's addresses, so registrations and mails of
 * different tests don't mix. A test then frees seats, changes the event or decides about people,
 * and compares who is registered with who still waits.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startTestPlatform, type TestPlatform } from '../../startTestPlatform'
import { readMessages } from '../../testMailbox'

let platform: TestPlatform
let token: string
beforeAll(async () => {
  platform = await startTestPlatform({ seed: 'checks' })
  token = await platform.signIn()
})
afterAll(() => platform.stop())

const call = async (method: string, path: string, body?: object) =>
  (await platform.call(method, `/api${path}`, { body, token })).body

/** A full webinar of one seat: the first of these people has it, the others wait in their order. */
async function planFull(title: string, names: readonly string[], more: object = {}) {
  const seats = { capacity_limit: 1, enable_waitlist: true, require_registration: true }
  const webinar = { title, session_type: 'webinar', scheduled_start: '2099-01-01T10:00:00Z', ...seats }
  const { id } = await call('POST', '/entities/scheduled-meeting', webinar)
  const addressOf = (name: string) => `${name}@${title}.example`
  const register = (name: string) =>
    call('POST', '/auth/pre-register', { meetingId: id, firstName: name, email: addressOf(name) })
  // One after another, because the place in line follows the order of sign-up.
  for (const name of names) await register(name)
  const change = (changes: object) => call('PUT', `/entities/scheduled-meeting/${id}`, changes)
  // Changes come after the sign-ups. With manual approval from the start, the first person would
  // be pending instead of seated.
  if (Object.keys(more).length > 0) await change(more)
  const list = `/rooms/webinars/${id}/registrants`
  // Reversed, so that names stand in the order of sign-up, as the expectations write them.
  const listBy = async (status: string): Promise<string[]> =>
    (await call('GET', list)).registrants
      .filter((one: { status: string }) => one.status === status)
      .map(({ firstName }: { firstName: string }) => firstName)
      .toReversed()
  return {
    register,
    change,
    seated: () => listBy('registered'),
    waiting: () => listBy('waitlisted'),
    turnAway: (...some: string[]) =>
      call('POST', `${list}/bulk`, { action: 'turn_away', emails: some.map(addressOf) }),
    approve: (...some: string[]) =>
      call('POST', `${list}/bulk`, { action: 'approve', emails: some.map(addressOf) }),
    promote: (name: string) => call('PATCH', `${list}/${addressOf(name)}/approve`, {}),
    seats: async () => (await call('GET', list)).registration.seats,
    remove: (name: string) => call('DELETE', `${list}/${addressOf(name)}`),
    putOnWaitlist: async (name: string) => {
      const [{ id: registrationId }] = await call(
        'GET',
        `/entities/webinar-registration?email=${addressOf(name)}`,
      )
      return call('PUT', `/entities/webinar-registration/${registrationId}`, { status: 'waitlisted' })
    },
    // The latest mail comes first.
    mailsTo: async (name: string) =>
      (await readMessages(platform, addressOf(name))).map(({ subject = '' }) => subject),
  }
}

it('gives each free seat to the person who has waited longest, and mails the link', async () => {
  const event = await planFull('order', ['ann', 'bo', 'cy', 'di', 'ed'])
  await event.turnAway('ann')
  expect([await event.seated(), await event.waiting()]).toEqual([['bo'], ['cy', 'di', 'ed']])
  expect(await event.mailsTo('bo')).toEqual(["You're in: order", "You're on the waitlist for order"])
  const [mail] = await readMessages(platform, 'bo@order.example')
  // The personal link carries its token in the parameter `r`, after the room.
  expect(mail?.text).toContain('&r=')

  await event.change({ capacity_limit: 2 })
  expect(await event.seated()).toEqual(['bo', 'cy'])
  // There are more people than seats now, so somebody who leaves doesn't free one.
  await event.change({ capacity_limit: 1 })
  // Two people hold seats with a limit of 1. Once bo is gone, 1 - 1 leaves no free seat, so di
  // keeps waiting.
  await event.remove('bo')
  expect([await event.seated(), await event.waiting()]).toEqual([['cy'], ['di', 'ed']])
  // People who are turned away together don't get each other's seats.
  await event.turnAway('cy', 'di')
  expect(await event.seated()).toEqual(['ed'])
  // The list alone wouldn't show whether di had a seat for a moment; the mail would.
  expect(await event.mailsTo('di')).not.toContain("You're in: order")
})

it('lets nobody overtake a long waitlist while it moves up', async () => {
  // More than two rounds of 20: 45 people move up as 20, 20 and 5, and other requests can come in
  // between.
  const waiting = Array.from({ length: 45 }, (_, index) => `guest${index}`)
  const event = await planFull('rush', ['ann', ...waiting])
  // With 46 seats and one taken, 45 are free, but 45 people are in line for them, so a newcomer
  // has to wait. Before the change, the event is simply full.
  const [, late] = await Promise.all([event.change({ capacity_limit: 46 }), event.register('late')])
  expect(late).toMatchObject({ waitlisted: true })
  // Polled, because later rounds can still be running when the change has been answered.
  await expect.poll(event.seated).toEqual(['ann', ...waiting])
  expect(await event.waiting()).toEqual(['late'])
})

it.each([
  ['hosts approve each registration', { approval_mode: 'manual' }],
  ['the event is cancelled', { status: 'cancelled' }],
  ['its date has passed', { scheduled_start: '2020-01-01T10:00:00Z' }],
])('moves nobody up when %s', async (why, changes) => {
  const event = await planFull(why.replaceAll(' ', '-'), ['ann', 'bo'], changes)
  await event.turnAway('ann')
  expect([await event.seated(), await event.waiting()]).toEqual([[], ['bo']])
})

it('gives the last seats to those who asked first, in whatever order the host has selected them', async () => {
  // Manual approval keeps the second seat free until the host decides, as nobody moves up
  // automatically.
  const event = await planFull('asked', ['ann', 'bo', 'cy', 'di'], {
    approval_mode: 'manual',
    capacity_limit: 2,
  })
  await event.approve('di', 'cy', 'bo')
  expect([await event.seated(), await event.waiting()]).toEqual([
    ['ann', 'bo'],
    ['cy', 'di'],
  ])
})

it('keeps people on the waitlist whom the host has put there', async () => {
  const event = await planFull('by-hand', ['ann', 'bo'])
  // This frees ann's seat for bo. She signed up first, but a status set by hand takes her out of
  // the line.
  await event.putOnWaitlist('ann')
  expect([await event.seated(), await event.waiting()]).toEqual([['bo'], ['ann']])
  await event.change({ capacity_limit: 5 })
  expect(await event.waiting()).toEqual(['ann'])
  // Four seats are free and nobody is in line for them, as ann doesn't count, so cy gets one at
  // once.
  expect(await event.register('cy')).toMatchObject({ registered: true })
})

it('lets the host send the replay to people who still wait after a full event', async () => {
  const event = await planFull('over', ['ann', 'bo', 'cy'])
  expect(await event.promote('bo')).toMatchObject({ success: false })
  expect((await event.seats()).full).toBe(true)
  await event.change({ status: 'ended' })
  expect((await event.seats()).full).toBe(false)
  expect(await event.promote('bo')).toMatchObject({ success: true, result: { outcome: 'approved' } })
  expect([await event.seated(), await event.waiting()]).toEqual([['ann', 'bo'], ['cy']])
  // Two people are registered but one seat is taken, because a registration for the replay uses
  // none: 2 - 1 = 1.
  expect(await event.seats()).toMatchObject({ limit: 1, taken: 1 })
})
