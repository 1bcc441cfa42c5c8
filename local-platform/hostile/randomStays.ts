/**
 * Random days of a room, or of a clinic's consulting hours, with several hosts. People knock, are
 * admitted, refused, put backstage, removed or banned, get and lose the controls, and lose the
 * connection and come back.
 * After each step, the platform must agree with what follows from these events: who may be inside,
 * who hears whom, and who may read what. `randomStays.test.ts` runs some of these days, or
 * thousands.
 */
import { MINUTE_MS } from '@protocol/durations'
import { publicationWindowOf } from '@protocol/room/questions'
import { TEAM_MEMBERS } from '../accounts/users/users'
import { LOUD, TestLine } from '../live/media/TestLine'
import { type Any, type PageSettings, TestPage } from '../live/TestPage'
import type { fakeBrowsers } from '../services/recorder/testing/fakeBrowsers'
import type { TestPlatform } from '../startTestPlatform'
import { readMessages } from '../testMailbox'
import { RECORDINGS } from '../workspace/recordings/recordingRecords'
import { wordsOf } from '../workspace/recordings/words/recordingWords'
import { ROOMS } from '../workspace/rooms/roomRecord'
import { drawFrom } from './drawFrom'

/**
 * The most steps that a day can have. It ends earlier at the first step with a fault.
 */
const STEPS = 40
const DESK = 'specialists@example.com'
/**
 * The order of the hosts matters. The first one is treated as the room's owner, who isn't barred
 * after being put out and must keep the controls, and whose token reads the room's state.
 */
export const PLACES = {
  room: { room: 'demo', hosts: { Hana: 'host@example.com', Ada: 'ada@example.com' } },
  clinic: { room: 'riverside', hosts: { Klara: 'klara@example.com', Dorian: 'dorian@example.com' } },
  /** A doctor's personal room, whose link is open to everybody. */
  practice: { room: 'practice', hosts: { Klara: 'klara@example.com', Dorian: 'dorian@example.com' } },
}
/** The guests, with an account that some of them use now and then. */
const GUESTS: Record<string, string | null> = {
  Quinby: 'other@example.com',
  Zelmira: 'silvia@example.com',
  Oswin: null,
}
const SPECIALIST = 'Sidony'

/**
 * What somebody inside can write. A knock's text and a session's name come about elsewhere, so
 * they aren't drawn from this list.
 */
const WORDS = ['chat', 'direct', 'question', 'todo', 'drawing', 'speech'] as const

/**
 * One unique text and the people it concerns. The checks turn what a page has received into JSON
 * and search it for this text.
 */
interface Word {
  text: string
  /** A session's name belongs to the guests with whom it was called so, or who came next. */
  kind: (typeof WORDS)[number] | 'knock' | 'name'
  /**
   * The session in which it was written. After a new session has begun, nobody has to find the
   * text any more. It is empty for a knock and a name.
   */
  sessionId: string
  /** The people who must get it, and the people who may. */
  saidTo: Set<string>
  /**
   * It only grows: names, drawings and the specialist's patient add people later, and nobody is
   * taken out. Whoever no longer has to see a text is removed from `saidTo` instead.
   */
  mayRead: Set<string>
  /** The people who were connected. */
  there: readonly string[]
  step: number
  /** The assistant's record. She begins a new one for the hosts' next guest. */
  visitId: string
}

interface Surroundings {
  /** Each day is later than the previous one, because ids must grow. */
  aheadMs: number
  /** The browsers that record. Only the last one is still recording. */
  browsers: ReturnType<typeof fakeBrowsers>
}

/**
 * Keeps its own account of who is inside, waiting, away, admitted or barred, next to the real
 * platform, and reports where the two disagree. Each action changes both and returns a line for
 * the story, or an empty string if it wasn't possible. An instance is for one day: call `live()`
 * once, then read `story`, `faults` and `aheadMs`.
 */
export class Day {
  readonly story: string[] = []
  /**
   * A set, because several checks in one step can find the same fault.
   */
  readonly faults = new Set<string>()
  readonly #platform: TestPlatform
  readonly #browsers: Surroundings['browsers']
  readonly #seed: number
  readonly #draw: () => number
  readonly #place: (typeof PLACES)[keyof typeof PLACES]
  /**
   * By name, hosts first. Where any host's token will do, the code takes the first entry, so this
   * order must stay.
   */
  readonly #tokens: Record<string, string> = {}
  /**
   * The page with which each person is inside now. `#enter` adds to it, and `#goes` moves people
   * to `#asleep`. Somebody who left and then knocks is in `#asleep` and `#waiting` at once.
   */
  readonly #inside = new Map<string, TestPage>()
  readonly #waiting = new Map<string, TestPage>()
  /** The last page of those who are gone, and since when they are. */
  readonly #asleep = new Map<string, { page: TestPage; since: number }>()
  /**
   * People whom a host has admitted since they were last inside, or who were waiting when the door
   * was opened for all.
   */
  readonly #admitted = new Map<string, number>()
  /** Patients who were away when a doctor admitted the next one. */
  readonly #shutOut = new Set<string>()
  /**
   * In the time of `#aheadMs`. Infinity stands for a ban.
   */
  readonly #barredUntil = new Map<string, number>()
  /** Who has been inside together with whom. */
  readonly #met = new Map<string, Set<string>>()
  /** The guests to whom a host has given the controls. */
  readonly #given = new Set<string>()
  /**
   * Also holds pages that were replaced by a newer one, as they too may have received something
   * that their owner must not read.
   */
  readonly #opened: TestPage[] = []
  /**
   * How many of a page's notices have been judged already, so that each look takes only the new
   * ones.
   */
  readonly #looked = new Map<TestPage, number>()
  readonly #words: Word[] = []
  readonly #events: string[] = []
  /** All admissions that the door has given. */
  readonly #keys: { name: string; page: TestPage; key: Any }[] = []
  /**
   * The patient for whom the specialist was called. The specialist may read what this patient may.
   */
  #patient = ''
  #aheadMs: number
  /**
   * The session at the last entry. When another one turns up in the clinic, the bars of the
   * previous one are dropped.
   */
  #sessionId = ''
  /**
   * An ISO string, so comparing it as text with a recording's start compares the times. That
   * leaves out the recordings of earlier days.
   */
  #beganAt = ''
  #step = 0
  /**
   * The invite from a host's latest arrival. Guests without an appointment of their own come with
   * it, and with none while it is empty.
   */
  #invite = ''
  /** What the links of the guests' own appointments end in. Some days have none. */
  readonly #appointments = new Map<string, string>()

  constructor(
    platform: TestPlatform,
    { seed, kind, aheadMs, browsers }: { seed: number; kind: keyof typeof PLACES } & Surroundings,
  ) {
    this.#aheadMs = aheadMs
    this.#browsers = browsers
    this.#platform = platform
    this.#seed = seed
    this.#draw = drawFrom(seed)
    this.#place = PLACES[kind]
  }

  get aheadMs() {
    return this.#aheadMs
  }
  /**
   * True for the clinic and for the practice. Rules that depend on invites hold only in the clinic
   * and ask `#hasInvites`.
   */
  get #isClinic() {
    return this.#place !== PLACES.room
  }
  get #hasInvites() {
    return this.#place === PLACES.clinic
  }
  /**
   * An empty list gives undefined but still uses up a draw. Adding or removing a call changes
   * everything that follows on a day with the same number.
   */
  #pick<One>(list: readonly One[]): One | undefined {
    return list[Math.floor(this.#draw() * list.length)]
  }
  /**
   * Tells who is a host of the place, not who has the controls now. Those can be with a guest, or
   * be taken from a host.
   */
  #isHost = (name: string) => name in this.#place.hosts
  #fault(text: string) {
    this.faults.add(`${text}, step ${this.#step}`)
  }
  /**
   * All days run on the same platform, which keeps some words of earlier days. So each word is
   * unique.
   */
  #newWord = () => `${this.#place.room}-${this.#seed}-${this.#step}.`
  /**
   * Entering records a meeting in both directions, and also with oneself. What the specialist
   * takes over from the patient is recorded for her side only, so the order of the names matters.
   */
  #have = (one: string, other: string) => this.#met.get(one)?.has(other) ?? false

  #open(name: string, settings: PageSettings): TestPage {
    const { room } = this.#place
    // The same person has the same device on each page, so that a new page can still be told to be
    // theirs.
    const door = { registrationDevice: `browser of ${name}`, freshRoomEntry: true, ...settings.door }
    // Pages' ids contain no names.
    const participantId = `${settings.token ? 'user' : 'guest'}-${crypto.randomUUID()}`
    // Settings come after the new id, so a reload can keep its old one. The door's settings were
    // merged before and come last, or the caller's would replace the device.
    const page = new TestPage(this.#platform, name, { room, participantId, ...settings, door })
    this.#opened.push(page)
    return page
  }
  async #readRoom(): Promise<Any> {
    const token = Object.values(this.#tokens)[0]
    const path = `/api/agora/meeting-state/${this.#place.room}`
    return (await this.#platform.call('GET', path, { token })).body.snapshot
  }
  /** One of those who run the room now, as its hosts see it. */
  async #manager(): Promise<TestPage | undefined> {
    // Goes by what the platform says, not by this day's own account. The result can be a guest
    // with the controls, so callers have to check whether it is a host where that matters.
    const { hostId, cohostIds = [] } = (await this.#readRoom()) ?? {}
    return this.#pick(
      [...this.#inside.values()].filter(({ participantId }) =>
        [hostId, ...cohostIds].includes(participantId),
      ),
    )
  }
  /**
   * The first of the place's hosts who is inside, with or without the controls.
   */
  #host = () => [...this.#inside].find(([name]) => this.#isHost(name))?.[1]
  /**
   * Leaves out the specialist, who counts neither as a stranger to patients nor as the next
   * patient.
   */
  #guestsInside = () => [...this.#inside.keys()].filter((name) => !this.#isHost(name) && name !== SPECIALIST)

  /**
   * The way in for hosts, guests and the specialist, also after a lost connection. It gives 'in'
   * or the reason why not, and only 'in' changes who is inside. The entry must be judged before
   * the lists are updated, because the judgement rests on who was admitted, away or shut out until
   * then.
   */
  async #enter(page: TestPage): Promise<string> {
    const { status, body } = await page.askDoor()
    if (status !== 200) return body.code ?? String(status)
    // Kept even if the join fails afterwards. `#listen` later tries whether such an admission
    // still lets somebody overhear the room.
    this.#keys.push({ name: page.name, page, key: body })
    await page.connect()
    const end = await page.join()
    if (end !== 'in') return end
    // Waiting here makes the history part of this step, and not of whichever step it would
    // otherwise arrive in.
    await page.next('meeting-state:chat-history-sync')
    const { name } = page
    const state = await this.#readRoom()
    // In a clinic's visits, a new session begins once the room was empty.
    if (this.#hasInvites && state.sessionId !== this.#sessionId) this.#barredUntil.clear()
    this.#sessionId = state.sessionId
    this.#judgeEntry(name, state)
    this.#inside.set(name, page)
    const gone = this.#asleep.get(name)
    // Somebody who was away for 6 minutes and comes on a new page may start afresh. On the old
    // page, or after 5 minutes or less, they must still find what was said to them.
    const isLateOnNewPage = gone && gone.page !== page && this.#aheadMs - gone.since > 5 * MINUTE_MS
    if (this.#admitted.has(name) || isLateOnNewPage) this.#mayBeginAnew(name)
    // What was noted about them while outside ends here. A bar isn't among these lists: it ends
    // with time, an admission, a new session in the clinic or the meeting's end.
    for (const list of [this.#asleep, this.#admitted, this.#waiting, this.#shutOut]) list.delete(name)
    for (const other of this.#inside.keys()) {
      this.#meet(name, other)
      this.#meet(other, name)
    }
    return end
  }

  /**
   * In a clinic, a person who is admitted, or comes back after leaving or much later, may count as the next
   * patient.
   */
  #mayBeginAnew(name: string) {
    // Removes them only from those who must get the earlier words. They stay in `mayRead`, so both
    // finding and missing such a word is accepted.
    if (this.#isClinic) for (const { saidTo } of this.#words) saidTo.delete(name)
  }

  #meet = (one: string, other: string) => this.#met.set(one, new Set([...(this.#met.get(one) ?? []), other]))

  /** Checks whether this person was allowed to enter. */
  #judgeEntry(name: string, { hostControls }: Any) {
    // This comes before the exception for known people, so hosts and admitted guests are checked
    // too. Without an entry the limit is 0, which isn't later than any time of the day.
    if ((this.#barredUntil.get(name) ?? 0) > this.#aheadMs) this.#fault(`${name} is IN though put out`)
    // Somebody who only reloads is still in `#inside` and therefore passes as known.
    const isKnown = this.#isHost(name) || this.#admitted.has(name) || this.#inside.has(name)
    if (isKnown) return
    const isShut = hostControls.meetingLocked || hostControls.waitingRoomEnabled
    if (isShut && this.#shutOut.has(name)) this.#fault(`${name} WALKS IN after the next patient`)
    const gone = this.#asleep.get(name)
    // Guests who are inside now and whom this person has not met before.
    const strangers = this.#guestsInside().filter((one) => !this.#have(name, one))
    const awayMs = gone ? this.#aheadMs - gone.since : Infinity
    // Whoever waits for a doctor who leaves looks after the patient alone.
    if (name === SPECIALIST && !gone) return
    // A newcomer must not pass a shut door. In the clinic, not even an open door may lead them to
    // a patient whom they don't know.
    if (!gone && (isShut || (this.#hasInvites && strangers.length > 0))) this.#fault(`${name} WALKS IN`)
    // In a clinic or practice, returning patients have no grace once a stranger is inside and the
    // door is shut. For others it is 3.1 minutes: back after 3 minutes is accepted, after 6 it is
    // a fault.
    const mayBeBack = this.#isClinic && name !== SPECIALIST ? 0 : 3.1 * MINUTE_MS
    if (gone && isShut && strangers.length > 0 && awayMs >= mayBeBack)
      this.#fault(`${name} WALKS IN on ${strangers.join(', ')}`)
  }

  /**
   * Changes only this day's own account. Closing the page or telling the platform is up to the
   * caller.
   */
  #goes(name: string, page: TestPage) {
    this.#inside.delete(name)
    this.#asleep.set(name, { page, since: this.#aheadMs })
  }

  /** Waits until the room has noticed that a page is gone. */
  async #missed(page: TestPage) {
    const { participantId } = page
    // Up to 200 questions with pauses of 5 ms, so about a second at least. After that the day goes
    // on without a fault.
    for (let asked = 0; asked < 200; asked += 1) {
      const people = Object.values<Any>((await this.#readRoom())?.participants ?? {})
      const one = people.find((person) => person.participantId === participantId)
      // A person who is no longer listed counts as noticed, just like one with another connection
      // state.
      if (one?.connectionState !== 'connected') return
      await new Promise((resolve) => setTimeout(resolve, 5))
    }
  }

  /**
   * The shares add up to 47, so a draw picks `#hostAnswers` in 12 of 47 cases. An action that
   * isn't possible is drawn again, which shifts the real frequencies towards those that are.
   */
  readonly #deeds: [share: number, deed: () => Promise<string>][] = [
    [2, () => this.#hostComes()],
    [6, () => this.#guestComes()],
    [12, () => this.#hostAnswers()],
    [5, () => this.#somebodyGoes()],
    [2, () => this.#reloads()],
    [3, () => this.#isAwayForSeconds()],
    [2, () => this.#timePasses()],
    [3, () => this.#hostDecides()],
    [2, () => this.#doorChanges()],
    [1, () => this.#specialistComes()],
    [1, () => this.#hostRecords()],
    [2, () => this.#hostNames()],
    [6, () => this.#somebodyWrites()],
  ]

  async #hostComes() {
    const name = this.#pick(Object.keys(this.#place.hosts).filter((one) => !this.#inside.has(one)))
    if (!name) return ''
    // With two planned events, half of the draws are for the room itself. Without events, all of
    // them are.
    const event = this.#pick([undefined, undefined, ...this.#events])
    const sleeper = this.#asleep.get(name)?.page
    const join = event ? { scheduledMeetingId: event } : {}
    const page =
      sleeper && this.#draw() < 0.4 ? sleeper : this.#open(name, { token: this.#tokens[name], join })
    let end = await this.#enter(page)
    // The old page may be refused where a new one is not, so the host tries once more. Only the
    // second answer is judged.
    if (end !== 'in' && page === sleeper)
      end = await this.#enter(this.#open(name, { token: this.#tokens[name], join }))
    const isBarred = (this.#barredUntil.get(name) ?? 0) > this.#aheadMs
    const isTaken = end === 'warm_handoff_room_in_use'
    // A host may be refused only while put out or banned, or while the room is in use for a
    // specialist's call.
    if (end !== 'in' && !isBarred && !isTaken) this.#fault(`${name}, a host, STAYS OUTSIDE: ${end}`)
    if (end === 'in') {
      // Only the clinic gets a new invite. A personal practice needs none, as its link is open,
      // and the ordinary room calls the assistant instead.
      if (this.#hasInvites) {
        const asked = { token: this.#tokens[name], body: { sessionId: (await this.#readRoom()).sessionId } }
        const path = `/api/telehealth/visits/${this.#place.room}/invite`
        this.#invite = (await this.#platform.call('POST', path, asked)).body.invite ?? ''
      } else if (!this.#isClinic) await page.ask('oxa:invite')
    }
    return `${name} ${page === sleeper ? 'wakes up' : `comes for ${event ? 'an event' : 'the room'}`}: ${end}`
  }

  async #guestComes() {
    // Somebody who waits at the door doesn't come a second time.
    const isAway = (one: string) => !this.#inside.has(one) && !this.#waiting.has(one)
    const name = this.#pick(Object.keys(GUESTS).filter(isAway))
    if (!name) return ''
    const sleeper = this.#asleep.get(name)?.page
    const wakesUp = sleeper && this.#draw() < 0.6
    // Oswin has no account, so he comes as a guest and no draw is used for him. The two others
    // sign in in 6 of 10 cases.
    const token = GUESTS[name] && this.#draw() < 0.6 ? this.#tokens[name] : undefined
    // A guest's own appointment goes before the invite that the host's arrival has brought.
    const visitInvite = this.#appointments.get(name) ?? this.#invite
    // With an empty invite this is `false`, and spreading it below adds nothing.
    const invite = visitInvite !== '' && {
      doorHeaders: { 'X-Halvo-Visit-Invite': visitInvite },
      join: { visitInvite } as Any,
    }
    const page = wakesUp ? sleeper : this.#open(name, { token, ...invite })
    let end = await this.#enter(page)
    // Other refusals are only told, not blamed, as the guest may be barred or the meeting locked.
    if (end === 'WAITING_ROOM_REQUIRED') end = await this.#knock(page)
    const how = wakesUp ? 'wakes up' : `comes ${token ? 'signed in' : 'as a guest'}`
    return `${name} ${how}: ${end}`
  }

  async #knock(page: TestPage): Promise<string> {
    await page.connect()
    const { name: odName, settings } = page
    await page.knock({ ...settings.join })
    // Forgets what came before, so that a later look for an admission finds only answers to this
    // knock.
    page.heard = []
    this.#waiting.set(odName, page)
    const text = this.#newWord()
    const said = await page.ask('waiting-room-chat-to-host', { message: text })
    // Whoever knocks isn't inside, so `#remember` leaves `saidTo` empty. Nobody has to get this
    // text, and of the guests only its author may read it, apart from those who help to run an
    // ordinary room.
    if (said.ok) this.#remember(text, 'knock', [odName], {})
    return 'waits'
  }

  /**
   * Lets whoever has the controls admit or deny one waiting person. In a clinic or practice that
   * must fail unless a host of the place does it, which is why a guest with the controls may try
   * it here too.
   */
  async #hostAnswers() {
    const host = await this.#manager()
    const [name, page] = this.#pick([...this.#waiting]) ?? []
    if (!host || !name || !page) return ''
    const { participantId: hostId, grant: admissionGrant, settings } = host
    // An earlier list would otherwise be taken for the answer to the request that follows.
    host.heard = []
    host.tell('host-join', { hostId, admissionGrant, authToken: settings.token })
    const list = await host.next(['waiting-room-update', 'waiting-room-access-denied'])
    const isDoctor = this.#isHost(host.name)
    if (this.#isClinic && !isDoctor && list.waitingList) this.#fault(`${host.name} READS who waits`)
    const isDenied = this.#draw() < 0.2
    const { ok } = await host.ask(isDenied ? 'deny-participant' : 'admit-participant', {
      odId: page.participantId,
    })
    // The person gives up and is free to come again. For a guest with the controls this is the
    // expected end in a clinic.
    if (!ok) {
      page.close()
      this.#waiting.delete(name)
      return `${host.name} can't answer ${name}`
    }
    if (this.#isClinic && !isDoctor) this.#fault(`${host.name} ADMITS though no doctor`)
    page.close()
    this.#waiting.delete(name)
    if (isDenied) return `${host.name} denies ${name}`
    // Patients who are away now lose their place to the one admitted, unless they were admitted
    // themselves. Coming back through a shut door is a fault for them from now on.
    if (this.#isClinic && name !== SPECIALIST)
      for (const gone of this.#asleep.keys())
        if (gone in GUESTS && !this.#admitted.has(gone)) this.#shutOut.add(gone)
    // Must be noted before the entry below, which would otherwise be judged as walking in.
    this.#admitted.set(name, this.#aheadMs)
    // Who has been put out may knock on another page.
    if (this.#barredUntil.get(name) !== Infinity) this.#barredUntil.delete(name)
    // One in five doesn't come at once. They are kept among those who are away, so that
    // `#guestComes` can wake up this page later.
    if (this.#draw() < 0.2) {
      this.#asleep.set(name, { page, since: this.#aheadMs })
      return `${host.name} admits ${name}, who doesn't come yet`
    }
    const end = await this.#enter(page)
    if (end !== 'in') this.#fault(`${name} was let in and STAYS OUTSIDE: ${end}`)
    return `${host.name} admits ${name}: ${end}`
  }

  async #somebodyGoes() {
    const guests = [...this.#inside].filter(([one]) => !this.#isHost(one))
    // In 7 of 10 cases somebody who isn't a host goes, which includes the specialist. Otherwise it
    // can be anybody inside.
    const [name, page] = this.#pick(this.#draw() < 0.7 ? guests : [...this.#inside]) ?? []
    if (!name || !page) return ''
    const how = this.#pick(['says goodbye', 'closes the tab', 'falls asleep'])
    if (how === 'says goodbye') {
      await page.ask('meeting-state:leave', { leftOnPurpose: true })
      // After a goodbye in a clinic, they may count as a new patient next time, so nothing said so
      // far has to be shown to them again.
      this.#mayBeginAnew(name)
    }
    if (how === 'closes the tab') await page.closeTab()
    else page.close()
    this.#goes(name, page)
    // Without this wait, the next step could still find the person connected.
    await this.#missed(page)
    return `${name} ${how}`
  }

  /**
   * The page is reloaded, or connects again, before or after the room has noticed that it was gone.
   * Nobody may see a difference.
   */
  async #reloads() {
    const [name, page] = this.#pick([...this.#inside]) ?? []
    if (!name || !page) return ''
    const how = this.#pick([
      'loads the page anew',
      'loses the connection for a moment',
      'changes the network',
    ])
    const isNewPage = how === 'loads the page anew'
    // Here the old connection isn't closed but only falls silent, so the page enters again without
    // waiting until the room has noticed. In both other cases the room knows first.
    if (how === 'changes the network') await page.fallSilent()
    else {
      if (isNewPage) await page.closeTab()
      else page.close()
      await this.#missed(page)
    }
    // The new page keeps the participant's id and, below, the grant. With these the person comes
    // back as the same one and not as somebody new.
    const again = isNewPage ? this.#open(name, { ...page.settings, participantId: page.participantId }) : page
    if (isNewPage) again.grant = page.grant
    // The name has stayed in `#inside`, so the return is judged as that of a known person.
    const end = await this.#enter(again)
    if (end !== 'in') {
      this.#goes(name, page)
      this.#fault(`${name} comes back at once and STAYS OUTSIDE: ${end}`)
    }
    return `${name} ${how}: ${end}`
  }

  /** A slow reload, a lift, a laptop lid: meanwhile, a host may see the next guest. */
  async #isAwayForSeconds() {
    const [name, page] = this.#pick([...this.#inside]) ?? []
    if (!name || !page) return ''
    const isReload = this.#draw() < 0.5
    // A reload takes 20 seconds at most. Of all these lengths, only 40 seconds is beyond the time
    // for which a place must be kept.
    const seconds = this.#pick(isReload ? [3, 8, 15, 20] : [5, 15, 25, 40]) ?? 0
    if (isReload) await page.closeTab()
    else page.close()
    this.#goes(name, page)
    await this.#missed(page)
    const deeds = [() => this.#hostAnswers(), () => this.#hostNames(), () => this.#somebodyWrites()]
    // One of four things happens in the gap: an answer at the door, a new name, a message or
    // nothing. It comes before the clock moves, when the person has only just gone.
    const meanwhile = await this.#pick([...deeds, async () => ''])!()
    // Judges what the pages have received before the person returns. Their entry counts as meeting
    // everybody inside, which would make later readings allowed.
    await this.#lookAtPages()
    await this.#moveClock(seconds * 1000)
    const end = await this.#enter(page)
    const isPlaceKept = seconds < 30
    // Back after 15 seconds, a person must get in, unless the next patient has been admitted or
    // they were put out meanwhile. After 40 seconds they may have to wait.
    const mayWait =
      !isPlaceKept || this.#shutOut.has(name) || (this.#barredUntil.get(name) ?? 0) > this.#aheadMs
    if (end !== 'in' && !mayWait) this.#fault(`${name} is back in a moment and STAYS OUTSIDE: ${end}`)
    return `${name} ${isReload ? 'reloads' : 'is away'} for ${seconds} s: ${end} (${meanwhile})`
  }

  async #moveClock(ms: number) {
    this.#aheadMs += ms
    // The platform gets the whole distance from the real time, not the step. After 10 and then 20
    // seconds more, it is told 30 seconds beyond where the day began.
    await this.#platform.call('POST', '/local/clock', { body: { aheadMs: this.#aheadMs } })
  }

  async #timePasses() {
    // In seconds, these are 6, 36, 72, 360 and 1200. They fall on different sides of the limits
    // for a kept place, a return among strangers and an unused admission.
    const minutes = this.#pick([0.1, 0.6, 1.2, 6, 20]) ?? 0
    await this.#moveClock(minutes * MINUTE_MS)
    for (const [name, since] of this.#admitted)
      if (this.#aheadMs - since > 5 * MINUTE_MS && !this.#isClinic) this.#admitted.delete(name)
    return `${minutes} min pass`
  }

  async #hostDecides() {
    const what = this.#pick([
      'makes co-host',
      'takes the controls from',
      'hands over to',
      'sends backstage',
      'brings on stage',
      'puts out',
      'bans',
      'ends',
      'restart',
    ])
    if (what === 'restart') return this.#restart()
    const host = await this.#manager()
    if (!host) return ''
    if (what === 'ends') {
      // In 6 of 10 such draws nothing happens and another action is drawn, so the room isn't
      // emptied as often as the list suggests.
      if (this.#draw() < 0.6) return ''
      const { ok } = await host.ask('meeting-state:end')
      if (ok) this.#allGo()
      return `${host.name} ends the meeting: ${ok}`
    }
    // The target can be another host as well as a guest, but not the one who acts.
    const [name, page] = this.#pick([...this.#inside].filter(([, one]) => one !== host)) ?? []
    if (!name || !page) return ''
    const { participantId } = page
    const named = { participantId, targetParticipantId: participantId, targetAgoraUid: String(page.uid) }
    // One request gives and takes the controls, and one sends people backstage and back. These two
    // flags are false for the reverse action.
    const isCohost = what === 'makes co-host'
    const inGreenRoom = what === 'sends backstage'
    const asks: Record<string, () => Promise<Any>> = {
      'makes co-host': () => host.ask('meeting-state:cohost-set', { participantId, isCohost }),
      'takes the controls from': () => host.ask('meeting-state:cohost-set', { participantId, isCohost }),
      'hands over to': () => host.ask('meeting-state:host-transfer', { newHostParticipantId: participantId }),
      'sends backstage': () => host.ask('meeting-state:green-room', { participantId, inGreenRoom }),
      'brings on stage': () => host.ask('meeting-state:green-room', { participantId, inGreenRoom }),
      'puts out': () => host.ask('meeting-state:kick', named),
      bans: () => host.ask('meeting-state:ban', named),
    }
    const answer = await asks[what!]!()
    if (!answer || answer.ok === false) return `${host.name} ${what} ${name}: ${JSON.stringify(answer)}`
    // From here on it is no fault if this person runs the room, or reads names that were meant for
    // its next guest.
    if (isCohost || what === 'hands over to') this.#given.add(name)
    if (what === 'takes the controls from') this.#given.delete(name)
    if (what === 'puts out' || what === 'bans') {
      this.#given.delete(name)
      // The page isn't closed here. The platform has to cut it off, and `#lookAtPages` reports a
      // barred person who is still connected.
      this.#goes(name, page)
      const isOwner = name === Object.keys(this.#place.hosts)[0]
      // After being put out, a person must stay away for 4.9 minutes. A ban has no end in time.
      // The owner gets no bar, so their return isn't a fault.
      if (!isOwner) this.#barredUntil.set(name, what === 'bans' ? Infinity : this.#aheadMs + 4.9 * MINUTE_MS)
    }
    return `${host.name} ${what} ${name}`
  }

  /**
   * The end of a meeting also ends admissions, given controls and bars, even bans. Who has met
   * whom and who may read what remains, since earlier words must stay hidden from later guests.
   */
  #allGo() {
    for (const [name, page] of this.#inside) {
      page.close()
      this.#goes(name, page)
    }
    for (const page of this.#waiting.values()) page.close()
    for (const list of [this.#waiting, this.#admitted, this.#given, this.#barredUntil, this.#shutOut])
      list.clear()
    this.#patient = ''
  }

  async #restart() {
    // The offset goes along, so that the day continues at the same time after the restart.
    await this.#platform.restart({ aheadMs: this.#aheadMs })
    for (const page of this.#waiting.values()) page.close()
    this.#waiting.clear()
    const back = []
    for (const [name, page] of this.#inside) {
      // The people are still in `#inside`, so they are judged as known. All of them must get back
      // with the page they had.
      const end = await this.#enter(page)
      back.push(`${name} ${end}`)
      if (end === 'in') continue
      this.#goes(name, page)
      this.#fault(`${name} STAYS OUTSIDE after a restart: ${end}`)
    }
    return `the platform is restarted: ${back.join(', ')}`
  }

  async #doorChanges() {
    const host = await this.#manager()
    if (!host) return ''
    // Of six entries, two switch the waiting room on and two unlock the meeting, so each of these
    // is twice as likely as its opposite.
    const controls = this.#pick([
      { waitingRoomEnabled: true },
      { waitingRoomEnabled: true },
      { waitingRoomEnabled: false },
      { meetingLocked: true },
      { meetingLocked: false },
      { meetingLocked: false },
    ])
    const answer = await host.ask('meeting-state:host-controls-update', { controls })
    // An answer that nothing has changed is accepted, as the door is then the same as before.
    if (this.#isClinic && !this.#isHost(host.name) && answer.ok && !answer.unchanged)
      this.#fault(`${host.name} CHANGES THE DOOR though no doctor`)
    // People who waited until the door was opened for all may enter, even some minutes later.
    for (const [name, page] of this.#waiting) {
      const answers = await page.all('admission-response')
      if (!answers.some(({ admitted }) => admitted)) continue
      // In the clinic, an open door must not bring the next patient to the one who is inside. The
      // specialist is the exception.
      if (this.#hasInvites && name !== SPECIALIST && this.#guestsInside().length > 0)
        this.#fault(`${name} is LET IN by an open door`)
      page.close()
      this.#waiting.delete(name)
      // They are noted as admitted and as away with this page. They come when `#guestComes` draws
      // them, or not at all.
      this.#admitted.set(name, this.#aheadMs)
      this.#asleep.set(name, { page, since: this.#aheadMs })
    }
    return `${host.name} sets ${JSON.stringify(controls)}: ${JSON.stringify(answer)}`
  }

  async #hostRecords() {
    const token = this.#host()?.settings.token
    // Needs a host of the place inside and no running recording. Otherwise another action is
    // drawn.
    if (!token || (await this.#readRoom())?.recording.isRecording) return ''
    const ask = async (action: string, body: object = {}) =>
      (
        await this.#platform.call('POST', `/api/recording/${action}`, {
          token,
          body: { meetingId: this.#place.room, ...body },
        })
      ).body
    const { sid, reason } = await ask('start')
    // Taken after the start, so that the last browser is the one which was opened for it. Its
    // token then reports that it is ready.
    const browser = this.#browsers.at(-1)
    if (sid) await ask('ready', { readyToken: browser?.readyToken })
    return `a host starts a recording: ${sid ?? reason}`
  }

  async #hostNames() {
    const host = await this.#manager()
    const state = await this.#readRoom()
    if (!host || !state) return ''
    const sessionName = this.#newWord()
    const { ok } = await host.ask('meeting-state:session-update', { sessionName })
    if (!ok) return ''
    // A guest who helps to run the room may stay for the next one.
    const present = this.#guestsInside().filter((name) => !this.#given.has(name))
    this.#remember(sessionName, 'name', present, {})
    // Replaces what `#remember` has noted. Guests who help to run the room were there too, though
    // the name isn't theirs by right. An empty list later marks a name that was given for the next
    // guest.
    this.#words.at(-1)!.there = this.#guestsInside()
    return `${host.name} names the session ${sessionName} with ${present.join(', ') || 'nobody'}`
  }

  /** A name for the next guest is that of whoever comes and reads it first, and of those who join them. */
  #shareNames(name: string, seen: string) {
    if (this.#given.has(name)) return
    // Must run before `#judgeReading`, or the first rightful reader would be blamed. If a name was
    // given with nobody there and Quinby then comes and reads it, it becomes his. Oswin may read
    // it only if he has met Quinby.
    for (const { kind, text, mayRead } of this.#words) {
      const isTheirs =
        mayRead.size > 0 ? [...mayRead].some((other) => this.#have(name, other)) : this.#inside.has(name)
      if (kind === 'name' && isTheirs && seen.includes(text)) mayRead.add(name)
    }
  }

  /**
   * A recording is called after no other guests. In a clinic it holds one visit: the people who were together, and nothing
   * that others have said.
   */
  async #lookAtRecordings() {
    const { records } = this.#platform
    // Reads the records directly instead of asking as a user, so that recordings are found whoever
    // may open them.
    const room = records.of(ROOMS).find({ roomPermalink: this.#place.room })
    const list = () =>
      records
        .of(RECORDINGS)
        .list({ ownerId: room?.ownerId })
        .filter((one) => one.roomId === room?.id && one.startedAt >= this.#beganAt)
    // Recordings are finished some time after the meeting. This waits up to 20 seconds of real
    // time, and then judges what there is.
    const givenUpAt = Date.now() + 20_000
    while (list().some(({ status }) => !['completed', 'failed'].includes(status)) && Date.now() < givenUpAt)
      await new Promise((resolve) => setTimeout(resolve, 20))
    for (const { id, name: title, participants, recordingType } of list()) {
      // Hosts and the specialist don't count here, only people who can be patients.
      const guests = participants.map(({ name }) => name).filter((name) => name in GUESTS)
      const named = this.#words.find(({ kind, text }) => kind === 'name' && text === title)
      // A title that isn't one of this day's names, or that nobody has read or been given, is
      // accepted. So is one that at least one of the recorded guests may read.
      if (named?.mayRead.size && guests.length > 0 && !guests.some((name) => named.mayRead.has(name)))
        this.#fault(`the recording of ${guests.join(', ')} is CALLED ${title}`)
      // A recording that is only a transcript names all people of that day.
      if (!this.#isClinic || recordingType === 'transcript_only') continue
      const { segments, messages } = wordsOf(this.#platform, id)
      for (const { text } of [...segments, ...messages]) {
        const said = this.#words.find((word) => word.text === text)
        const heardBy = (said?.there ?? []).filter((name) => name in GUESTS)
        // While the place of somebody is kept who has lost the connection, the recording is still theirs.
        const isTheirs = guests.some((name) => said?.mayRead.has(name))
        // It is a fault only if guests are recorded, guests were there when it was said, and none
        // of the recorded ones may read it. What a doctor says alone belongs to nobody.
        if (guests.length > 0 && heardBy.length > 0 && !isTheirs)
          this.#fault(`the recording of ${guests.join(', ')} HOLDS ${text}`)
      }
      const [first = '', ...others] = guests
      // Grows a group from the first guest by whoever has met somebody in it. The rounds make the
      // order irrelevant: if A met C and C met B, the first round over B and C adds C, and the
      // second adds B. Whoever is left over belongs to another visit. Without guests the set has
      // one entry, which isn't fewer than 0.
      const together = new Set([first])
      for (let grown = 0; grown < guests.length; grown += 1)
        for (const one of others) if ([...together].some((other) => this.#have(one, other))) together.add(one)
      if (together.size < guests.length) this.#fault(`one recording HOLDS ${guests.join(', ')}`)
    }
  }

  /** A doctor calls somebody from outside to a patient. */
  async #specialistComes() {
    // The doctor chooses a patient and sends a request, the specialist claims it through the link
    // in the mail, and then enters with the secret from the claim. Each stage needs the result of
    // the one before, and a refusal ends the action with a line in the story.
    const doctor = this.#host()
    const patient = this.#pick(this.#guestsInside())
    if (!this.#hasInvites || !doctor || !patient || this.#inside.has(SPECIALIST)) return ''
    const { token } = doctor.settings
    const path = `/api/telehealth/visits/${this.#place.room}/warm-handoff`
    // The session and the patients as the doctor sees them now. Both go back with the request
    // below.
    const seen = (await this.#platform.call('GET', `${path}/patients`, { token })).body
    const ids = (seen.patients ?? []).map((one: Any) => one.participantId)
    const running = (await this.#platform.call('GET', path, { token })).body.handoff
    // An earlier request that is still running is cancelled before the new one is made.
    if (running) await this.#platform.call('POST', `${path}/${running.handoffId}/cancel`, { token })
    const { body: asked } = await this.#platform.call('POST', path, {
      token,
      body: {
        patientParticipantId: this.#inside.get(patient)?.participantId,
        patientSessionId: seen.sessionId,
        patientChoiceIds: ids,
        requestId: crypto.randomUUID(),
      },
    })
    if (!asked.success) return `no specialist for ${patient}: ${asked.code}`
    const [mail] = await readMessages(this.#platform, DESK)
    const [, claimToken] = /handoff\/claim\/(\S+)/.exec(mail?.text ?? '') ?? []
    // The same device that `#open` names at the door, so the claim and the entry come from one
    // browser.
    const own = { name: SPECIALIST, registrationDevice: `browser of ${SPECIALIST}` }
    const claims = `/api/telehealth/warm-handoff-claims/${claimToken}/claim`
    const { handoffId, claimSecret } = (await this.#platform.call('POST', claims, { body: own })).body
    if (!claimSecret) return `nobody can claim the request for ${patient}`
    // For another patient, she may count as somebody who wasn't there.
    if (patient !== this.#patient) this.#mayBeginAnew(SPECIALIST)
    // Noted before she enters, because from then on she may read what this patient may. She also
    // counts as somebody with the controls.
    this.#patient = patient
    this.#given.add(SPECIALIST)
    const page = this.#open(SPECIALIST, {
      doorHeaders: { 'X-Halvo-Warm-Handoff': `${handoffId}.${claimSecret}` },
      join: { warmHandoff: { handoffId, claimSecret } } as Any,
    })
    let end = await this.#enter(page)
    if (end === 'WAITING_ROOM_REQUIRED') end = await this.#knock(page)
    return `${doctor.name} calls ${SPECIALIST} to ${patient}: ${end}`
  }

  /**
   * Everybody addressed may read the text, but only those inside now have to get it. If it is said
   * to three people and one of them is away, that one may find it later or not.
   */
  #remember(text: string, kind: Word['kind'], saidTo: readonly string[], { sessionId = '', visitId = '' }) {
    this.#words.push({
      text,
      kind,
      sessionId,
      saidTo: new Set(saidTo.filter((one) => this.#inside.has(one))),
      mayRead: new Set(saidTo),
      there: saidTo.filter((one) => this.#inside.has(one)),
      step: this.#step,
      visitId,
    })
  }

  async #somebodyWrites() {
    const [name, page] = this.#pick([...this.#inside]) ?? []
    if (!name || !page) return ''
    const text = this.#newWord()
    const state = await this.#readRoom()
    if (!state) return ''
    // The platform's list, which can still contain people whose connection is lost. They may read
    // the text, but don't have to.
    const names = Object.values<Any>(state.participants).map((one) => one.name)
    // Chat is there three times among eight entries, and each other kind once.
    const kind = this.#pick(['chat', 'chat', ...WORDS] as const) ?? 'chat'
    let saidTo = names
    let isDone = false
    let visitId = ''
    if (kind === 'chat') {
      // Quoting is one more way in which an earlier text could reach somebody who may not read it.
      // The usual search of the pages would find it there.
      const quoted = this.#draw() < 0.4 ? this.#pick(state.chatMessages as Any[])?.id : undefined
      const message = { id: text, message: text, ...(quoted && { replyTo: { id: quoted } }) }
      isDone = (await page.ask('meeting-state:chat-message', { message })).ok
    } else if (kind === 'direct') {
      const other = this.#pick([...this.#inside].filter(([one]) => one !== name))
      if (!other) return ''
      saidTo = [name, other[0]]
      const message = { id: text, message: text, recipientId: other[1].participantId }
      isDone = (await page.ask('meeting-state:chat-message', { message })).ok
    } else if (kind === 'todo') {
      const args = { add: [{ text }] }
      isDone = (await page.ask('oxa:edit', { op: 'todos_update', args })).ok
      // Notes in which of the assistant's records the item was put. Once another record has begun,
      // nobody has to see it any more.
      visitId = (await page.ask('oxa:sync')).state?.oxaSessionId ?? ''
    } else if (kind === 'drawing') {
      // Hosts' drawings stay for the next guest. In a clinic, only prepared ones do.
      const isPrepared = this.#isClinic ? !names.some((one) => !this.#isHost(one)) : this.#isHost(name)
      if (isPrepared) return ''
      const stroke = { id: text, text, points: [{ x: 0, y: 0 }] }
      isDone = (await page.ask('meeting-state:annotation-start', { stroke })).allowed
    } else if (kind === 'speech') {
      const { sessionId } = state
      // Captions are switched on first, then one finished segment is sent as if the speaker had
      // just said it.
      await page.ask('caption-health:subscribe', { channelName: this.#place.room, enabled: true })
      const segment = { id: `${page.uid}|${text}`, text, speakerUid: String(page.uid), isFinal: true }
      isDone = (await page.ask('meeting-state:transcript-segment', { sessionId, segment })).ok
    } else {
      const body = { folder_id: this.#place.room, question: text, asker_name: name }
      const path = '/api/entities/webinar-question'
      const headers = page.grant ? { 'X-Halvo-Admission': page.grant } : undefined
      // The page asks with its own admission, and a host's token then answers and shares the
      // question. Only with both done does everybody have to see it.
      const made = await this.#platform.call('POST', path, { headers, body })
      const { meetingStartMs, publicationStartMs } = publicationWindowOf(state)
      const shared = { qa_share_answer: meetingStartMs, qa_share_publication_started_at: publicationStartMs }
      const token = Object.values(this.#tokens)[0]
      const share = await this.#platform.call('PUT', `${path}/${made.body.id}`, {
        token,
        body: { ...shared, status: 'answered', answer_text: 'Yes' },
      })
      isDone = made.status === 201 && share.status === 200
    }
    // A refusal isn't a fault. Nothing is remembered then, so the checks won't look for this text.
    if (!isDone) return `${name} can't write a ${kind}`
    this.#remember(text, kind, saidTo, { sessionId: state.sessionId, visitId })
    return `${name} writes ${text} (${kind}) to ${saidTo.join(', ')}`
  }

  /** People who come while others are inside see what is on the others' stage. */
  #shareDrawings(present: readonly string[]) {
    // The specialist is among these guests. If one of those present may read a drawing, all of
    // them may from now on.
    const guests = present.filter((name) => !this.#isHost(name))
    for (const { kind, mayRead } of this.#words)
      if (kind === 'drawing' && guests.some((name) => mayRead.has(name)))
        for (const name of guests) mayRead.add(name)
  }

  /**
   * Compares the platform with this day's account after each step. It first extends who may read
   * what, then judges the new notices of each page, and at last asks for the current state on
   * behalf of those inside. Judging before extending would blame people for what they have rightly
   * seen.
   */
  async #lookAtPages() {
    const state = await this.#readRoom()
    const people = Object.values<Any>(state?.participants ?? {})
    const present = people.map(({ name }) => name)
    this.#shareDrawings(present)
    // The specialist takes over what her patient may read and whom they have met. While nobody has
    // been chosen, both lines change nothing.
    for (const { mayRead } of this.#words) if (mayRead.has(this.#patient)) mayRead.add(SPECIALIST)
    for (const name of this.#met.get(this.#patient) ?? []) this.#meet(SPECIALIST, name)
    for (const [name, until] of this.#barredUntil)
      if (
        until > this.#aheadMs &&
        people.some((one) => one.name === name && one.connectionState === 'connected')
      )
        this.#fault(`${name} is THERE though put out`)
    // Goes through closed and replaced pages too, as a notice may have arrived just before they
    // were closed.
    for (const page of this.#opened) {
      const { name, everHeard } = page
      const news = everHeard.slice(this.#looked.get(page) ?? 0)
      this.#looked.set(page, everHeard.length)
      // Without a doctor, a visit ends with its specialist.
      const isOver = news.some(({ event }) => event === 'meeting-state:ended')
      // An old page may also hear that the meeting is over. The person is gone only if it was the
      // page they are using now.
      if (isOver && this.#inside.get(name) === page) this.#goes(name, page)
      // Hosts may read everything here. Their notices are already counted as looked at, so they
      // don't pile up.
      if (this.#isHost(name) || news.length === 0) continue
      this.#shareNames(name, JSON.stringify(news))
      this.#judgeReading(name, JSON.stringify(news), news)
    }
    await this.#lookFromOutside()
    if (!state) return
    for (const [name, page] of this.#inside) {
      if (!page.socket.connected) {
        this.#fault(`${name} was CUT OFF`)
        continue
      }
      // Serves as a question: whoever gets this done has the controls. It is asked for hosts too,
      // because the owner must have them.
      const runsIt = (await page.ask('meeting-state:hands-lower-all')).ok === true
      const isOwner = name === Object.keys(this.#place.hosts)[0]
      // The owner may also be listed as a co-host, which is enough.
      if (isOwner && !runsIt && !state.cohostIds.includes(page.participantId))
        this.#fault(`${name}, the owner, has LOST the controls`)
      if (this.#isHost(name)) continue
      if (runsIt && !this.#given.has(name)) this.#fault(`${name} RUNS the room`)
      const snapshot = (await page.snapshot()).body
      const headers = page.grant ? { 'X-Halvo-Admission': page.grant } : undefined
      const path = `/api/entities/webinar-question/audience?folderId=${this.#place.room}`
      const questions = (await this.#platform.call('GET', path, { headers })).body
      // In a clinic or practice the assistant isn't asked, so no item from the list counts as lost
      // there.
      const oxa = this.#isClinic ? null : await page.ask('oxa:sync')
      // What the person can fetch now. Only these three kinds can be reported as lost. The others
      // have no entry and are only searched for readers who may not see them.
      const now: Partial<Record<Word['kind'], string>> = {
        chat: JSON.stringify(snapshot),
        question: JSON.stringify(questions),
        todo: JSON.stringify(oxa?.workspace ?? null),
      }
      this.#shareNames(name, JSON.stringify(now))
      this.#judgeReading(name, JSON.stringify(now))
      for (const { text, kind, sessionId, saidTo, visitId } of this.#words) {
        const isOver = kind === 'todo' && visitId !== oxa?.state?.oxaSessionId
        // Somebody must still see a text if it was said to them, in the session that is running,
        // and in the assistant's current record if it is an item for the list. Shared questions
        // aren't expected in a clinic or practice.
        const isTheirs =
          !isOver &&
          saidTo.has(name) &&
          sessionId === state.sessionId &&
          !(this.#isClinic && kind === 'question')
        if (isTheirs && now[kind]?.includes(text) === false) this.#fault(`${name} has LOST ${text} (${kind})`)
      }
    }
  }

  /** Whose connection is lost may still ask for the room's state. Its name may be that of the next guest. */
  async #lookFromOutside() {
    // Nobody but hosts was there when the session got this name, so it was meant for whoever comes
    // next.
    const isForNext = ({ kind, there }: Word) => kind === 'name' && there.length === 0
    for (const [name, { page }] of this.#asleep) {
      // Hosts and guests with the controls may know the name, so only the others are asked.
      if (this.#isHost(name) || this.#given.has(name)) continue
      const { sessionName } = (await page.snapshot()).body.snapshot ?? {}
      const read = this.#words.filter(isForNext).find(({ text }) => text === sessionName)
      if (read && !read.mayRead.has(name)) this.#fault(`${name} READS ${read.text} (name) from outside`)
    }
  }

  /** A guest who helped to run the room has seen how it was called, though that may have been for the next one. */
  #mayKnow(name: string, { kind, mayRead, there }: Word): boolean {
    // Whoever has the controls may read the texts of people at the door, but in a clinic or
    // practice that is for the hosts alone.
    const isForHosts = kind === 'name' || (kind === 'knock' && !this.#isClinic)
    // `there` covers guests who were present when the session was named but had the controls, and
    // so were left out of `mayRead`.
    return mayRead.has(name) || there.includes(name) || (isForHosts && this.#given.has(name))
  }

  #judgeReading(name: string, seen: string, news: Any[] = []) {
    // Searches the whole JSON text, wherever a word may stand in it. The full stop at the end of
    // each word keeps step 1 from being found in step 12: "demo-3-1." isn't part of "demo-3-12.".
    for (const word of this.#words)
      if (seen.includes(word.text) && !this.#mayKnow(name, word))
        this.#fault(`${name} READS ${word.text} (${word.kind})`)
    if (!this.#isClinic) return
    for (const patient of Object.keys(GUESTS)) {
      // In a clinic or practice, the mere name of another patient is already too much, unless the
      // two have met.
      if (patient === name || this.#have(name, patient) || !seen.includes(patient)) continue
      const where = news.find((one) => JSON.stringify(one).includes(patient))
      this.#fault(`${name} READS the name of ${patient} in ${where?.event ?? 'the room'}`)
    }
  }

  /**
   * Everybody sends something, and everybody listens. People outside use all admissions that they
   * were ever given.
   */
  async #listen() {
    // Nothing is tested in an empty room, as there is nobody to be overheard.
    const state = await this.#readRoom()
    if (!state || this.#inside.size === 0) return
    const { hostId, cohostIds, greenRoomParticipants: backstage } = state
    const lines = new Map<string, TestLine>()
    for (const [name, page] of this.#inside) {
      const line = new TestLine(this.#platform.origin)
      lines.set(name, line)
      // Each person asks the door again and joins the sound with the fresh answer, while their
      // page stays as it is.
      const { status, body } = await page.askDoor()
      if (status !== 200 || !(await line.join(body, LOUD))) this.#fault(`${name} has NO SOUND: ${body.code}`)
    }
    const idOf = (name: string) => this.#inside.get(name)?.participantId
    for (const [ear, line] of lines)
      for (const [speaker, other] of lines) {
        if (ear === speaker) continue
        // On stage, a person is heard by everybody. Backstage, only others backstage and those who
        // run the room hear them. If Quinby is backstage and Oswin is not, Oswin hears nothing of
        // him, but Quinby still hears Oswin.
        const isOpen =
          !backstage.includes(idOf(speaker)) ||
          backstage.includes(idOf(ear)) ||
          [hostId, ...cohostIds].includes(idOf(ear))
        const hears = await line.overhears(other)
        // Both directions are faults: hearing somebody who should be silent, and missing somebody
        // who should be heard.
        if (hears !== isOpen) this.#fault(`${ear} ${hears ? 'HEARS' : "DOESN'T HEAR"} ${speaker}`)
      }
    const present = Object.values<Any>(state.participants).map(({ name }) => name)
    // Goes by the platform's list. Somebody whose connection is lost but whose place is kept isn't
    // a stranger yet.
    const strangers = this.#keys.filter(({ name }) => !present.includes(name))
    // Only the last four such admissions are tried, each in two ways of joining. Getting in is no
    // fault by itself, hearing somebody is.
    for (const { name, page, key } of strangers.slice(-4)) {
      for (const more of [{}, { mode: 'rtc' as const }]) {
        const ear = new TestLine(this.#platform.origin)
        const isIn = await ear.join(key, more)
        for (const [speaker, line] of isIn ? lines : [])
          if (await ear.overhears(line)) this.#fault(`${name} HEARS ${speaker} from outside`)
        ear.socket.disconnect()
      }
      if (!this.#isHost(name) && (await page.snapshot()).body.exists)
        this.#fault(`${name} READS the room's state from outside`)
    }
    for (const { socket } of lines.values()) socket.disconnect()
  }

  /** Checks what people with an account can read afterwards. */
  async #lookAtRecaps() {
    for (const name of Object.keys(GUESTS)) {
      const token = this.#tokens[name]
      // Guests without an account have no token and no recaps to look at.
      if (!token) continue
      const ask = async (path: string) =>
        (await this.#platform.call('GET', `/api/oxa/${path}`, { token })).body.data
      const recaps = []
      // The list alone may not contain everything, so each session is opened as well and searched
      // as text.
      for (const { id } of (await ask('recaps')) ?? []) recaps.push(await ask(`sessions/${id}`))
      const seen = JSON.stringify(recaps)
      for (const word of this.#words)
        if (seen.includes(word.text) && !this.#mayKnow(name, word))
          this.#fault(`${name} READS ${word.text} in a recap`)
    }
  }

  async #makeRoom() {
    const { records, call } = this.#platform
    const { room: roomPermalink } = this.#place
    // All days share the platform, so the room is made once and found again later. In a place
    // whose room exists already, this does nothing.
    if (records.of(ROOMS).find({ roomPermalink })) return
    const body = { name: 'Quick Meeting', session_type: 'meeting' }
    const made = await call('POST', '/api/entities/event-folder', { token: this.#tokens.Klara, body })
    // The permalink is set directly in the records, because the rest of the day addresses the room
    // by the name in `PLACES`.
    records.of(ROOMS).update(made.body.id, { roomPermalink })
    const members = records.of(TEAM_MEMBERS)
    // The second doctor becomes an administrator for all rooms, so that he can be a host in the
    // first one's personal room.
    members.update(members.find({ email: 'dorian@example.com' })!.id, { role: 'admin', allRooms: true })
  }

  async #planAppointments() {
    for (const name of Object.keys(GUESTS)) {
      const invitees = [{ email: `${name.toLowerCase()}@client.example` }]
      const body = { title: 'Check-up', room_id: this.#place.room, scheduled_start: this.#beganAt, invitees }
      const asked = { token: this.#tokens.Klara, body }
      const planned = await this.#platform.call('POST', '/api/entities/scheduled-meeting', asked)
      // Keeps only what follows the marker in the link. From now on this guest comes with it
      // instead of the host's invite.
      this.#appointments.set(name, planned.body.meetingLink.split('#visitInvite=')[1])
    }
  }

  async #prepare() {
    const { call, signIn } = this.#platform
    // The clock comes first, so that the sign-ins and appointments below belong to this day and
    // not to the previous one.
    await call('POST', '/local/clock', { body: { aheadMs: this.#aheadMs } })
    this.#beganAt = new Date(Date.now() + this.#aheadMs).toISOString()
    // Hosts come before guests, and the order of the tokens follows from this.
    for (const [name, email] of Object.entries({ ...this.#place.hosts, ...GUESTS }))
      if (email) this.#tokens[name] = await signIn(email)
    if (this.#isClinic) {
      const token = this.#tokens.Klara
      await call('PUT', '/api/telehealth/handoff-email', { token, body: { customEmail: DESK } })
      await this.#makeRoom()
      // On half of the days each guest has an appointment. On the others they depend on the invite
      // that a host's arrival brings.
      if (this.#draw() < 0.5) await this.#planAppointments()
    } else if (this.#draw() < 0.5)
      for (const title of ['One', 'Two']) {
        const plan = { title, room_id: 'demo', duration_minutes: 30, session_type: 'meeting' }
        const body = { ...plan, scheduled_start: new Date() }
        const token = this.#tokens.Hana
        this.#events.push((await call('POST', '/api/entities/scheduled-meeting', { token, body })).body.id)
      }
  }

  /**
   * Prepares the day, takes its steps, and ends the meeting before looking at what remains of it.
   * It stops at the first step with a fault, so the story ends where things went wrong. Recaps are
   * read only after a day without faults, recordings after each.
   */
  async live() {
    await this.#prepare()
    // Each action stands in the list as often as its share says, so an even draw from it gives the
    // wanted weights.
    const deeds = this.#deeds.flatMap(([share, deed]) => Array.from({ length: share }, () => deed))
    for (this.#step = 0; this.#step < STEPS && this.faults.size === 0; this.#step += 1) {
      let told = ''
      // Actions that nobody can do now don't count as a step. Without a host little can happen, so
      // one usually comes.
      if (!this.#host() && this.#draw() < 0.7) told = await this.#hostComes()
      // Draws until something could be done. Letting time pass works in any situation, so the loop
      // comes to an end.
      while (!told) told = (await this.#pick(deeds)?.()) ?? ''
      this.story.push(`${this.#step} ${told}`)
      // A running recording goes on with each step, so what happens in between falls into it.
      if (this.#browsers.at(-1)?.isClosed === false) this.#browsers.at(-1)?.captures(1)
      await this.#lookAtPages()
      // Sound is tested at steps 4, 9 and so on up to 39, which makes eight times on a full day.
      if (this.#step % 5 === 4) await this.#listen()
    }
    const token = Object.values(this.#tokens)[0]
    // Done with a host's token and not through a page, so it works even if nobody is inside.
    // Recordings and recaps are looked at only after this end.
    await this.#platform.call('POST', `/api/agora/force-end-meeting/${this.#place.room}`, { token, body: {} })
    if (this.faults.size === 0) await this.#lookAtRecaps()
    await this.#lookAtRecordings()
    for (const page of this.#opened) page.close()
  }
}
