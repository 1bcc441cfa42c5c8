/*
 * Plays seeded random days against one test platform and exits with 1 if a guest read something
 * not meant for them. Each `Day` draws its deeds by weight, tells each one in `story` and
 * remembers in `#words` who was present when something was said. After each step `#lookAtPages`
 * compares these words with what the guests' pages have received. `live` resets the platform
 * first, so days can share it and still be repeated one by one.
 */
import { MINUTE_MS } from '@protocol/durations'
/**
 * Walks through random days of a room: hosts and guests come by all kinds of links, talk, leave,
 * fall asleep and wake up, events begin and end. Guests may read what was said while they were
 * there, or to everybody, and nothing else. After a change of who may come in or read, walk through
 * some hundred days:
 *     node --import tsx local-platform/hostile/randomDays.ts 1 100
 * Each number stands for one day, which is always the same. A day that went wrong is printed with
 * everything that happened in it. /
 */
import { type Any, type PageSettings, TestPage } from '../live/TestPage'
import { startTestPlatform, type TestPlatform } from '../startTestPlatform'
import { drawFrom } from './drawFrom'

const ROOM = 'demo'
const STEPS = 100
const HOSTS: Record<string, string> = { Hana: 'host@example.com', Ada: 'ada@example.com' }
const GUESTS = ['Bea', 'Cem', 'Dan']
/**
 * The keys serve as titles, as session names and in the story. The values are merged into the
 * appointment that `live` plans.
 */
const EVENTS: Record<string, object> = {
  meeting: { session_type: 'meeting' },
  workshop: { session_type: 'meeting', require_registration: true },
  webinar: { session_type: 'webinar' },
  stream: { session_type: 'live_stream' },
}

/**
 * Something said in private. The listeners are kept by name and not by page, so a guest who
 * returns in a new page may still read what they heard before.
 */
interface Word {
  text: string
  saidTo: readonly string[]
}

/**
 * Every choice must be drawn through `#draw`. A draw added or dropped anywhere shifts all that
 * follow, so the same number then stands for a different day.
 */
class Day {
  readonly story: string[] = []
  readonly faults = new Set<string>()
  readonly #platform: TestPlatform
  readonly #draw: () => number
  readonly #tokens: Record<string, string> = {}
  readonly #eventIds: Record<string, string> = {}
  /**
   * One page for each name. Pages in here may still have lost their connection, so the deeds check
   * the socket before using one.
   */
  readonly #inside = new Map<string, TestPage>()
  /**
   * Holds everybody who went, however they went, so that they can return with the same page.
   */
  readonly #asleep = new Map<string, TestPage>()
  readonly #opened: TestPage[] = []
  readonly #words: Word[] = []
  /**
   * The sum of all time passed, because the clock is set to a distance from now and not moved by a
   * step.
   */
  #aheadMs = 0

  constructor(platform: TestPlatform, seed: number) {
    this.#platform = platform
    this.#draw = drawFrom(seed)
  }

  /**
   * With three entries a draw of 0.7 gives floor(2.1) = 2, the third one. An empty list gives
   * undefined but still uses up a draw.
   */
  #pick<One>(list: readonly One[]): One | undefined {
    return list[Math.floor(this.#draw() * list.length)]
  }

  #open(name: string, settings: PageSettings): TestPage {
    // The defaults come first, so a door passed in the settings can override them. The merged door
    // is then put last, or the settings' own door would replace it.
    const door = { registrationDevice: `browser of ${name}`, freshRoomEntry: true, ...settings.door }
    const page = new TestPage(this.#platform, name, { room: ROOM, ...settings, door })
    this.#opened.push(page)
    return page
  }

  #hostInside(): TestPage | undefined {
    return [...this.#inside.values()].find((page) => page.settings.token && page.socket.connected)
  }

  async #readRoom(): Promise<Any> {
    const token = this.#tokens.Hana
    return (await this.#platform.call('GET', `/api/agora/meeting-state/${ROOM}`, { token })).body.snapshot
  }

  /**
   * Returns `in` on success and otherwise the reason: the door's code, or the status as text if
   * there is none, such as `403`.
   */
  async #enter(page: TestPage): Promise<string> {
    const { status, body } = await page.askDoor()
    if (status !== 200) return body.code ?? String(status)
    await page.connect()
    return page.join()
  }

  /**
   * Takes a guest through the waiting room with the host's help. A success reads `admitted, in`,
   * which is why `#guestComes` looks at how the text ends.
   */
  async #letIn(host: TestPage, page: TestPage): Promise<string> {
    await page.connect()
    page.tell('join-waiting-room', { odId: page.participantId, odName: page.name, ...page.settings.door })
    // Any of the three answers will do, since the room may have changed since the guest was sent
    // to wait.
    await page.next(['waiting-room-join-complete', 'admission-response', 'waiting-room-session-pending'])
    host.tell('host-join', { hostId: host.participantId, authToken: host.settings.token })
    await host.next(['waiting-room-update', 'waiting-room-access-denied'])
    const { ok } = await host.ask('admit-participant', { odId: page.participantId })
    return ok ? `admitted, ${await this.#enter(page)}` : 'not admitted'
  }

  /**
   * The shares add up to 18, so a guest comes in 5 of 18 draws and a host in 1 of 18. `live`
   * repeats each deed by its share and picks evenly from the result.
   */
  readonly #deeds: [share: number, deed: () => Promise<string>][] = [
    [1, () => this.#hostComes()],
    [5, () => this.#guestComes()],
    [3, () => this.#somebodyGoes()],
    [2, () => this.#timePasses()],
    [2, () => this.#hostChanges()],
    [5, () => this.#somebodySpeaks()],
  ]

  async #hostComes() {
    const name = this.#pick(Object.keys(HOSTS)) ?? ''
    const event = this.#pick([undefined, ...Object.keys(this.#eventIds)])
    const join = event ? { scheduledMeetingId: this.#eventIds[event], sessionName: event } : {}
    const page = this.#open(name, { token: this.#tokens[name], join })
    const end = await this.#enter(page)
    // A host who is already inside may come again. The new page then takes the old one's place
    // here, while the old one stays open until the day ends.
    if (end === 'in') this.#inside.set(name, page)
    return `${name} comes for ${event ?? 'the room'}: ${end}`
  }

  async #guestComes() {
    // Guests who are inside are left out, so each has at most one page there. With all of them
    // inside nothing happens, and the empty text keeps the step out of the story.
    const name = this.#pick(GUESTS.filter((one) => !this.#inside.has(one)))
    if (!name) return ''
    const sleeping = this.#draw() < 0.5 ? this.#asleep.get(name) : undefined
    // The plain room is listed twice to make it likelier: with two events planned it is drawn in 2
    // of 4 cases.
    const event = this.#pick([undefined, undefined, ...Object.keys(this.#eventIds)])
    const page = sleeping ?? this.#open(name, { door: event ? { webinarId: this.#eventIds[event] } : {} })
    let end = await this.#enter(page)
    const host = this.#hostInside()
    // Sometimes nobody opens although a host is there, and the guest stays outside with the door's
    // code as the result.
    if (end === 'WAITING_ROOM_REQUIRED' && host && this.#draw() < 0.7) end = await this.#letIn(host, page)
    if (end.endsWith('in')) this.#inside.set(name, page)
    return `${name} ${sleeping ? 'wakes up' : `comes for ${event ?? 'the room'}`}: ${end}`
  }

  async #somebodyGoes() {
    const [name, page] = this.#pick([...this.#inside]) ?? []
    if (!name || !page?.socket.connected) return ''
    const how = this.#pick(['says goodbye', 'closes the tab', 'falls asleep'])
    if (how === 'says goodbye') await page.ask('meeting-state:leave', { leftOnPurpose: true })
    // The `else` belongs to this line only, so the page is also closed after a goodbye. Falling
    // asleep is a plain close without any message.
    if (how === 'closes the tab') await page.closeTab()
    else page.close()
    this.#inside.delete(name)
    this.#asleep.set(name, page)
    return `${name} ${how}`
  }

  async #timePasses() {
    const minutes = this.#pick([0.1, 0.6, 1.2, 6, 40]) ?? 0
    // After 6 and then 40 minutes the clock stands 46 minutes ahead. The longest step outlasts a
    // whole event of 30 minutes.
    this.#aheadMs += minutes * MINUTE_MS
    await this.#platform.call('POST', '/local/clock', { body: { aheadMs: this.#aheadMs } })
    return `${minutes} min pass`
  }

  async #hostChanges() {
    const host = this.#hostInside()
    if (!host) return ''
    const token = host.settings.token
    const controls = (waitingRoomEnabled: boolean) =>
      host.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled } })
    const end = (body: object) =>
      this.#platform.call('POST', `/api/agora/force-end-meeting/${ROOM}`, { token, body })
    // Functions rather than calls, so that only the drawn change is carried out. They are drawn
    // without regard to the kind of event, which brings about unusual combinations too.
    const changes: Record<string, () => unknown> = {
      'starts the webinar': () => host.ask('meeting-state:session-update', { webinarStarted: true }),
      'ends the webinar': () => end({ webinarEnd: true }),
      'goes on air': () => host.ask('meeting-state:livestream-update', { isLiveStreaming: true }),
      'goes off air': () => host.ask('meeting-state:livestream-update', { isLiveStreaming: false }),
      'opens the waiting room': () => controls(true),
      'closes the waiting room': () => controls(false),
      'makes a guest co-host': () => {
        const guest = this.#pick([...this.#inside.values()].filter((page) => !page.settings.token))
        return (
          guest &&
          host.ask('meeting-state:cohost-set', { participantId: guest.participantId, isCohost: true })
        )
      },
    }
    const what = this.#pick(Object.keys(changes)) ?? ''
    await changes[what]?.()
    return `${host.name} ${what}`
  }

  async #somebodySpeaks() {
    const [name, page] = this.#pick([...this.#inside]) ?? []
    if (!name || !page?.socket.connected) return ''
    // The length of the story makes each text unique, as every spoken word adds a sentence to it.
    // The hyphens keep `word-1-of-Bea.` from being found inside `word-11-of-Bea.`.
    const text = `word-${this.story.length}-of-${name}.`
    const { ok } = await page.ask('meeting-state:chat-message', { message: { id: text, message: text } })
    // Deeds run one at a time, so the people read here are those who were there when the word was
    // said.
    const { sessionType, webinarLaunchedAt, isLiveStreaming, participants } = await this.#readRoom()
    const names = Object.values<Any>(participants).map((one) => one.name)
    // On air everybody may read along, so such words are not kept for checking. A plain meeting
    // that is streaming does not count as on air by that alone, and its words stay private.
    const isOnAir = webinarLaunchedAt !== null || (sessionType !== 'meeting' && isLiveStreaming)
    if (!ok || isOnAir) return `${name} says something ${ok ? 'to everybody' : 'that nobody hears'}`
    this.#words.push({ text, saidTo: names })
    return `${name} says ${text} to ${names.join(', ')}`
  }

  async #lookAtPages() {
    for (const [name, page] of this.#inside) {
      if (page.settings.token || !page.socket.connected) continue
      // Takes both what the guest can fetch now and everything the page was ever sent, so a word
      // that only flashed by is caught as well. Pages with a token are hosts and may read it all.
      const seen = JSON.stringify([(await page.snapshot()).body, page.everHeard])
      for (const { text, saidTo } of this.#words)
        if (seen.includes(text) && !saidTo.includes(name)) this.faults.add(`${name} reads ${text}`)
    }
  }

  async live() {
    // Both are called without the platform in front of them, so they must not depend on `this`.
    const { call, signIn } = this.#platform
    await call('POST', '/local/reset')
    await call('POST', '/local/clock', { body: { aheadMs: 0 } })
    for (const [name, email] of Object.entries(HOSTS)) this.#tokens[name] = await signIn(email)
    // A day with all kinds of events has hardly time for guests.
    const planned = [this.#pick(Object.entries(EVENTS)), this.#pick(Object.entries(EVENTS))]
    // Two events are drawn, but the map keeps one per title. If both draws give the webinar, the
    // day has a single event.
    for (const [title, settings] of new Map(planned.filter((one) => one !== undefined))) {
      const body = { title, room_id: ROOM, scheduled_start: new Date(), duration_minutes: 30, ...settings }
      const token = this.#tokens.Hana
      this.#eventIds[title] = (await call('POST', '/api/entities/scheduled-meeting', { token, body })).body.id
    }
    const deeds = this.#deeds.flatMap(([share, deed]) => Array.from({ length: share }, () => deed))
    for (let step = 0; step < STEPS; step += 1) {
      // A deed that throws, for example because an awaited notice never came, becomes a sentence
      // in the story. The day goes on, and the pages are still looked at afterwards.
      const told = await this.#pick(deeds)?.().catch(
        (error: unknown) => `nothing came of it: ${String(error)}`,
      )
      if (told) this.story.push(told)
      await this.#lookAtPages()
    }
    // Closes replaced and sleeping pages too, so none of them reaches into the next day.
    for (const page of this.#opened) page.close()
  }
}

/**
 * `1 100` runs days 1 to 100, a single `7` repeats day 7 alone, and no argument at all means day
 * 1.
 */
const [from = 1, to = from] = process.argv.slice(2).map(Number)
const platform = await startTestPlatform({ seed: 'checks' })
let failed = 0
for (let seed = from; seed <= to; seed += 1) {
  const day = new Day(platform, seed)
  await day.live()
  if (day.faults.size === 0) continue
  failed += 1
  console.log(
    [`Day ${seed}:`, ...day.story, ...Array.from(day.faults, (fault) => `!! ${fault}`)].join('\n  '),
  )
}
console.log(`${to - from + 1} days, ${failed} went wrong.`)
await platform.stop()
// Any number of bad days gives the exit code 1, and none gives 0.
process.exit(Math.min(failed, 1))
