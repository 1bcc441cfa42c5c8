/*
 * Plays one day in a room for each row of a table and checks who gets in at its end. A row becomes
 * a list of pairs, a minute counted from the event's start and something that happens then. The
 * list is filled in any order, sorted by minute and played one by one while the test clock is
 * moved along. Planning and registering come before that, because the actions use the event's id
 * and the tokens from the mails. Ten minutes after the start, the test asks at the door for three
 * people and reads the event's status.
 */
import { expect, it } from 'vitest'
import { MINUTE_MS } from '@protocol/durations'
import { sessionsIn } from '../../events/eventRecords'
import { readMessages } from '../../testMailbox'
import { startLiveTest } from '../startLiveTest'
import type { TestPage } from '../TestPage'

/**
 * Two things in one room after each other, in every order in which people bring them about, while Max watches the room by its
 * plain address. Whatever was there before, and however the host comes to the second: its people get in, nobody else does or
 * reads what is written there, and it counts as held.
 */

const test = startLiveTest()
/** The minute at which the event begins, counted from the platform's start. */
const LEAD = 40

const EVENTS = {
  'a class': { session_type: 'meeting', require_registration: true },
  'a webinar': { session_type: 'webinar', require_registration: true },
  'an open webinar': { session_type: 'webinar', require_registration: false },
  'a live stream': { session_type: 'live_stream', require_registration: true },
} as const
/**
 * The wording counts, because the test reads it: a text that ends in "meeting" gets a planned
 * event of its own, and one that starts with "a colleague" is opened by Ada instead of Hana.
 */
type Before = 'nothing' | 'a quick call' | 'a call that runs over' | 'a meeting' | "a colleague's meeting"
/** The minute before or after the start at which its host comes; without one, they have stayed from before. */
type Host = readonly [way: 'stays'] | readonly [way: 'comes by its link' | 'opens the room', minute: number]
type Early = 'nobody' | 'a registrant' | 'a speaker'

// The minutes lie on different sides of the limits in the session code: -12 is before the ten
// minutes of EARLY_MS, -5 and -1 are within them, and 4 is after the start.
it.each<[keyof typeof EVENTS, Before, Host, Early]>([
  ['a class', 'nothing', ['opens the room', -12], 'a registrant'],
  ['a class', 'a quick call', ['stays'], 'a registrant'],
  ['a class', 'a meeting', ['comes by its link', -5], 'nobody'],
  ['a class', "a colleague's meeting", ['opens the room', -1], 'a registrant'],
  ['a webinar', 'nothing', ['opens the room', -12], 'a speaker'],
  ['a webinar', 'a quick call', ['opens the room', 4], 'a speaker'],
  ['a webinar', 'a call that runs over', ['comes by its link', -12], 'a registrant'],
  ['a webinar', 'a meeting', ['stays'], 'a registrant'],
  ['a webinar', "a colleague's meeting", ['comes by its link', -5], 'a speaker'],
  ['an open webinar', 'a meeting', ['opens the room', -1], 'nobody'],
  ['an open webinar', 'a call that runs over', ['stays'], 'nobody'],
  ['a live stream', 'nothing', ['comes by its link', 4], 'a speaker'],
  ['a live stream', 'a quick call', ['comes by its link', -5], 'a registrant'],
  ['a live stream', 'a meeting', ['stays'], 'a speaker'],
  ['a live stream', 'a call that runs over', ['opens the room', -5], 'nobody'],
  ['a live stream', "a colleague's meeting", ['comes by its link', -1], 'a registrant'],
])(
  'lets the people of %s in after %s, whose host %j, with %s there before',
  async (kind, before, host, early) => {
    const { platform, page, moveClock } = test
    const startsAt = Date.now() + LEAD * MINUTE_MS
    const tokens = { hana: await platform.signIn(), ada: await platform.signIn('ada@example.com') }
    const post = async (path: string, body: object) =>
      (await platform.call('POST', `/api${path}`, { token: tokens.hana, body })).body
    // Plans with Hana's token whoever opens the room later, so a colleague's meeting is Hana's
    // event, too, and Ada only comes to it.
    const plan = async (title: string, minute: number, settings: object): Promise<string> => {
      const scheduled_start = new Date(startsAt + minute * MINUTE_MS)
      const event = { title, room_id: 'demo', duration_minutes: 30, scheduled_start, ...settings }
      return (await post('/entities/scheduled-meeting', event)).id
    }
    const settings = EVENTS[kind]
    const id = await plan('Event', 0, settings)
    const isShow = settings.session_type !== 'meeting'

    /** Asks to be let in, as the page of somebody with a personal link, or with none. */
    async function tries(name: string, registrationToken?: string | null): Promise<boolean> {
      const known = { registrationToken, webinarId: id, registrationDevice: `browser of ${name}` }
      // A class is entered by the door of the room itself, which answers with a status. The people
      // of a show ask for a seat in the Viewer, where the answer is in the body.
      if (!isShow) return (await page(name, { door: known }).askDoor()).status === 200
      const seat = { viewerSessionId: `tab of ${name}`, name, ...known }
      return (
        (await platform.call('POST', '/api/webinar-viewer/demo/admit', { body: seat })).body.admitted === true
      )
    }
    async function register(name: string) {
      const email = `${name}@example.com`
      await platform.call('POST', '/api/auth/pre-register', {
        body: { meetingId: id, email, firstName: name },
      })
      const [mail] = await readMessages(platform, email)
      return /[?&]r=([\w.-]+)/.exec(mail?.text ?? '')?.[1]
    }
    const links = { rita: await register('rita'), rob: await register('rob') }

    const hosts = new Map<keyof typeof tokens, TestPage>()
    async function comes(who: keyof typeof tokens, scheduledMeetingId?: string) {
      const entered = page(who, {
        token: tokens[who],
        ...(scheduledMeetingId && { join: { scheduledMeetingId } }),
      })
      await entered.enter()
      // The old page closes only after the new one is in, so a host who comes again leaves no gap
      // in which the room is without them.
      hosts.get(who)?.close()
      hosts.set(who, entered)
    }
    /** Presses "Start" as soon as their page offers it. */
    async function start() {
      for (const one of hosts.values()) {
        const { snapshot } = (await one.snapshot()).body
        // The kind is read from the running session and not from the row, so nothing is started
        // while the room still holds a call. A webinar that has been launched is left alone when
        // the next round comes.
        if (snapshot?.sessionType === 'webinar' && !snapshot.webinarLaunchedAt)
          await one.ask('meeting-state:session-update', { webinarStarted: true })
        if (snapshot?.sessionType === 'livestream')
          one.tell('meeting-state:livestream-update', { isLiveStreaming: true })
      }
    }

    // Four rounds, because a host may come as late as minute 4. Sorting keeps the order of equal
    // minutes, so the round of minute 4 runs before that arrival and the one of minute 6 is the
    // first to find them.
    const day: [minute: number, happens: () => Promise<unknown>][] = [2, 4, 6, 8].map((minute) => [
      minute,
      start,
    ])
    if (before !== 'nothing') {
      const isEvent = before.endsWith('meeting')
      // With its 30 minutes, this meeting ends just when the event begins. The calls have no
      // event, and their link stays undefined.
      const earlier = isEvent
        ? await plan('Before', -30, { session_type: 'meeting', require_registration: false })
        : undefined
      const client = page('Cem', { door: { webinarId: earlier } })
      day.push([
        -30,
        async () => {
          await comes(before.startsWith('a colleague') ? 'ada' : 'hana', earlier)
          await client.enter()
        },
      ])
      // Cem is still there two minutes into the event when the call runs over. Otherwise he has
      // gone three minutes before it.
      day.push([
        before === 'a call that runs over' ? 2 : -3,
        () => client.ask('meeting-state:leave', { leftOnPurpose: true }),
      ])
    }
    const [way, minute] = host
    if (minute !== undefined)
      day.push([minute, () => comes('hana', way === 'comes by its link' ? id : undefined)])
    // Rita's answer is not checked here. Her knock, within the ten minutes before the start, is
    // what may make the event begin.
    if (early === 'a registrant') day.push([-6, () => tries('rita', links.rita)])
    if (early === 'a speaker') {
      const { speaker } = await post(`/webinar-speakers/${id}`, { name: 'Sam', email: 'sam@example.com' })
      const sam = page('Sam', {
        door: { registrationToken: new URL(speaker.link).searchParams.get('r'), webinarId: id },
      })
      day.push([-6, async () => (await sam.askDoor()).status === 200 && (await sam.connect()).join()])
    }

    const max: { page?: TestPage } = {}
    const watches = async () => {
      const { viewers } = (
        await platform.call('GET', '/api/webinar-viewer/demo/viewers', { token: tokens.hana })
      ).body
      // Max keeps his page while it is connected and the hosts' list still names him. Otherwise he
      // asks for a new seat, and his old page closes only if he gets one.
      if (max.page?.socket.connected && viewers?.some(({ name }: { name: string }) => name === 'Max')) return
      const own = { viewerSessionId: 'tab of Max', name: 'Max' }
      const { admissionToken } = (
        await platform.call('POST', '/api/webinar-viewer/demo/admit', { body: own })
      ).body
      if (!admissionToken) return
      max.page?.close()
      max.page = await page('Max').connect()
      await max.page.ask('meeting-state:viewer-join', { ...own, admissionToken })
    }
    for (let minute = -31; minute <= 9; minute += 2) day.push([minute, watches])
    for (const [at, happens] of day.toSorted(([one], [other]) => one - other)) {
      // The distance is worked out from the clock each time, so time spent in one step does not
      // push the later ones back. For two things in the same minute it is about zero.
      await moveClock(startsAt + at * MINUTE_MS - Date.now())
      await happens()
    }
    await moveClock(startsAt + 10 * MINUTE_MS - Date.now())
    const isStranger = settings.require_registration
    // Rob has not asked before, so he stands for those who come late. The status is read last, ten
    // minutes into an event of 30.
    expect({
      early: await tries('rita', links.rita),
      late: await tries('rob', links.rob),
      stranger: await tries('sid'),
      isHeld: sessionsIn(platform).need(id).currentStatus === 'live',
    }).toEqual({ early: true, late: true, stranger: !isStranger, isHeld: true })
    if (!isStranger || !max.page) return
    // A host who comes again keeps their place in the map, so the writer is whoever came first:
    // Ada after a colleague's meeting, otherwise Hana.
    const [writer] = [...hosts.values()]
    await writer?.ask('meeting-state:chat-message', {
      message: { id: 'm1', message: 'For registered people' },
    })
    const read = await max.page.all('meeting-state:chat-message-broadcast')
    expect(JSON.stringify(read)).not.toContain('registered')
  },
)
