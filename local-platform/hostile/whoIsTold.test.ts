/*
 * Fills a live stream with people in different places, lets one of them send every event with a
 * marked word, and collects who has heard it. openStream sets up the people, sendEverything sends,
 * and expectTold turns what each page heard into a table from event to listeners. That table must
 * equal the expected one exactly, so one listener too many fails just like one too few.
 */
import { randomUUID } from 'node:crypto'
import { expect, it } from 'vitest'
import { startLiveTest } from '../live/startLiveTest'
import type { TestPage } from '../live/TestPage'
import { askEveryEvent, isWordIn } from './askEverything'

/**
 * Somebody in a live stream sends every event that pages know, with a word in all fields. These tables
 * name the notices, and the parts of the room's snapshot, by which that word reaches people who don't
 * run the room.
 * If a new one fails here, ask whether all of these people should have it. If so, add it to the table.
 * If not, tell it `{ to: 'managers' }`, and leave it out in `snapshotFor`. What happens on stage has a
 * `_stageScope`, or its name in `OF_STAGE`.
 */
const WORD = 'quandahl'
const NOBODY = ''
/**
 * These names are the keys of `people` in openStream, joined in that order. Since whole strings
 * are compared, a different order there would make the tables fail.
 */
const INSIDE = 'presenter, attendee, in breakout room'

/** Who gets it while the stream is on air, and while it is off air. */
type Told = readonly [onAir: string, offAir: string]
const ROOM: Told = [INSIDE, INSIDE]
/**
 * For example, a changed scene reaches everybody inside and the Viewer on air, but just the
 * presenter off air.
 */
const SHOW: Told = [`${INSIDE}, in Viewer`, 'presenter']
const MAIN_STAGE: Told = ['presenter, attendee, in Viewer', 'presenter']
const SCENE: Told = [INSIDE, 'presenter']
/** The Viewer has its own notice of them. */
const ELEMENTS: Told = ['presenter, attendee', 'presenter']

/**
 * No entry lists 'put out', so the test fails if anything with the word reaches somebody who was
 * removed.
 */
const BY_HOST: Record<string, Told> = {
  'meeting-state:annotation-erase': MAIN_STAGE,
  'meeting-state:annotation-start': MAIN_STAGE,
  'meeting-state:brand-kit-changed': ROOM,
  'meeting-state:broadcast-message': [
    `${INSIDE}, in Viewer, in waiting room`,
    `${INSIDE}, in Viewer, in waiting room`,
  ],
  'meeting-state:cameras-off-all': ROOM,
  'meeting-state:cameras-on-all': ROOM,
  'meeting-state:chat-message-broadcast': SHOW,
  'meeting-state:effect-broadcast': ['presenter, attendee', 'presenter, attendee'],
  'meeting-state:element-added': ELEMENTS,
  'meeting-state:element-removed': ELEMENTS,
  'meeting-state:force-mute-all': ROOM,
  'meeting-state:laser-pointer-changed': MAIN_STAGE,
  'meeting-state:message-updated': SHOW,
  'meeting-state:participant-renamed': ROOM,
  'meeting-state:scene-changed': SHOW,
  'meeting-state:unmute-granted-all': ROOM,
  'meeting-state:viewer-state': ['in Viewer', NOBODY],
  'oxa:present': SHOW,
  'oxa:workspace': ['presenter', 'presenter'],
  'snapshot.activeLayout': SCENE,
  'snapshot.activeSceneBackgroundUrl': SCENE,
  'snapshot.activeSceneId': SCENE,
  'snapshot.brandKit': ROOM,
  'snapshot.hostName': ROOM,
  'snapshot.participants': ROOM,
}

/**
 * Holds for a stream on air. The attendee is missing from the lists because the test takes the
 * sender out of the people it looks at.
 */
const BY_ATTENDEE: Record<string, string> = {
  'meeting-state:chat-message-broadcast': 'presenter, in breakout room, in Viewer',
  'meeting-state:effect-broadcast': 'presenter',
  'meeting-state:hand-raised': 'presenter, in breakout room',
  'meeting-state:message-updated': 'presenter, in breakout room, in Viewer',
  'meeting-state:participant-renamed': 'presenter, in breakout room',
  'meeting-state:viewer-state': 'in Viewer',
  'snapshot.chatMessages': 'presenter, in breakout room',
  'snapshot.participants': 'presenter, in breakout room',
  'snapshot.raisedHands': 'presenter, in breakout room',
}

const test = startLiveTest()

/**
 * Builds the room step by step, since each person needs a different state of it: some must enter
 * before the waiting room is on, and one must find it on.
 */
async function openStream() {
  const { platform, page } = test
  const token = await platform.signIn()
  const plan = { title: 'Opening', room_id: 'demo', session_type: 'live_stream', scheduled_start: new Date() }
  const { body: event } = await platform.call('POST', '/api/entities/scheduled-meeting', {
    token,
    body: plan,
  })
  const hana = await test.host({ join: { scheduledMeetingId: event.id } }).enter()
  const stream = async (isLiveStreaming: boolean) => {
    hana.tell('meeting-state:livestream-update', { isLiveStreaming })
    // Waits for the notice, so that the stream has really changed its state before the next step.
    await hana.next('meeting-state:livestream-changed')
  }
  await stream(true)
  await hana.ask('oxa:invite')

  const enter = (name: string) => page(name, { participantId: `guest-${randomUUID()}` }).enter()
  const [pia, gus, bea, otto] = [
    await enter('Pia'),
    await enter('Gus'),
    await enter('Bea'),
    await enter('Otto'),
  ]
  // The same seat goes into both calls: the first returns the admission token with which Vera then
  // joins as a viewer, without entering the room.
  const seat = { viewerSessionId: 'tab of Vera', name: 'Vera', webinarId: event.id }
  const { body } = await platform.call('POST', '/api/webinar-viewer/demo/admit', { body: seat })
  const vera = await page('Vera').connect()
  await vera.ask('meeting-state:viewer-join', { ...seat, admissionToken: body.admissionToken })

  await hana.ask('meeting-state:role-assign', { participantId: pia.participantId, role: 'presenter' })
  // Otto's page stays in the list of people, to show what still reaches somebody after they were
  // put out.
  await hana.ask('meeting-state:kick', { participantId: otto.participantId })
  const group = { name: 'Red', participants: [{ odId: String(bea.uid) }] }
  await hana.ask('breakout:add-rooms', { rooms: [group] })
  await hana.ask('breakout:open-rooms')
  // Switched on only after the others are in, so that Wim alone has to wait.
  await hana.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: true } })
  const wim = await page('Wim').connect()
  wim.tell('join-waiting-room', { odId: wim.participantId, odName: 'Wim' })
  await wim.next('waiting-room-join-complete')

  const people = {
    presenter: pia,
    attendee: gus,
    'in breakout room': bea,
    'in Viewer': vera,
    'in waiting room': wim,
    'put out': otto,
  }
  return { hana, people, stream }
}

/** Sends what needs more than a word in each field, and then every event. */
async function sendEverything(page: TestPage) {
  // These events carry the word inside nested objects or beside fixed values, such as an element's
  // type.
  const sends: [event: string, payload: object][] = [
    ['meeting-state:chat-message', { message: { id: WORD, message: WORD }, delivery: {} }],
    ['meeting-state:scene-change', { activeSceneId: WORD, activeSceneCanvasItems: [{ text: WORD }] }],
    ['meeting-state:element-add', { element: { id: WORD, type: 'cta', data: {} }, stageScope: '' }],
    ['meeting-state:annotation-start', { stroke: { id: WORD, text: WORD, points: [] }, stageScope: '' }],
    ['meeting-state:prompter-sync', { prompter: { text: WORD } }],
    ['meeting-state:brand-kit-update', { brandKit: { name: WORD } }],
    ['oxa:edit', { op: 'board_add', args: { text: WORD } }],
    ['oxa:edit', { op: 'present', args: { view: 'board' } }],
  ]
  for (const [event, payload] of sends) page.tell(event, { ...payload })
  await page.all('')
  await askEveryEvent(WORD, page, WORD)
}

async function expectTold(people: Record<string, TestPage>, expected: Record<string, string>) {
  for (const page of Object.values(people)) {
    const { snapshot = {} } = (await page.snapshot()).body
    // Each field of the snapshot is recorded like a notice, so 'brandKit' becomes
    // 'snapshot.brandKit' and both kinds fit in one table.
    for (const [field, notice] of Object.entries(snapshot))
      page.everHeard.push({ event: `snapshot.${field}`, notice })
  }
  const whoWasTold = () => {
    const told: Record<string, string> = {}
    for (const [who, { everHeard }] of Object.entries(people)) {
      // An event counts once for each person, however often they heard it. If Pia and then Gus
      // heard it, the entry grows from 'presenter' to 'presenter, attendee'.
      const events = everHeard.filter(({ notice }) => isWordIn(WORD, notice)).map(({ event }) => event)
      for (const event of new Set(events)) told[event] = told[event] ? `${told[event]}, ${who}` : who
    }
    return told
  }
  // Notices may still be arriving, so the table is built anew until it matches or five seconds
  // have passed. The snapshots were taken once, before this.
  await expect.poll(whoWasTold, { timeout: 5_000 }).toEqual(expected)
}

it.each(['on air', 'off air'])('tells only the right people what a host says and shows %s', async (when) => {
  const { hana, people, stream } = await openStream()
  // The stream goes off air only after everybody has their place, so both runs have the same
  // people.
  if (when === 'off air') await stream(false)
  await sendEverything(hana)
  const expected = Object.entries(BY_HOST).flatMap(([event, [onAir, offAir]]) => {
    const who = when === 'on air' ? onAir : offAir
    // An event that nobody heard has no key in the collected table, so it must be left out here
    // too.
    return who === NOBODY ? [] : [[event, who]]
  })
  await expectTold(people, Object.fromEntries(expected))
})

it('tells only the right people what an attendee writes', async () => {
  // Gus is the sender, so what comes back to his own page isn't judged.
  const { attendee, ...others } = (await openStream()).people
  await sendEverything(attendee)
  await expectTold(others, BY_ATTENDEE)
})
