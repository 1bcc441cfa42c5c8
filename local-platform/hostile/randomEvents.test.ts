/*
 * Plays days of one room against a test platform, minute by minute, and fails if a guest is kept
 * outside too long, walks in on strangers, or an event that was held isn't over. A day's number
 * seeds one stream of draws, which decides kinds, hosts, times and ways of leaving. In each minute
 * the clock moves first, then hosts act, then guests try the door, so a guest finds a host who
 * came in the same minute. Faults and the story collect in two module variables, which are emptied
 * after each test.
 */
import { afterEach, expect, it } from 'vitest'
import { MINUTE_MS } from '@protocol/durations'
import { startLiveTest } from '../live/startLiveTest'
import type { Any, TestPage } from '../live/TestPage'
import { readMessages } from '../testMailbox'
import { drawFrom } from './drawFrom'

/**
 * Random days of one room with several events. Hosts and guests come early or late, stay longer, or
 * lose the connection. People who came for an event must get in once its host is there, and each
 * event must be over after it was held. On the third day, colleagues are early for each other's
 * events.
 * `HALVO_DAYS=1-100` tests that many days. A number always gives the same day.
 */
const [from = 3, to = from] = (process.env.HALVO_DAYS ?? '3').split('-').map(Number)
/**
 * In minutes. It is both an event's duration and the distance between two starts, so each event is
 * planned to begin just when the previous one ends.
 */
const LENGTH = 20
const HOSTS = { Hana: 'host@example.com', Ada: 'ada@example.com' }
const KINDS = {
  class: { session_type: 'meeting' },
  course: { session_type: 'meeting', require_registration: true },
  webinar: { session_type: 'webinar', require_registration: true },
}
/**
 * How many steps may pass before a page asks again, or before a room knows that the previous guests
 * have left.
 */
const PATIENCE = 3

/**
 * Times are minutes of the day. `waitsSince` is the first minute since which nothing has excused
 * the closed door, and goes back to null as soon as something does.
 */
interface Guest {
  name: string
  page: TestPage
  comesAt: number
  leavesAt: number
  isIn: boolean
  waitsSince: number | null
}
interface Event {
  id: string
  title: string
  kind: keyof typeof KINDS
  host: keyof typeof HOSTS
  start: number
  guests: Guest[]
  /** The host's page while they are in this event. Null otherwise. */
  page: TestPage | null
  /**
   * Only `hostGoes` sets 'over'. If the page is lost earlier, the state stays 'running', which is
   * what brings the host back.
   */
  state: 'ahead' | 'running' | 'over'
  isOnAir: boolean
  /**
   * Minutes from the planned start on in which the host's page and at least one guest were in.
   */
  metFor: number
}

const test = startLiveTest()
let faults: string[] = []
let story: string[] = []
afterEach(() => {
  faults = []
  story = []
})

/** The number of notices that each page had received when it last entered. */
const heardBefore = new WeakMap<TestPage, number>()

/**
 * A page that entered twice has also heard how its earlier stay ended, so only notices since its
 * last entry count. Before any entry, `slice(undefined)` takes the whole list.
 */
const hasLeft = (page: TestPage) =>
  !page.socket.connected ||
  page.everHeard.slice(heardBefore.get(page)).some(({ event }) => event === 'meeting-state:ended')

/**
 * Gives 'in' or the reason why not. The count is stored before connecting, so an end that arrives
 * during the join still counts.
 */
async function enter(page: TestPage): Promise<string> {
  const { status, body } = await page.askDoor()
  if (status !== 200) return body.code
  heardBefore.set(page, page.everHeard.length)
  await page.connect()
  return page.join()
}

async function walkThrough(seed: number) {
  const { platform, page, moveClock } = test
  const draw = drawFrom(seed)
  const pick = <One>(list: readonly One[]) => list[Math.floor(draw() * list.length)]!
  // Both ends are included. For -12 and 6 there are 19 values, and a draw of 0.5 gives -12 +
  // floor(9.5) = -3.
  const between = (least: number, most: number) => least + Math.floor(draw() * (most - least + 1))
  const tokens = { Hana: await platform.signIn(HOSTS.Hana), Ada: await platform.signIn(HOSTS.Ada) }
  const listEvents = async (): Promise<Any[]> =>
    (await platform.call('GET', '/api/entities/scheduled-meeting', { token: tokens.Hana })).body
  const beganAt = Date.now()
  let now = 0
  const tell = (text: string) => story.push(`${now} min: ${text}`)
  const blame = (text: string) => faults.push(`${text}, minute ${now}`)

  async function plan(index: number): Promise<Event> {
    const [kind, host] = [pick(Object.keys(KINDS) as (keyof typeof KINDS)[]), pick(['Hana', 'Ada'] as const)]
    // Starts are minutes 15, 35 and 55. The first 15 minutes leave room for guests who are up to
    // 12 minutes early.
    const [start, title] = [15 + index * LENGTH, `${kind} ${index}`]
    const scheduled_start = new Date(beganAt + start * MINUTE_MS)
    const body = { title, room_id: 'demo', scheduled_start, duration_minutes: LENGTH, ...KINDS[kind] }
    const made = await platform.call('POST', '/api/entities/scheduled-meeting', { token: tokens.Hana, body })
    const { id } = made.body
    const guests = []
    for (const letter of ['a', 'b']) {
      const name = `Guest ${index}${letter}`
      const email = `guest-${index}${letter}@example.com`
      await platform.call('POST', '/api/auth/pre-register', {
        body: { meetingId: id, email, firstName: name },
      })
      const [mail] = kind === 'class' ? [] : await readMessages(platform, email)
      // A class needs no registration, so its mail isn't read and the token stays undefined, as it
      // does if the mail has no such link.
      const registrationToken = /&r=(\S+)/.exec(mail?.text ?? '')?.[1]
      const door = { registrationToken, webinarId: id, registrationDevice: name, freshRoomEntry: true }
      // For a start at 35, a guest comes between 23 and 41 and leaves between 49 and 59, so early
      // ones meet the previous event.
      const times = { comesAt: start + between(-12, 6), leavesAt: start + LENGTH + between(-6, 4) }
      guests.push({ name, page: page(name, { door }), ...times, isIn: false, waitsSince: null })
    }
    return { id, title, kind, host, start, guests, page: null, state: 'ahead', isOnAir: false, metFor: 0 }
  }

  async function hostComes(event: Event) {
    const { id: scheduledMeetingId, title: sessionName, host } = event
    event.page = page(host, { token: tokens[host], join: { scheduledMeetingId, sessionName } })
    const end = await enter(event.page)
    if (end !== 'in') blame(`${host} STAYS OUTSIDE: ${end}`)
    event.state = 'running'
    tell(`${host} comes for ${event.title}`)
  }

  async function hostGoes(event: Event) {
    const how = pick(['ends it for all', 'says goodbye', 'closes the tab', 'falls asleep'])
    // A webinar gets this request whichever way of leaving was drawn. The page then still leaves
    // in the drawn way, and falling asleep sends nothing but the closed connection.
    if (event.kind === 'webinar') {
      const body = { webinarEnd: true }
      await platform.call('POST', '/api/agora/force-end-meeting/demo', { token: tokens[event.host], body })
    }
    if (how === 'ends it for all') await event.page?.ask('meeting-state:end')
    if (how === 'says goodbye') await event.page?.ask('meeting-state:leave', { leftOnPurpose: true })
    if (how === 'closes the tab') await event.page?.closeTab()
    event.page?.close()
    Object.assign(event, { page: null, state: 'over', isOnAir: false })
    tell(`${event.host} ${how}: ${event.title}`)
  }

  // One after the other, because the plans share one stream of draws. Run side by side, the timing
  // of requests would decide who gets which number, and a seed would no longer give the same day.
  const events = [await plan(0), await plan(1), await plan(2)]
  const plans = events.map((event) => ({
    event,
    comesAt: event.start + between(-9, 3),
    goesAt: event.start + LENGTH + between(-2, 6),
    startsAt: event.start + between(4, 6),
  }))
  const guests = events.flatMap((event) => event.guests)
  for (now = 0; now < 15 + 4 * LENGTH; now += 1) {
    // Read before the hosts act, so a webinar goes on air at the earliest one minute after another
    // has ended. It also keeps a running webinar from being started again.
    const wasOnAir = events.some((one) => one.isOnAir)
    await moveClock(now * MINUTE_MS)
    for (const { event, comesAt, goesAt, startsAt } of plans) {
      // Somebody else ended the event, or its host moved on to their own next one.
      if (event.page && hasLeft(event.page)) event.page = null
      if (now === comesAt || (event.state === 'running' && !event.page && now < goesAt)) {
        // A host's first coming takes them away from their other event. A return waits until they
        // are free, or the two events would pull them back and forth.
        const isElsewhere = events.some((one) => one !== event && one.host === event.host && one.page)
        if (now === comesAt || !isElsewhere) await hostComes(event)
      }
      // Only its host can end a webinar, so others have to wait.
      if (event.kind === 'webinar' && now >= startsAt && event.page && !wasOnAir) {
        await event.page.ask('meeting-state:session-update', { webinarStarted: true })
        event.isOnAir = true
        tell(`${event.title} is on air`)
      }
      if (now === goesAt && event.page) await hostGoes(event)
    }
    for (const event of events)
      for (const guest of event.guests) {
        if (guest.isIn && hasLeft(guest.page)) guest.isIn = false
        if (guest.isIn && now >= guest.leavesAt) {
          await guest.page.closeTab()
          guest.isIn = false
          tell(`${guest.name} goes`)
        }
        if (guest.isIn || now < guest.comesAt || now >= guest.leavesAt || event.state === 'over') continue
        const strangers = guests.filter((one) => one.isIn && !event.guests.includes(one))
        const end = await enter(guest.page)
        guest.isIn = end === 'in'
        if (guest.isIn) tell(`${guest.name} is in`)
        const isHostThere = event.page !== null
        if (guest.isIn && strangers.length > 0 && !isHostThere)
          blame(`${guest.name} WALKS IN on ${strangers[0]?.name}`)
        const isBusy = strangers.length > 0 || events.some((one) => one !== event && one.isOnAir)
        const isTime = event.kind === 'webinar' ? event.isOnAir : now >= event.start
        // `??=` keeps the first minute. Whoever waits since minute 20 is still tolerated at 23 and
        // blamed at 24.
        if (guest.isIn || !isHostThere || !isTime || isBusy) guest.waitsSince = null
        else guest.waitsSince ??= now
        if (guest.waitsSince !== null && now - guest.waitsSince > PATIENCE)
          blame(`${guest.name} is KEPT OUTSIDE: ${end}`)
      }
    for (const event of events)
      if (event.page && event.guests.some(({ isIn }) => isIn) && now >= event.start) event.metFor += 1
    // Stops at the first bad minute, so faults that only follow from it don't hide it.
    if (faults.length > 0) return
  }
  const states = await listEvents()
  for (const { id, title, metFor } of events) {
    const { currentStatus } = states.find((one) => one.id === id)
    if (metFor > 2 && currentStatus !== 'ended') blame(`${title} was held, and is ${currentStatus}`)
  }
}

const days = Array.from({ length: to - from + 1 }, (_, index) => from + index)
it.each(days)('brings the people of each event together: day %i', { timeout: 120_000 }, async (seed) => {
  await walkThrough(seed)
  expect(faults, story.join('\n')).toEqual([])
})
