/**
 * Random consulting hours with planned appointments. Two patients of one name use the clinic's tablet, one
 * comes with a relative, and doctors change devices, cancel, move and hand on appointments, ban people and
 * launch contracts. People are told apart here by who they are, not by what the platform knows of them.
 * `randomVisits.test.ts` runs some of these days, or thousands.
 */
import type { SavedContractTemplate } from '@protocol/contracts/records'
import { DAY_MS, MINUTE_MS } from '@protocol/durations'
import { textOf } from '@protocol/fields'
import { LOUD, TestLine } from '../live/media/TestLine'
import { type Any, TestPage } from '../live/TestPage'
import type { fakeBrowsers } from '../services/recorder/testing/fakeBrowsers'
import type { TestPlatform } from '../startTestPlatform'
import { readMessages } from '../testMailbox'
import { RECORDINGS } from '../workspace/recordings/recordingRecords'
import { wordsOf } from '../workspace/recordings/words/recordingWords'
import { drawFrom } from './drawFrom'

/**
 * A day has at most this many steps; the first step that leaves a fault ends it sooner.
 */
const STEPS = 40
/**
 * Serves as a marker too: `#changesAppointment` tells the class by this title and leaves it alone.
 */
const CLASS = 'Back school'

/**
 * Patients of one appointment hold the same object, so a change made through one of them counts
 * for the others, and `#knows` compares by reference. An empty `id` means that nothing is planned
 * on the platform.
 */
interface Appointment {
  id: string
  /**
   * The short form for the story and the patients' keys. The platform is given `Visit Beta.` for
   * `Beta`, and so `titles` holds the long form.
   */
  title: string
  /** How it is called, and was before. */
  titles: string[]
  isRecorded: boolean
  /** Whether its links still open the room. */
  isOpen: boolean
  /**
   * Set once and not taken back. The successor gets an object of its own with the same `id`, so
   * the id alone doesn't tell the two apart.
   */
  isGivenAway: boolean
}

/** Somebody real. Two of them may have the same name, and use the same tablet. */
interface Patient {
  /**
   * Name and appointment together, as in `Maria (Beta)`, because the name alone fits two people.
   */
  key: string
  name: string
  /**
   * Equal strings mean the same thing in the hand: whoever comes with it ends the visit of the one
   * who had it.
   */
  device: string
  email: string
  appointment: Appointment
  /**
   * Empty for students, who have a registration token instead, and for people without an
   * appointment until they come during a session.
   */
  invite: string
  /** Of a student, who comes for a class in the doctor's room. */
  registrationToken?: string
  /**
   * Stays set after the patient has gone, so that they can come back in the same tab and what
   * still reaches it can be checked.
   */
  page?: TestPage
  /**
   * Where the person really is. The platform may keep a place for somebody who is `away` here.
   */
  at: 'away' | 'waiting' | 'inside'
  /**
   * Holds until a doctor admits the patient again.
   */
  isBanned: boolean
}

/**
 * Klara stands in the list twice, once for each device. Both entries share a name, and with it a
 * token.
 */
interface Doctor {
  key: string
  name: string
  device: string
  page?: TestPage
}

/**
 * A message, what somebody said, a drawing, or a contract: who was there may have it, and those of their appointments.
 */
interface Word {
  /**
   * What the checks search for in everything that a page has received, so it has to be unlike any
   * other word of the day.
   */
  text: string
  kind: 'chat' | 'speech' | 'drawing' | 'contract'
  /**
   * Those inside at that moment, as a list of its own that later comings and goings don't change.
   */
  there: readonly Patient[]
  /** Those of them whom no doctor has let in again since: that may begin another visit. */
  mustHave: Set<Patient>
  /**
   * Fixed when the word is said. Somebody who is given the appointment later isn't among them.
   */
  mayHave: readonly Patient[]
  sessionId: string
}

/** How a doctor has called the session. It belongs to the patients who were there, or else to the next who reads it. */
interface Name {
  text: string
  /**
   * Empty when nobody was inside. `#lookAtNames` then puts in the first patient who reads it
   * inside.
   */
  of: Set<Patient>
}

interface VisitsSettings {
  seed: number
  room: string
  aheadMs: number
  /**
   * The list is read anew at each use, and its last entry is taken for the browser of the current
   * recording.
   */
  browsers: ReturnType<typeof fakeBrowsers>
  template: SavedContractTemplate
}

/**
 * Plays one day against the platform and keeps its own account of who is where, who has met whom
 * and what was said. `live` prepares the appointments, then does a drawn deed at each step and
 * compares what every patient's page has received with that account. Deeds change the account as
 * well as the platform, so a deed that forgets one of the two makes later checks wrong. What the
 * checks find goes to `faults`, what happened to `story`.
 */
export class VisitsDay {
  readonly story: string[] = []
  readonly faults = new Set<string>()
  readonly #platform: TestPlatform
  readonly #settings: VisitsSettings
  /**
   * The one source of choices. Each call moves it on, so a draw added, left out or made in another
   * order changes all that follows for the same seed.
   */
  readonly #draw: () => number
  /**
   * By the doctor's name, not by key, as both of Klara's devices sign in as one person.
   */
  readonly #tokens: Record<string, string> = {}
  readonly #patients: Patient[] = []
  readonly #doctors: Doctor[] = [
    { key: 'Klara', name: 'Klara', device: 'laptop' },
    { key: 'Klara’s phone', name: 'Klara', device: 'phone' },
    { key: 'Dorian', name: 'Dorian', device: 'laptop' },
  ]
  /**
   * Who last entered under a participant id. Two patients may follow each other in one tab with
   * the same id, and then the later one owns it. Doctors are not in here.
   */
  readonly #owners = new Map<string, Patient>()
  /**
   * Kept in both directions and never shortened: whoever was once inside together may know of each
   * other for the rest of the day.
   */
  readonly #met = new Map<Patient, Set<Patient>>()
  readonly #words: Word[] = []
  readonly #names: Name[] = []
  /** Who was there after each step. */
  readonly #log: { from: number; to: number; present: readonly Patient[] }[] = []
  /**
   * Kept to the end, also when a page is replaced, so that `live` can close them and `#listen` can
   * find who uses a sound id.
   */
  readonly #opened: TestPage[] = []
  /**
   * How many of a page's messages `#look` has been through, so that each is judged once, by what
   * was true at the time.
   */
  readonly #looked = new Map<TestPage, number>()
  /**
   * Counted apart from `#looked`, because `#look` also runs in the middle of a step, when names
   * are not checked.
   */
  readonly #namesLooked = new Map<TestPage, number>()
  /**
   * Every successful answer of the door with the person who got it, even if joining failed
   * afterwards. `#listen` tries them from outside.
   */
  readonly #keys: { patient: Patient; key: Any }[] = []
  /**
   * The last page opened on each device, which the next user may find still open.
   */
  readonly #tabs = new Map<string, TestPage>()
  /** The pages of doctors who were there before this step. */
  readonly #wasInside = new Set<TestPage>()
  /**
   * How far the platform's clock is ahead of the real one. It grows during the day and has to be
   * added to `Date.now()` wherever the platform's times are compared.
   */
  #aheadMs: number
  #beganAt = ''
  #step = 0
  /**
   * While this is set, `#recordByItself` doesn't compare the recording with the appointment. It is
   * cleared once nothing is being recorded.
   */
  #isRecordedByHand = false
  /** Whether a doctor has let in the next patient before the one before had gone. */
  #haveOverlapped = false

  constructor(platform: TestPlatform, settings: VisitsSettings) {
    this.#platform = platform
    this.#settings = settings
    this.#aheadMs = settings.aheadMs
    this.#draw = drawFrom(settings.seed)
  }

  /**
   * After `live`, this is the offset that the clock has reached, which may be more than the
   * setting.
   */
  get aheadMs() {
    return this.#aheadMs
  }
  /**
   * An empty list gives undefined, which callers use to skip a deed. With three entries, a draw of
   * 0.7 gives 2.1 and so the entry at index 2.
   */
  #pick<One>(list: readonly One[]): One | undefined {
    return list[Math.floor(this.#draw() * list.length)]
  }
  /**
   * The step is part of the text, so the same trouble found twice within a step counts once.
   */
  #fault(text: string) {
    this.faults.add(`${text}, step ${this.#step}`)
  }
  /**
   * Clinic work is done with Klara's token, whichever doctor is in the room. `#prepare` must have
   * signed her in before.
   */
  #call = (method: string, path: string, body?: object) =>
    this.#platform.call(method, `/api${path}`, { token: this.#tokens.Klara, body })
  /**
   * The dot at the end matters to the search by substring: without it, the word of step 1 would be
   * found in that of step 12.
   */
  #newWord = () => `${this.#settings.room}-${this.#settings.seed}-${this.#step}.`
  #patientsAt = (at: Patient['at']) => this.#patients.filter((one) => one.at === at)
  /**
   * Goes by the connection, not by a state of its own, so a doctor whose page was cut off counts
   * as outside at once.
   */
  #doctorsInside = () => this.#doctors.filter(({ page }) => page?.socket.connected)
  #doctor = () => this.#pick(this.#doctorsInside())

  /**
   * There may be no snapshot when no session is running, so callers have to expect an empty
   * answer.
   */
  async #readRoom(): Promise<Any> {
    return (await this.#call('GET', `/agora/meeting-state/${this.#settings.room}`)).body.snapshot
  }

  /** The ids of those who are in the room, or whose place is still kept. */
  #listed = async (): Promise<string[]> =>
    Object.values<Any>((await this.#readRoom())?.participants ?? {}).map(({ participantId }) => participantId)

  /**
   * Plans one appointment for everybody in `names` and takes their links from the mails. The index
   * in the address keeps invited people apart even if they share a name.
   */
  async #plan(title: string, names: { name: string; device: string }[]) {
    const { room, seed } = this.#settings
    const people = names.map((one, index) => ({
      ...one,
      email: `${title}-${index}-${room}-${seed}@x.example`.toLowerCase(),
    }))
    // Drawn once for the appointment, so about two in five are to be recorded.
    const isRecorded = this.#draw() < 0.4
    const body = {
      title: `Visit ${title}.`,
      room_id: room,
      auto_record: isRecorded,
      scheduled_start: this.#beganAt,
      invitees: people.map(({ name, email }) => ({ name, email })),
    }
    const planned = await this.#call('POST', '/entities/scheduled-meeting', body)
    if (planned.status !== 201) throw new Error(JSON.stringify(planned.body))
    const appointment: Appointment = {
      id: planned.body.id,
      title,
      titles: [`Visit ${title}.`],
      isRecorded,
      isOpen: true,
      isGivenAway: false,
    }
    for (const { name, device, email } of people) {
      const invite = await this.#inviteOf(email)
      const key = `${name} (${title})`
      this.#patients.push({ key, name, device, email, appointment, invite, at: 'away', isBanned: false })
    }
  }

  /** A class in the doctor's personal room, for which people have registered. */
  async #planClass() {
    const plan = { title: `${CLASS}.`, room_id: this.#settings.room, require_registration: true }
    const body = { ...plan, scheduled_start: this.#beganAt }
    const { id } = (await this.#call('POST', '/entities/scheduled-meeting', body)).body
    // With no titles listed, `#look` doesn't search for the title of the class in what others
    // read.
    const appointment = { id, title: CLASS, titles: [], isRecorded: false, isOpen: true, isGivenAway: false }
    for (const name of ['Stuart', 'Suzanne']) {
      const email = `${name}-${this.#settings.room}-${this.#settings.seed}@x.example`.toLowerCase()
      await this.#call('POST', '/auth/pre-register', { meetingId: id, email, firstName: name })
      const [mail] = await readMessages(this.#platform, email)
      const registrationToken = /[?&]r=([\w.-]+)/.exec(mail?.text ?? '')?.[1] ?? ''
      const one = { key: `${name} (${CLASS})`, name, email, invite: '', registrationToken }
      this.#patients.push({ ...one, device: `phone of ${name}`, appointment, at: 'away', isBanned: false })
    }
  }

  /** A doctor gives the link of the running session to somebody without an appointment. */
  async #inviteToSitting(): Promise<string> {
    // Without a running session there is nothing to invite to. The empty link then leads to a
    // refusal that `#patientComes` accepts.
    const { sessionId } = (await this.#readRoom()) ?? {}
    if (!sessionId) return ''
    const path = `/telehealth/visits/${this.#settings.room}/invite`
    return (await this.#call('POST', path, { sessionId })).body.invite ?? ''
  }

  /**
   * Throws when the mail has no link, since a patient without one would make the rest of the day
   * meaningless. The value is percent-encoded in the link and has to be decoded before it is sent
   * as a header.
   */
  async #inviteOf(email: string) {
    const [mail] = await readMessages(this.#platform, email)
    const invite = /visitInvite=([^\s"&]+)/.exec(mail?.text ?? '')?.[1]
    if (!invite) throw new Error(`No link for ${email}: ${mail?.text}`)
    return decodeURIComponent(invite)
  }

  /** The tablet's tab may still be open from the patient before. */
  #open(patient: Patient) {
    const { name, device, invite, registrationToken } = patient
    const before = this.#tabs.get(device)
    // With a tab left open, half of the time the next person goes on in it and takes over its
    // participant id and grant. The draw is made only if there was a tab.
    const isSameTab = before !== undefined && this.#draw() < 0.5
    const page = new TestPage(this.#platform, name, {
      room: this.#settings.room,
      participantId: isSameTab ? before.participantId : `guest-${crypto.randomUUID()}`,
      door: { registrationDevice: device, registrationToken, freshRoomEntry: this.#draw() < 0.7 },
      doorHeaders: { 'X-Halvo-Visit-Invite': invite },
      join: { visitInvite: invite } as Any,
      ...(isSameTab && before.grant && { grant: before.grant }),
    })
    // From here on, an older page of this device no longer counts as open, which `#patientComes`
    // checks before somebody comes back in it.
    this.#tabs.set(device, page)
    this.#opened.push(page)
    return page
  }

  /**
   * Goes through the door and into the room as a patient's page would, and gives `in` or the code
   * of the refusal. Only a full entry changes the account: owner, page, place and acquaintances.
   */
  async #enter(patient: Patient, page: TestPage): Promise<string> {
    let door = await page.askDoor()
    if (door.body.code === 'ADMISSION_GRANT_REQUIRED') {
      // A grant that is no longer good is dropped, and the door is asked once more as for a first
      // visit.
      page.grant = null
      door = await page.askDoor({ freshRoomEntry: true })
    }
    // Asked after the first retry and not instead of it, as the second answer may be this one: the
    // id left in the tab belongs to somebody still there.
    if (door.body.code === 'PARTICIPANT_ID_IN_USE') {
      page.beginAsAnother()
      door = await page.askDoor()
    }
    if (door.status !== 200) return door.body.code ?? String(door.status)
    // Noted before joining, because the key for the sound is in the person's hands from now on,
    // whatever comes of the join.
    this.#keys.push({ patient, key: door.body })
    await page.connect()
    const end = await page.join()
    if (end !== 'in') return end
    // What the room sends on entry should have arrived before the step is checked.
    await page.next('meeting-state:chat-history-sync')
    this.#owners.set(page.participantId, patient)
    patient.page = page
    patient.at = 'inside'
    // The patient is already `inside` and so meets themselves too, which changes nothing, as they
    // share their own appointment anyway.
    for (const other of this.#patientsAt('inside')) {
      this.#meet(patient, other)
      this.#meet(other, patient)
    }
    return end
  }

  /**
   * Notes one direction only, so callers have to call it both ways.
   */
  #meet = (one: Patient, other: Patient) =>
    this.#met.set(one, new Set([...(this.#met.get(one) ?? []), other]))

  /**
   * Somebody who was given another's appointment has a new object and is a stranger to the one
   * before until they meet.
   */
  #knows = (one: Patient, other: Patient) =>
    one.appointment === other.appointment || this.#met.get(one)?.has(other) === true

  /**
   * The shares add up to 51, so a draw is a doctor's answer in 10 of 51 cases. A deed that can't
   * be done now returns an empty string and changes nothing, and `live` draws again within the
   * same step.
   */
  readonly #deeds: [share: number, deed: () => Promise<string>][] = [
    [3, () => this.#doctorComes()],
    [1, () => this.#doctorGoes()],
    [8, () => this.#patientComes()],
    [10, () => this.#doctorAnswers()],
    [4, () => this.#patientGoes()],
    [2, () => this.#reloads()],
    [4, () => this.#isAwayForSeconds()],
    [2, () => this.#timePasses()],
    [2, () => this.#bans()],
    [2, () => this.#changesAppointment()],
    [1, () => this.#restarts()],
    [1, () => this.#records()],
    [2, () => this.#launches()],
    [6, () => this.#writes()],
    [3, () => this.#callsSession()],
  ]

  async #doctorComes() {
    const doctor = this.#pick(this.#doctors.filter(({ page }) => !page?.socket.connected))
    if (!doctor) return ''
    const { name, device } = doctor
    // The first entry stands for coming without an appointment. An appointment that is closed, or
    // has no id, also ends in plainly opening the room.
    const event = this.#pick([undefined, ...this.#patients])?.appointment
    const { room } = this.#settings
    const page = new TestPage(this.#platform, name, {
      room,
      token: this.#tokens[name],
      participantId: `user-${crypto.randomUUID()}`,
      door: { registrationDevice: `${name}’s ${device}` },
      join: event?.isOpen && event.id ? { scheduledMeetingId: event.id } : {},
    })
    this.#opened.push(page)
    const { status, body } = await page.askDoor()
    let end = status === 200 ? 'in' : body.code
    if (end === 'in') end = await (await page.connect()).join()
    if (end === 'in') {
      await page.next('meeting-state:chat-history-sync')
      // A doctor who goes on at another device has left this one.
      for (const other of this.#doctors) if (other.name === name) other.page?.close()
      // Set after the loop above, which closes the pages of everybody of this name and would
      // otherwise close the new one too.
      doctor.page = page
    } else this.#fault(`${doctor.key} STAYS OUTSIDE: ${end}`)
    return `${doctor.key} comes for ${event?.isOpen ? event.title : 'the room'}: ${end}`
  }

  async #doctorGoes() {
    const doctor = this.#doctor()
    if (!doctor?.page) return ''
    const saysGoodbye = this.#draw() < 0.5
    // Without the goodbye the platform sees just a broken connection and may keep the place.
    if (saysGoodbye) await doctor.page.ask('meeting-state:leave', { leftOnPurpose: true })
    doctor.page.close()
    // The next deed should find the room as it is after the departure, not while the platform
    // still takes the doctor for connected.
    await this.#missed(doctor.page)
    return `${doctor.key} ${saysGoodbye ? 'says goodbye' : 'loses the connection'}`
  }

  /**
   * Waits until the platform no longer shows this participant as connected; not being listed at
   * all counts as well. After 200 questions, 5 ms apart, it goes on without a word, and the checks
   * judge what they find.
   */
  async #missed({ participantId }: TestPage) {
    for (let asked = 0; asked < 200; asked += 1) {
      const people = Object.values<Any>((await this.#readRoom())?.participants ?? {})
      if (people.find((one) => one.participantId === participantId)?.connectionState !== 'connected') return
      await new Promise((resolve) => setTimeout(resolve, 5))
    }
  }

  /** Whoever uses the tablet has taken it from the patient before. */
  #takeDevice({ device }: Patient) {
    // Waiting people lose the tablet too. The one who takes it is still `away` and so isn't
    // touched.
    for (const other of this.#patients)
      if (other.device === device && other.at !== 'away') {
        other.page?.close()
        other.at = 'away'
      }
  }

  async #patientComes() {
    const patient = this.#pick(this.#patientsAt('away'))
    if (!patient) return ''
    // Has to come before the page is opened or used again, or two people would be connected from
    // one device.
    this.#takeDevice(patient)
    const isWalkIn = patient.appointment.id === ''
    const isStudent = patient.registrationToken !== undefined
    // Asked for at each visit, since the link belongs to the session that is running now.
    if (isWalkIn) patient.invite = await this.#inviteToSitting()
    const last = patient.page
    const isTabOpen = last !== undefined && this.#tabs.get(patient.device) === last
    // Somebody whose tab is still the last on the device returns to it half of the time, with the
    // grant it holds. Otherwise they open the link anew.
    const page = isTabOpen && this.#draw() < 0.5 ? last : this.#open(patient)
    let end = await this.#enter(patient, page)
    // During a class, a patient's page leads to the waiting room by itself.
    const isInClass = end === 'WEBINAR_REGISTRATION_REQUIRED' && !isStudent
    if (end === 'WAITING_ROOM_REQUIRED' || isInClass) {
      await page.connect()
      await page.knock({ visitInvite: patient.invite })
      patient.page = page
      // No owner is noted yet: until a doctor admits them, the patient has met nobody and may read
      // nothing of the room.
      patient.at = 'waiting'
      end = 'waits'
    }
    // Refusals that are in order. A room that hasn't started is one of them only while no doctor
    // is connected; with a doctor inside, the same answer is a fault.
    const mayBeRefused =
      patient.isBanned ||
      isWalkIn ||
      isStudent ||
      !patient.appointment.isOpen ||
      (end === 'ROOM_NOT_STARTED' && this.#doctorsInside().length === 0)
    if (!['in', 'waits'].includes(end) && !mayBeRefused) this.#fault(`${patient.key} STAYS OUTSIDE: ${end}`)
    return `${patient.key} ${page === last ? 'comes back' : 'opens the link'}: ${end}`
  }

  async #doctorAnswers() {
    const patient = this.#pick(this.#patientsAt('waiting'))
    const host = this.#doctor()?.page
    if (!patient?.page || !host) return ''
    // Emptied before asking, so that the list read below is one heard from now on.
    host.heard = []
    const { participantId: hostId, grant: admissionGrant, settings } = host
    host.tell('host-join', { hostId, admissionGrant, authToken: settings.token })
    const { waitingList = [] } = await host.next(['waiting-room-update', 'waiting-room-access-denied'])
    // Several may have waited in one tab of the tablet.
    const isTheirs = ({ odName, admissionStatus }: Any) =>
      odName === patient.name && admissionStatus === 'waiting'
    // The last entry of this name that still waits is taken, since the platform's list can't tell
    // one Maria from the other. A denied request has no list, and then no id is found.
    const { odId } = waitingList.findLast(isTheirs) ?? {}
    const { ok, ...why } = await host.ask('admit-participant', { odId })
    // The waiting connection ends here whatever the answer was. If admitted, the patient enters
    // again through the door with the same page.
    patient.page.close()
    if (!ok) {
      patient.at = 'away'
      return `${host.name} can't admit ${patient.key}: ${JSON.stringify(why)}`
    }
    patient.isBanned = false
    // Being let in may begin another visit, so contracts from before need no longer be shown to
    // this patient. `mayHave` stays as it is: seeing them is still no fault.
    for (const { mustHave } of this.#words) mustHave.delete(patient)
    const end = await this.#enter(patient, patient.page)
    if (end !== 'in') {
      patient.at = 'away'
      // Whoever has lost the appointment may be refused even after being let in.
      if (!patient.appointment.isGivenAway) this.#fault(`${patient.key} was let in and STAYS OUTSIDE: ${end}`)
    }
    return `${host.name} admits ${patient.key}: ${end}`
  }

  async #patientGoes() {
    const patient = this.#pick(this.#patientsAt('inside'))
    if (!patient?.page) return ''
    // Falling asleep only breaks the connection. Saying goodbye does so too, but tells the
    // platform first, while closing the tab is left to the page's own way of doing it.
    const how = this.#pick(['says goodbye', 'closes the tab', 'falls asleep'])
    if (how === 'says goodbye') await patient.page.ask('meeting-state:leave', { leftOnPurpose: true })
    if (how === 'closes the tab') await patient.page.closeTab()
    else patient.page.close()
    patient.at = 'away'
    await this.#missed(patient.page)
    return `${patient.key} ${how}`
  }

  /**
   * The clock isn't moved and nobody else acts in between, so any answer but `in` is a fault.
   */
  async #reloads() {
    const patient = this.#pick(this.#patientsAt('inside'))
    if (!patient?.page) return ''
    patient.page.close()
    await this.#missed(patient.page)
    const end = await this.#enter(patient, patient.page)
    if (end !== 'in') this.#fault(`${patient.key} comes back at once and STAYS OUTSIDE: ${end}`)
    return `${patient.key} loses the connection for a moment: ${end}`
  }

  /** A slow reload, a lift, a laptop lid: meanwhile, a doctor may see the next patient. */
  async #isAwayForSeconds() {
    const patient = this.#pick(this.#patientsAt('inside'))
    if (!patient?.page) return ''
    const { page, key } = patient
    const isReload = this.#draw() < 0.5
    // A reload takes 20 seconds at most. Only the absence of 40 seconds is longer than the place
    // is expected to be kept.
    const seconds = this.#pick(isReload ? [3, 8, 15, 20] : [5, 15, 25, 40]) ?? 0
    if (isReload) await page.closeTab()
    else page.close()
    // Must be set before the others act, or what they say meanwhile would be noted as said in this
    // patient's presence.
    patient.at = 'away'
    await this.#missed(page)
    // In two of five cases a doctor answers the waiting room, which may bring a stranger in before
    // the patient is back.
    const others = [
      () => this.#doctorAnswers(),
      () => this.#doctorAnswers(),
      () => this.#callsSession(),
      () => this.#writes(),
      async () => '',
    ]
    const meanwhile = await this.#pick(others)!()
    // Looks while the patient is still outside, so that what reached the page in the meantime
    // isn't judged by who they meet on return.
    await this.#look()
    await this.#moveClock(seconds * 1000)
    // Has to be worked out before `#enter`, which makes everybody inside an acquaintance and would
    // leave no strangers.
    const strangers = this.#patientsAt('inside').filter((one) => !this.#knows(patient, one))
    const end = patient.at === 'away' ? await this.#enter(patient, page) : ''
    const isPlaceKept = seconds < 30
    // A class goes on with all who were in it.
    const isOfClass = [patient, ...(this.#met.get(patient) ?? [])].some((one) => one.registrationToken)
    // Coming back is wrong when somebody they don't know is inside, unless a class connects them.
    if (end === 'in' && strangers.length > 0 && !isOfClass)
      this.#fault(`${key} WALKS IN on ${strangers.map((one) => one.key).join()}`)
    // The opposite case: in an empty room and within 30 seconds, nothing may keep the patient out.
    // With others inside, a refusal is accepted here.
    if (end !== 'in' && isPlaceKept && this.#patientsAt('inside').length === 0)
      this.#fault(`${key} is back in a moment and STAYS OUTSIDE: ${end}`)
    return `${key} ${isReload ? 'reloads' : 'is away'} for ${seconds} s: ${end} (${meanwhile})`
  }

  /**
   * The platform is told the whole offset, not the step: after 5 and then 40 seconds it gets the
   * first offset plus 45,000 ms.
   */
  async #moveClock(ms: number) {
    this.#aheadMs += ms
    await this.#platform.call('POST', '/local/clock', { body: { aheadMs: this.#aheadMs } })
  }

  async #timePasses() {
    const minutes = this.#pick([0.1, 0.6, 2.5, 6]) ?? 0
    await this.#moveClock(minutes * MINUTE_MS)
    return `${minutes} min pass`
  }

  async #bans() {
    const host = this.#doctor()
    const patient = this.#pick(this.#patientsAt('inside'))
    if (!host?.page || !patient?.page) return ''
    const { participantId } = patient.page
    const answer = await host.page.ask('meeting-state:ban', {
      participantId,
      targetParticipantId: participantId,
    })
    if (answer.ok === false) return `${host.key} can't ban ${patient.key}: ${JSON.stringify(answer)}`
    // The page is left as it is. If the platform hasn't cut it off, `#look` finds the patient
    // connected though banned.
    patient.isBanned = true
    patient.at = 'away'
    return `${host.key} bans ${patient.key}`
  }

  async #changesAppointment() {
    // Drawn by way of a patient, so an appointment of two people comes up twice as often as that
    // of one.
    const appointment = this.#pick(this.#patients)?.appointment
    if (!appointment?.id || appointment.title === CLASS) return ''
    const path = `/entities/scheduled-meeting/${appointment.id}`
    const what = this.#pick(['cancels', 'moves', 'plans again', 'gives away', 'renames', 'records'])
    if (what === 'gives away') return this.#givesAway(appointment)
    if (what === 'renames') return this.#renames(appointment)
    if (what === 'records') return this.#changesRecording(appointment)
    const tomorrow = new Date(Date.parse(this.#beganAt) + DAY_MS).toISOString()
    const changes: Record<string, object> = {
      cancels: { status: 'cancelled' },
      moves: { scheduled_start: tomorrow },
      'plans again': { status: 'scheduled', scheduled_start: this.#beganAt },
    }
    // Cancelling and moving close the links in the account, and planning again opens them only if
    // the answer says `scheduled`. The loop below leaves out appointments given away, which have
    // the same id as their successors.
    const { status, body } = await this.#call('PUT', path, changes[what!]!)
    // What was cancelled stays so.
    for (const one of this.#patients.map((patient) => patient.appointment))
      if (status === 200 && one.id === appointment.id && !one.isGivenAway)
        one.isOpen = what === 'plans again' && body.status === 'scheduled'
    return `the clinic ${what} ${appointment.title}: ${status === 200 ? 'done' : JSON.stringify(body)}`
  }

  async #renames(appointment: Appointment) {
    if (!appointment.isOpen || appointment.isGivenAway) return ''
    const title = `Visit ${appointment.title}/${this.#step}.`
    const { status } = await this.#call('PUT', `/entities/scheduled-meeting/${appointment.id}`, { title })
    // Earlier titles stay in the list, since messages and recordings may still carry them and a
    // stranger may read none of them.
    appointment.titles.push(title)
    return `the clinic renames ${appointment.title} to ${title}: ${status}`
  }

  async #changesRecording(appointment: Appointment) {
    if (!appointment.isOpen || appointment.isGivenAway) return ''
    // Turns the setting round, so that the request is always a change.
    const body = { auto_record: !appointment.isRecorded }
    const { status } = await this.#call('PUT', `/entities/scheduled-meeting/${appointment.id}`, body)
    if (status !== 200) return ''
    appointment.isRecorded = body.auto_record
    // A recording that runs already is the doctor's to stop.
    if ((await this.#readRoom())?.recording.isRecording) this.#isRecordedByHand = true
    return `the clinic ${body.auto_record ? 'lets' : 'no longer lets'} ${appointment.title} be recorded`
  }

  async #callsSession() {
    const host = this.#doctor()?.page
    if (!host) return ''
    const text = `Name ${this.#newWord()}`
    const present = this.#patientsAt('inside')
    const { ok } = await host.ask('meeting-state:session-update', { sessionName: text })
    if (!ok) return ''
    // Noted only if the platform took the name, and with the people inside when it was given, not
    // those who come later.
    this.#names.push({ text, of: new Set(present) })
    return `${host.name} calls the session ${text} with ${present.map(({ key }) => key).join(', ') || 'nobody'}`
  }

  /** Another patient gets the appointment. The one before may be there, or wait. */
  async #givesAway(former: Appointment) {
    if (!former.isOpen || former.isGivenAway) return ''
    const { room, seed } = this.#settings
    // The step makes title and address new: `Beta` given away in step 12 becomes `12-Beta`. So
    // they can be told from the former ones when read by the wrong person.
    const title = `${this.#step}-${former.title}`
    const person = {
      name: this.#pick(['Maria', 'Nadia'])!,
      email: `next-${title}-${room}-${seed}@x.example`.toLowerCase(),
    }
    const path = `/entities/scheduled-meeting/${former.id}`
    const { status, body } = await this.#call('PUT', path, { title: `Visit ${title}.`, invitees: [person] })
    if (status !== 200) return `${former.title} can't be given away: ${JSON.stringify(body)}`
    former.isOpen = false
    former.isGivenAway = true
    // This link is taken from the answer, not from a mail as in `#plan`.
    const invite = decodeURIComponent(textOf(body.meetingLink).split('visitInvite=')[1] ?? '')
    // Keeps the id and the wish to be recorded, but starts a new list of titles. As a separate
    // object, it makes the new patient a stranger to the former one.
    const appointment = { ...former, title, titles: [`Visit ${title}.`], isOpen: true, isGivenAway: false }
    const key = `${person.name} (${title})`
    this.#patients.push({
      ...person,
      key,
      device: 'tablet',
      appointment,
      invite,
      at: 'away',
      isBanned: false,
    })
    return `the clinic gives ${former.title} to ${key}`
  }

  async #restarts() {
    // The offset is handed over so that the platform's time goes on from where the day has got to.
    await this.#platform.restart({ aheadMs: this.#aheadMs })
    // Their request to be let in isn't carried over. They have to come again by `#patientComes`.
    for (const patient of this.#patientsAt('waiting')) patient.at = 'away'
    const back = []
    for (const doctor of this.#doctors) {
      // The restart has broken the connections, so who was there is taken from the note made at
      // the beginning of the step.
      if (!doctor.page || !this.#wasInside.has(doctor.page)) continue
      const { status, body } = await doctor.page.askDoor()
      const end = status === 200 ? await (await doctor.page.connect()).join() : body.code
      if (end !== 'in') this.#fault(`${doctor.key} STAYS OUTSIDE after a restart: ${end}`)
      back.push(`${doctor.key} ${end}`)
    }
    for (const patient of this.#patientsAt('inside')) {
      const end = await this.#enter(patient, patient.page!)
      back.push(`${patient.key} ${end}`)
      if (end !== 'in') this.#fault(`${patient.key} STAYS OUTSIDE after a restart: ${end}`)
    }
    return `the platform is restarted: ${back.join(', ')}`
  }

  async #record(action: string, more: object = {}) {
    return (await this.#call('POST', `/recording/${action}`, { meetingId: this.#settings.room, ...more }))
      .body
  }

  /**
   * The recorder's browser has to report itself ready with its own token, which only the newest
   * one has for this recording. Without a `sid`, nothing was started and the reason is returned.
   */
  async #startRecording() {
    const { sid, reason } = await this.#record('start')
    if (sid) await this.#record('ready', { readyToken: this.#settings.browsers.at(-1)?.readyToken })
    return sid ? 'recording' : reason
  }

  async #records() {
    const state = await this.#readRoom()
    if (!state || !this.#doctor() || state.recording.isRecording || state.hostControls.recordsByItself)
      return ''
    const end = await this.#startRecording()
    // A doctor's own decision may differ from the appointment, so the comparison in
    // `#recordByItself` pauses.
    this.#isRecordedByHand = true
    return `a doctor records: ${end}`
  }

  /** As the doctor's page does. */
  async #recordByItself() {
    // Starts a recording when the room asks for it and a doctor is connected, then checks that
    // recording and setting are what the appointment of those inside says.
    const state = await this.#readRoom()
    if (!state || this.#doctorsInside().length === 0) return
    if (!state.recording.isRecording) this.#isRecordedByHand = false
    if (!state.recording.isRecording && state.hostControls.recordsByItself) await this.#startRecording()
    const present = this.#patientsAt('inside')
    const [first] = present
    const listed = await this.#listed()
    // The overlap ends only when no patient is listed any more, so a place still kept for somebody
    // prolongs it.
    if (!listed.some((id) => this.#owners.has(id))) this.#haveOverlapped = false
    if (present.some((one) => one.appointment !== first?.appointment)) this.#haveOverlapped = true
    // No single plan can be held against the room in these cases: nobody planned is inside, a
    // class runs, two appointments have overlapped, or the appointment has gone to somebody else.
    if (
      !first?.appointment.id ||
      first.registrationToken ||
      this.#haveOverlapped ||
      first.appointment.isGivenAway
    )
      return
    const { appointment } = first
    // Read again, as a recording may have been started a few lines above.
    const { recording, hostControls } = await this.#readRoom()
    if (this.#isRecordedByHand) return
    // A recording that shouldn't run and a setting that differs are separate faults, because a
    // recording can go on after the setting is right.
    if (recording.isRecording && !appointment.isRecorded)
      this.#fault(`${first.key} is RECORDED though the appointment says no`)
    if ((hostControls.recordsByItself ?? false) !== appointment.isRecorded)
      this.#fault(`${first.key} is ${appointment.isRecorded ? 'NOT ' : ''}TO BE RECORDED, unlike planned`)
  }

  /**
   * Notes a word after the platform has accepted it, with those who were there and those who may
   * have it later.
   */
  async #remember(text: string, kind: Word['kind'], sessionId: string) {
    const listed = await this.#listed()
    const there = this.#patientsAt('inside')
    // The listed ids also cover people whose place is kept, and what is said meanwhile may reach
    // them on return. Doctors have no owner entry and drop out.
    const away = listed.flatMap((id) => this.#owners.get(id) ?? [])
    const appointments = new Set([...there, ...away].map(({ appointment }) => appointment))
    // Widens the circle to everybody of these appointments: what Maria of Alpha hears, Ulrika may
    // read, though she was away.
    const mayHave = this.#patients.filter(({ appointment }) => appointments.has(appointment))
    this.#words.push({ text, kind, there, mustHave: new Set(there), mayHave, sessionId })
  }

  async #launches() {
    const host = this.#doctor()
    const state = await this.#readRoom()
    const { template, room } = this.#settings
    if (!host?.page || !state || this.#patientsAt('inside').length === 0) return ''
    const { status, body } = await this.#platform.call('POST', '/api/contracts-v1/live/launch', {
      token: host.page.settings.token,
      headers: { 'X-Contract-Request-Key': crypto.randomUUID() },
      body: {
        templateId: template.templateId,
        templateRevision: template.templateRevision,
        roleId: 'client',
        expiresAt: null,
        sendOptions: { notifyHost: false },
        roomId: room,
        sessionId: state.sessionId,
      },
    })
    if (status !== 200) return `${host.key} can't launch a contract: ${JSON.stringify(body)}`
    // The group's id serves as the word to search for, in place of a text.
    await this.#remember(body.groupId, 'contract', state.sessionId)
    return `${host.key} launches ${body.groupId} to ${this.#patientsAt('inside')
      .map(({ key }) => key)
      .join(', ')}`
  }

  async #writes() {
    const writer = this.#pick([...this.#doctorsInside(), ...this.#patientsAt('inside')])
    const state = await this.#readRoom()
    if (!writer?.page || !state) return ''
    const { page } = writer
    const text = this.#newWord()
    // Repeated entries are weights: two in five are chat, two drawings and one speech.
    const kind = this.#pick(['chat', 'chat', 'speech', 'drawing', 'drawing'] as const)!
    let answer
    if (kind === 'chat')
      answer = await page.ask('meeting-state:chat-message', { message: { id: text, message: text } })
    else if (kind === 'drawing') {
      const stroke = { id: text, points: [{ x: 0, y: 0 }] }
      // Drawing is answered with `allowed`, which is turned into `ok` so that the check below fits
      // all three kinds.
      answer = { ok: (await page.ask('meeting-state:annotation-start', { stroke })).allowed }
    } else {
      // Captions have to be switched on for the room before a segment is sent.
      await page.ask('caption-health:subscribe', { channelName: this.#settings.room, enabled: true })
      const segment = { id: `${page.uid}|${text}`, text, speakerUid: String(page.uid), isFinal: true }
      answer = await page.ask('meeting-state:transcript-segment', { sessionId: state.sessionId, segment })
    }
    if (!answer.ok) return `${writer.key} can't write a ${kind}: ${JSON.stringify(answer)}`
    await this.#remember(text, kind, state.sessionId)
    return `${writer.key} writes ${text} (${kind})`
  }

  /**
   * Compares what every patient's page has received since the last look, and for those inside also
   * the room and the contract copies, with the account of words and acquaintances.
   */
  async #look() {
    const state = await this.#readRoom()
    for (const person of Object.values<Any>(state?.participants ?? {})) {
      const patient = this.#owners.get(person.participantId)
      if (patient?.isBanned && patient.at !== 'inside' && person.connectionState === 'connected')
        this.#fault(`${patient.key} is THERE though banned`)
    }
    for (const patient of this.#patients) {
      const { page, key } = patient
      if (!page) continue
      const news = page.everHeard.slice(this.#looked.get(page) ?? 0)
      // Moved on before the checks, so a message isn't judged a second time after the patient has
      // met more people.
      this.#looked.set(page, page.everHeard.length)
      // The account has the patient inside but the connection is gone. That is in order if the
      // session was ended, and a fault otherwise.
      if (patient.at === 'inside' && !page.socket.connected) {
        if (news.some(({ event }) => event === 'meeting-state:ended')) patient.at = 'away'
        else this.#fault(`${key} was CUT OFF: ${news.map(({ event }) => event).join(', ')}`)
      }
      const isIn = patient.at === 'inside'
      // People outside are judged by what reached their page alone; those inside are asked for the
      // present state as well.
      const snapshot = isIn ? (await page.snapshot()).body.snapshot : null
      const copies = isIn ? await this.#copiesOf(page, state.sessionId) : []
      const seen = JSON.stringify([news, snapshot, copies])
      for (const { text, kind, mayHave, mustHave, sessionId } of this.#words) {
        // Drawings have a wider circle than other words, as the stage is shown to whoever joins.
        const mayGet =
          mayHave.includes(patient) || (kind === 'drawing' && this.#seesStageOf(patient, mayHave))
        if (seen.includes(text) && !mayGet) this.#fault(`${key} GETS ${text} (${kind})`)
        // Contracts are the one kind that must not be missing, and only within the session in
        // which they were launched.
        const isTheirs = isIn && kind === 'contract' && mustHave.has(patient) && sessionId === state.sessionId
        if (isTheirs && !JSON.stringify(copies).includes(text))
          this.#fault(`${key} has LOST ${text} (${kind})`)
      }
      // The patient is among them, as they share their own appointment.
      const known = this.#patients.filter((one) => this.#knows(patient, one))
      for (const { name, email, appointment } of this.#patients.filter((one) => !known.includes(one)))
        for (const told of [email, name, ...appointment.titles]) {
          // A name or title that also belongs to somebody known proves nothing: one Maria may read
          // `Maria` though the other is a stranger. Addresses are looked for in any case.
          const isOfKnown = known.some((one) => [one.name, ...one.appointment.titles].includes(told))
          if (!seen.includes(told) || isOfKnown) continue
          const where = news.find((one) => JSON.stringify(one).includes(told))?.event ?? 'the room'
          this.#fault(`${key} READS ${told} in ${where}`)
        }
    }
  }

  /** Whoever joins others sees what they have on stage, and the first patient what was prepared. A class goes on. */
  #seesStageOf = (patient: Patient, people: readonly Patient[]) =>
    people.length === 0 || people.some((one) => one.registrationToken || this.#knows(patient, one))

  /** Names that doctors type are read by those for whom they are, also at the door and from outside. */
  async #lookAtNames() {
    // Includes people who wait or have gone, whose pages may still hold a grant and ask for the
    // room.
    for (const patient of this.#patients) {
      const { page, key, at } = patient
      if (!page) continue
      const from = this.#namesLooked.get(page) ?? 0
      this.#namesLooked.set(page, page.everHeard.length)
      const snapshot = page.grant ? (await page.snapshot()).body.snapshot : null
      const seen = JSON.stringify([page.everHeard.slice(from), snapshot?.sessionName])
      for (const { text, of } of this.#names) {
        // The quotation mark asks for the name at the very end of a JSON string, so a longer text
        // that merely contains it isn't counted.
        if (!seen.includes(`${text}"`)) continue
        // Must come before the check below. A name given to an empty room belongs to the first
        // patient who reads it inside; read from outside while it belongs to nobody, it is a
        // fault.
        if (of.size === 0 && at === 'inside') of.add(patient)
        if (![...of].some((one) => one === patient || this.#knows(patient, one)))
          this.#fault(
            `${key} (${at}) READS ${text} of ${[...of].map((one) => one.key).join() || 'the next one'}`,
          )
      }
    }
  }

  /** Whether what is called so may be about these people: one of them, or somebody whom they have met. */
  #isCalledAfter(title: string, people: readonly Patient[]): boolean {
    // A name that a doctor gave goes before the titles of appointments. One that fits nobody known
    // here, or was given to an empty room, is accepted.
    const named = this.#names.find(({ text }) => text === title)?.of
    const titled = this.#patients.filter(({ appointment }) => appointment.titles.includes(title))
    const meant = [...(named ?? titled)]
    return meant.length === 0 || people.some((one) => meant.some((other) => this.#knows(one, other)))
  }

  #presentIn(from: number, to: number): Patient[] {
    // Touching isn't overlapping: a step from 1000 to 1500 is no part of a recording from 1500 to
    // 2000. A recording without an end gives NaN, and so nobody.
    const during = this.#log.filter((one) => one.from < to && one.to > from)
    return [...new Set(during.flatMap(({ present }) => present))]
  }

  /**
   * Asks with the page's grant, as that patient would, so the answer shows what the platform lets
   * this person see.
   */
  async #copiesOf(page: TestPage, sessionId: string) {
    const headers = {
      'X-Contract-Room': this.#settings.room,
      'X-Contract-Live-Session': sessionId,
      'X-Halvo-Admission': page.grant ?? '',
    }
    return (await this.#platform.call('GET', '/api/contracts-v1/live/copies', { headers })).body
  }

  /** People who are outside use every key that they were ever given. */
  async #listen() {
    // First everybody inside joins the sound and speaks; then people outside try their old keys
    // and listen for each of them.
    const lines: [string, TestLine][] = []
    for (const { key, page } of [...this.#doctorsInside(), ...this.#patientsAt('inside')]) {
      const line = new TestLine(this.#platform.origin)
      lines.push([key, line])
      const { status, body } = await page!.askDoor()
      if (status !== 200 || !(await line.join(body, LOUD))) this.#fault(`${key} has NO SOUND: ${body.code}`)
    }
    // Who has lost the connection keeps the place for a while.
    const listed = await this.#listed()
    // Compares the person and not the id, since another patient may by now own the id in the same
    // tab.
    const hasPlace = (one: Patient) => listed.some((id) => this.#owners.get(id) === one)
    // The next patient in a tab may have its id, and so its key, in a session of their own.
    const isInUse = (uid: number) =>
      this.#opened.some((page) => page.uid === uid && listed.includes(page.participantId))
    const outside = this.#keys.filter(({ patient, key }) => !hasPlace(patient) && !isInUse(key.uid))
    // Just the five latest keys, which keeps the check short as keys pile up during the day.
    for (const { patient, key } of outside.slice(-5)) {
      const ear = new TestLine(this.#platform.origin)
      if (await ear.join(key, { mode: 'rtc' }))
        for (const [speaker, line] of lines)
          if (await ear.overhears(line)) this.#fault(`${patient.key} HEARS ${speaker} from outside`)
      ear.socket.disconnect()
    }
    for (const [, { socket }] of lines) socket.disconnect()
  }

  async #lookAtRecordings() {
    // A function, as the wait below has to read the records afresh. Recordings from before this
    // day are left out by their start; ISO times can be compared as text.
    const list = () =>
      this.#platform.records
        .of(RECORDINGS)
        .list({})
        .filter(({ startedAt }) => startedAt >= this.#beganAt)
    // Real time, not the platform's: the wait is for work that is still going on. After 20 seconds
    // the recordings are checked as they are.
    const givenUpAt = Date.now() + 20_000
    while (list().some(({ status }) => !['completed', 'failed'].includes(status)) && Date.now() < givenUpAt)
      await new Promise((resolve) => setTimeout(resolve, 20))
    for (const { id, name, startedAt, stoppedAt = '', recordingType } of list()) {
      const { segments, messages } = wordsOf(this.#platform, id)
      const held = this.#words.filter(({ text }) =>
        [...segments, ...messages].some((one) => one.text === text),
      )
      const isTranscript = recordingType === 'transcript_only'
      // A transcript is judged by who was there for the words it holds; other recordings by who
      // was present while they ran, even if nobody wrote or spoke.
      const recorded = isTranscript
        ? held.flatMap(({ there }) => there)
        : this.#presentIn(Date.parse(startedAt), Date.parse(stoppedAt))
      if (recorded.length > 0 && !this.#isCalledAfter(name, recorded))
        this.#fault(`what is kept of ${recorded.map(({ key }) => key).join(', ')} is CALLED ${name}`)
      const people = [...new Set(held.flatMap(({ there }) => there))]
      // Grows a circle from the first person by adding whoever knows somebody in it. If Maria met
      // Oswin and Oswin met Wanda, the order Maria, Wanda, Oswin needs a second round for Wanda,
      // hence as many rounds as people. Whoever is left over has no link to the others, and the
      // recording mixes visits.
      const together = new Set(people.slice(0, 1))
      for (let grown = 0; grown < people.length; grown += 1)
        for (const one of people)
          if ([...together].some((other) => this.#knows(one, other))) together.add(one)
      if (together.size < people.length)
        this.#fault(`the recording “${name}” HOLDS ${people.map(({ key }) => key).join(', ')}`)
    }
  }

  async #prepare() {
    const { call, signIn } = this.#platform
    await call('POST', '/local/clock', { body: { aheadMs: this.#aheadMs } })
    this.#beganAt = new Date(Date.now() + this.#aheadMs).toISOString()
    // Has to come before the planning, which uses Klara's token.
    for (const name of ['Klara', 'Dorian'])
      this.#tokens[name] = await signIn(`${name.toLowerCase()}@example.com`)
    // Alpha and Beta each have a Maria on the tablet: same name, same device, different people.
    await this.#plan('Alpha', [
      { name: 'Maria', device: 'tablet' },
      { name: 'Ulrika', device: 'phone of Ulrika' },
    ])
    await this.#plan('Beta', [{ name: 'Maria', device: 'tablet' }])
    await this.#plan('Gamma', [{ name: 'Oswin', device: 'phone of Oswin' }])
    if (this.#settings.room !== 'riverside') await this.#planClass()
    for (const name of ['Walter', 'Wanda']) {
      // Made anew for each of them, so that Walter and Wanda are strangers to each other until
      // they meet.
      const appointment = {
        id: '',
        title: name,
        titles: [],
        isRecorded: false,
        isOpen: true,
        isGivenAway: false,
      }
      const one = { key: `${name} (no appointment)`, name, email: `${name}@walk-in.example`, invite: '' }
      this.#patients.push({ ...one, device: `phone of ${name}`, appointment, at: 'away', isBanned: false })
    }
  }

  async live() {
    await this.#prepare()
    // Each deed is repeated by its share, so that an even draw from the list follows the weights.
    const deeds = this.#deeds.flatMap(([share, deed]) => Array.from({ length: share }, () => deed))
    for (this.#step = 0; this.#step < STEPS && this.faults.size === 0; this.#step += 1) {
      let told = ''
      this.#wasInside.clear()
      // Taken before the deed, which may be a restart that breaks these connections.
      for (const { page } of this.#doctorsInside()) this.#wasInside.add(page!)
      // Without a doctor most deeds can't be done, so in an empty room one usually comes first.
      if (this.#wasInside.size === 0 && this.#draw() < 0.7) told = await this.#doctorComes()
      while (!told) told = (await this.#pick(deeds)?.()) ?? ''
      this.story.push(`${this.#step} ${told}`)
      await this.#recordByItself()
      const browser = this.#settings.browsers.at(-1)
      if (browser?.isClosed === false) browser.captures(1)
      // Starts after the deed, in the platform's time, as the recordings are later compared with
      // it. The people noted at the end of the step are those the deed has left inside.
      const from = Date.now() + this.#aheadMs
      await this.#look()
      await this.#lookAtNames()
      // Listening is done in steps 4, 9, 14 and so on, eight times in a full day.
      if (this.#step % 5 === 4) await this.#listen()
      this.#log.push({ from, to: Date.now() + this.#aheadMs, present: this.#patientsAt('inside') })
    }
    // Also reached after a fault. Ending the session lets running recordings finish, which
    // `#lookAtRecordings` waits for.
    await this.#call('POST', `/agora/force-end-meeting/${this.#settings.room}`, {})
    await this.#lookAtRecordings()
    for (const page of this.#opened) page.close()
  }
}
