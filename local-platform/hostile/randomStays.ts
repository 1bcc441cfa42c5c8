/**
 * Walks through random days of a room or of a clinic's consulting hours, and asks two questions after each step: has a
 * guest got anything that was written while they were not there, and has anybody lost what was written while they were?
 * Chat, direct messages, quotes, shared questions, Oxa's to-dos and her recaps are looked at.
 *
 *     node --import tsx local-platform/hostile/randomStays.ts 1 100 [room|clinic]
 */
import { publicationWindowOf } from '@protocol/room/questions'
import { type Any, type PageSettings, TestPage } from '../live/TestPage'
import { LOUD, TestLine } from '../live/media/TestLine'
import { drawFrom } from './drawFrom'
import { startTestPlatform, type TestPlatform } from '../startTestPlatform'

const STEPS = 60
const MINUTE = 60_000
const PLACES = {
  room: { room: 'demo', hosts: { Hana: 'host@example.com', Ada: 'ada@example.com' } },
  clinic: { room: 'riverside', hosts: { Dorian: 'dorian@example.com', Klara: 'klara@example.com' } },
}
/** Some have an account, with which they come now and then. */
const GUESTS: Record<string, string | null> = {
  Bea: 'other@example.com',
  Cem: 'silvia@example.com',
  Dan: null,
}

interface Word {
  text: string
  kind: 'chat' | 'direct' | 'question' | 'todo'
  sessionId: string
  /** Who must get it, and who may. */
  saidTo: Set<string>
  mayRead: Set<string>
  step: number
  /** Oxa begins anew with the hosts' next guest. */
  visitId: string
}

class Day {
  readonly story: string[] = []
  readonly faults = new Set<string>()
  readonly #platform: TestPlatform
  readonly #draw: () => number
  readonly #place: (typeof PLACES)[keyof typeof PLACES]
  readonly #tokens: Record<string, string> = {}
  readonly #inside = new Map<string, TestPage>()
  readonly #asleep = new Map<string, TestPage>()
  readonly #opened: TestPage[] = []
  readonly #words: Word[] = []
  readonly #events: string[] = []
  /** All that the door has ever given. */
  readonly #keys: { name: string; page: TestPage; key: Any }[] = []
  #aheadMs: number
  #step = 0
  #invite = ''

  constructor(platform: TestPlatform, seed: number, kind: keyof typeof PLACES, aheadMs: number) {
    this.#aheadMs = aheadMs
    this.#platform = platform
    this.#draw = drawFrom(seed)
    this.#place = PLACES[kind]
  }

  get aheadMs() {
    return this.#aheadMs
  }
  get #isClinic() {
    return this.#place === PLACES.clinic
  }
  #pick<One>(list: readonly One[]): One | undefined {
    return list[Math.floor(this.#draw() * list.length)]
  }
  #isHost = (name: string) => name in this.#place.hosts

  #open(name: string, settings: PageSettings): TestPage {
    const { room } = this.#place
    const door = { registrationDevice: `browser of ${name}`, freshRoomEntry: true, ...settings.door }
    const page = new TestPage(this.#platform, name, { room, ...settings, door })
    this.#opened.push(page)
    return page
  }
  #host() {
    return [...this.#inside].find(([name, page]) => this.#isHost(name) && page.socket.connected)?.[1]
  }
  async #readRoom(): Promise<Any> {
    const token = Object.values(this.#tokens)[0]
    const path = `/api/agora/meeting-state/${this.#place.room}`
    return (await this.#platform.call('GET', path, { token })).body.snapshot
  }

  async #enter(page: TestPage): Promise<string> {
    const { status, body } = await page.askDoor()
    if (status !== 200) return body.code ?? String(status)
    this.#keys.push({ name: page.name, page, key: body })
    await page.connect()
    const end = await page.join()
    if (end === 'in') await page.next('meeting-state:chat-history-sync')
    return end
  }

  async #letIn(host: TestPage, page: TestPage): Promise<string> {
    await page.connect()
    const { participantId: odId, name: odName, settings } = page
    page.tell('join-waiting-room', { odId, odName, ...settings.door, ...settings.join })
    await page.next(['waiting-room-join-complete', 'admission-response', 'waiting-room-session-pending'])
    host.tell('host-join', { hostId: host.participantId, authToken: host.settings.token })
    await host.next(['waiting-room-update', 'waiting-room-access-denied'])
    const { ok } = await host.ask('admit-participant', { odId })
    page.close()
    return ok ? `admitted, ${await this.#enter(page)}` : 'not admitted'
  }

  readonly #deeds: [share: number, deed: () => Promise<string>][] = [
    [2, () => this.#hostComes()],
    [6, () => this.#guestComes()],
    [3, () => this.#somebodyGoes()],
    [2, () => this.#reloads()],
    [2, () => this.#timePasses()],
    [1, () => this.#hostChanges()],
    [8, () => this.#somebodyWrites()],
  ]

  async #hostComes() {
    const name = this.#pick(Object.keys(this.#place.hosts).filter((one) => !this.#inside.has(one)))
    if (!name) return ''
    const event = this.#pick([undefined, undefined, ...this.#events])
    const page = this.#open(name, {
      token: this.#tokens[name],
      join: event ? { scheduledMeetingId: event } : {},
    })
    const end = await this.#enter(page)
    if (end === 'in') {
      this.#inside.set(name, page)
      if (this.#isClinic && !this.#invite) {
        const asked = { token: this.#tokens[name], body: { sessionId: (await this.#readRoom()).sessionId } }
        const path = `/api/telehealth/visits/${this.#place.room}/invite`
        this.#invite = (await this.#platform.call('POST', path, asked)).body.invite ?? ''
      } else if (!this.#isClinic) await page.ask('oxa:invite')
    }
    return `${name} comes for ${event ? 'an event' : 'the room'}: ${end}`
  }

  async #guestComes() {
    const name = this.#pick(Object.keys(GUESTS).filter((one) => !this.#inside.has(one)))
    const host = this.#host()
    if (!name || !host) return ''
    const sleeper = this.#asleep.get(name)
    const wakesUp = sleeper && this.#draw() < 0.6
    const token = GUESTS[name] && this.#draw() < 0.6 ? this.#tokens[name] : undefined
    const invite = this.#isClinic && {
      doorHeaders: { 'X-Halvo-Visit-Invite': this.#invite },
      join: { visitInvite: this.#invite } as Any,
    }
    const page = wakesUp ? sleeper : this.#open(name, { token, ...invite })
    let end = await this.#enter(page)
    if (end === 'WAITING_ROOM_REQUIRED' && this.#draw() < 0.8) end = await this.#letIn(host, page)
    // In a clinic, whoever is let in anew may be the next patient, and begins anew.
    if (this.#isClinic && end.startsWith('admitted'))
      for (const { saidTo } of this.#words) saidTo.delete(name)
    if (end.endsWith('in')) {
      this.#inside.set(name, page)
      this.#asleep.delete(name)
    }
    const how = wakesUp ? 'wakes up' : `comes ${token ? 'signed in' : 'as a guest'}`
    return `${name} ${how}: ${end}`
  }

  #fallAsleep(name: string, page: TestPage) {
    this.#inside.delete(name)
    this.#asleep.set(name, page)
  }

  async #somebodyGoes() {
    const [name, page] = this.#pick([...this.#inside]) ?? []
    if (!name || !page) return ''
    const how = this.#pick(['says goodbye', 'closes the tab', 'falls asleep'])
    if (how === 'says goodbye') await page.ask('meeting-state:leave', { leftOnPurpose: true })
    if (how === 'closes the tab') await page.closeTab()
    else page.close()
    this.#fallAsleep(name, page)
    await new Promise((resolve) => setTimeout(resolve, 30))
    return `${name} ${how}`
  }

  /** A new page, or the same one after a moment without a link: nobody misses anything. */
  async #reloads() {
    const [name, page] = this.#pick([...this.#inside]) ?? []
    if (!name || !page) return ''
    const isCut = this.#draw() < 0.5
    if (isCut) page.close()
    else await page.closeTab()
    await new Promise((resolve) => setTimeout(resolve, 30))
    const again = isCut ? page : this.#open(name, { ...page.settings, participantId: page.participantId })
    if (!isCut) again.grant = page.grant
    const end = await this.#enter(again)
    if (end === 'in') this.#inside.set(name, again)
    else this.#fallAsleep(name, page)
    return `${name} ${isCut ? 'loses the link for a moment' : 'loads the page anew'}: ${end}`
  }

  async #timePasses() {
    const minutes = this.#pick([0.1, 0.6, 1.2, 6]) ?? 0
    this.#aheadMs += minutes * MINUTE
    await this.#platform.call('POST', '/local/clock', { body: { aheadMs: this.#aheadMs } })
    return `${minutes} min pass`
  }

  async #hostChanges() {
    const host = this.#host()
    if (!host) return ''
    const guest = this.#pick([...this.#inside].filter(([name]) => !this.#isHost(name)))
    const what = this.#pick(['makes co-host', 'puts out', 'restart'])
    if (what === 'restart') {
      await this.#platform.restart()
      await this.#platform.call('POST', '/local/clock', { body: { aheadMs: this.#aheadMs } })
      const back = []
      for (const [name, page] of this.#inside) {
        const end = await this.#enter(page)
        back.push(`${name} ${end}`)
        if (end !== 'in') this.#fallAsleep(name, page)
      }
      return `the platform is restarted: ${back.join(', ')}`
    }
    if (!guest) return ''
    const [name, page] = guest
    const { participantId } = page
    if (what === 'makes co-host')
      await host.ask('meeting-state:cohost-set', { participantId, isCohost: true })
    else {
      await host.ask('meeting-state:kick', {
        participantId,
        targetParticipantId: participantId,
        targetAgoraUid: String(page.uid),
      })
      if (!(await this.#present()).includes(name)) this.#fallAsleep(name, page)
    }
    return `${host.name} ${what} ${name}`
  }

  async #present(): Promise<string[]> {
    const { participants = {} } = (await this.#readRoom()) ?? {}
    return Object.values<Any>(participants).map(({ name }) => name)
  }

  async #somebodyWrites() {
    const [name, page] = this.#pick([...this.#inside]) ?? []
    if (!name || !page) return ''
    const text = `word-${this.#step}-of-${name}.`
    const state = await this.#readRoom()
    if (!state) return ''
    const names = Object.values<Any>(state.participants).map((one) => one.name)
    const kind = this.#pick(['chat', 'chat', 'chat', 'direct', 'question', 'todo'] as const) ?? 'chat'
    let saidTo = names
    let isDone = false
    let visitId = ''
    if (kind === 'chat') {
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
      visitId = (await page.ask('oxa:sync')).state?.oxaSessionId ?? ''
    } else {
      const body = { folder_id: this.#place.room, question: text, asker_name: name }
      const path = '/api/entities/webinar-question'
      const headers = page.grant ? { 'X-Halvo-Admission': page.grant } : undefined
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
    if (!isDone) return `${name} can't write a ${kind}`
    const { sessionId } = state
    const word: Word = {
      text,
      kind,
      sessionId,
      saidTo: new Set(saidTo.filter((one) => this.#inside.has(one))),
      mayRead: new Set(saidTo),
      step: this.#step,
      visitId,
    }
    this.#words.push(word)
    return `${name} writes ${text} (${kind}) to ${saidTo.join(', ')}`
  }

  async #lookAtPages() {
    const state = await this.#readRoom()
    if (!state) return
    for (const [name, page] of this.#inside) {
      if (this.#isHost(name) || !page.socket.connected) continue
      const snapshot = (await page.snapshot()).body
      const headers = page.grant ? { 'X-Halvo-Admission': page.grant } : undefined
      const path = `/api/entities/webinar-question/audience?folderId=${this.#place.room}`
      const questions = (await this.#platform.call('GET', path, { headers })).body
      const oxa = this.#isClinic ? null : await page.ask('oxa:sync')
      const now = {
        chat: JSON.stringify(snapshot),
        direct: JSON.stringify(snapshot),
        question: JSON.stringify(questions),
        todo: JSON.stringify(oxa?.workspace ?? null),
      }
      const seen = JSON.stringify([now, page.everHeard])
      for (const { text, kind, sessionId, saidTo, mayRead, visitId } of this.#words) {
        if (seen.includes(text) && !mayRead.has(name)) this.faults.add(`${name} READS ${text} (${kind})`)
        const isOver = kind === 'todo' && visitId !== oxa?.state?.oxaSessionId
        const isTheirs =
          !isOver &&
          saidTo.has(name) &&
          sessionId === state.sessionId &&
          kind !== 'direct' &&
          !(this.#isClinic && kind === 'question')
        if (isTheirs && !now[kind].includes(text))
          this.faults.add(`${name} has LOST ${text} (${kind}), step ${this.#step}`)
      }
    }
  }

  /** Whoever is not there tries all that the door has ever given them, on the media lines and at the room's state. */
  async #tryOldKeys() {
    const host = this.#host()
    const present = await this.#present()
    const strangers = this.#keys.filter(({ name }) => !this.#isHost(name) && !present.includes(name))
    if (!host || strangers.length === 0) return
    const speaker = new TestLine(this.#platform.origin)
    const isOn = await speaker.join((await host.askDoor()).body, LOUD)
    for (const { name, page, key } of strangers.slice(-4)) {
      for (const more of [{}, { mode: 'rtc' as const }]) {
        const ear = new TestLine(this.#platform.origin)
        if (isOn && (await ear.join(key, more)) && (await ear.overhears(speaker)))
          this.faults.add(`${name} HEARS, step ${this.#step}`)
        ear.socket.disconnect()
      }
      const { body } = await page.snapshot()
      if (body.exists) this.faults.add(`${name} READS the room's state from outside, step ${this.#step}`)
    }
    const guest = [...this.#inside].find(([name, page]) => !this.#isHost(name) && page.socket.connected)
    if (guest) {
      const ear = new TestLine(this.#platform.origin)
      const isIn = await ear.join((await guest[1].askDoor()).body)
      if (!isIn || !(await ear.overhears(speaker)))
        this.faults.add(`${guest[0]} is there and hears nothing (${isOn}, ${isIn})`)
      ear.socket.disconnect()
    }
    speaker.socket.disconnect()
  }

  /** What those with an account read when all is over. */
  async #lookAtRecaps() {
    for (const name of Object.keys(GUESTS)) {
      const token = this.#tokens[name]
      if (!token) continue
      const ask = async (path: string) =>
        (await this.#platform.call('GET', `/api/oxa/${path}`, { token })).body.data
      const recaps = []
      for (const { id } of (await ask('recaps')) ?? []) recaps.push(await ask(`sessions/${id}`))
      const seen = JSON.stringify(recaps)
      for (const { text, mayRead } of this.#words)
        if (seen.includes(text) && !mayRead.has(name)) this.faults.add(`${name} READS ${text} in a recap`)
    }
  }

  async live() {
    const { call, signIn } = this.#platform
    await call('POST', '/local/reset')
    await call('POST', '/local/clock', { body: { aheadMs: this.#aheadMs } })
    for (const [name, email] of Object.entries({ ...this.#place.hosts, ...GUESTS }))
      if (email) this.#tokens[name] = await signIn(email)
    if (!this.#isClinic && this.#draw() < 0.5)
      for (const title of ['One', 'Two']) {
        const body = {
          title,
          room_id: 'demo',
          scheduled_start: new Date(),
          duration_minutes: 30,
          session_type: 'meeting',
        }
        this.#events.push(
          (await call('POST', '/api/entities/scheduled-meeting', { token: this.#tokens.Hana, body })).body.id,
        )
      }
    const deeds = this.#deeds.flatMap(([share, deed]) => Array.from({ length: share }, () => deed))
    for (this.#step = 0; this.#step < STEPS; this.#step += 1) {
      const told = await this.#pick(deeds)?.().catch(
        (error: unknown) => `nothing came of it: ${String(error).slice(0, 200)}`,
      )
      if (told) this.story.push(`${this.#step} ${told}`)
      await this.#lookAtPages()
      if (this.#step % 6 === 5) await this.#tryOldKeys()
      if (this.faults.size > 0) break
    }
    await this.#host()
      ?.ask('meeting-state:end')
      .catch(() => {})
    if (this.faults.size === 0) await this.#lookAtRecaps()
    for (const page of this.#opened) page.close()
  }
}

const [from = 1, to = from] = process.argv.slice(2, 4).map(Number)
const kind = process.argv[4] === 'clinic' ? 'clinic' : 'room'
const platform = await startTestPlatform({ seed: 'checks' })
let failed = 0
/** Ids never go back in time: each day is after the one before. */
let aheadMs = 0
for (let seed = from; seed <= to; seed += 1) {
  const day = new Day(platform, seed, kind, aheadMs + MINUTE)
  await day.live()
  aheadMs = day.aheadMs
  if (process.argv[5]) console.log(day.story.join('\n'))
  if (day.faults.size === 0) continue
  failed += 1
  console.log(
    [`Day ${seed}:`, ...day.story, ...Array.from(day.faults, (fault) => `!! ${fault}`)].join('\n  '),
  )
}
console.log(`${to - from + 1} days, ${failed} went wrong.`)
await platform.stop()
process.exit(Math.min(failed, 1))
