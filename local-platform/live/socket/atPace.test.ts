/*
 * Floods a room with far more requests than a person would make, then checks how much of it
 * reaches the others and what is refused. Pages send room events such as names, chat and wishes
 * for a translation, and a TestLine sends sound and hears what happens to media. A flood ends with
 * a wait for the sender, the receiver or the last change, because a count taken earlier would miss
 * notices still on their way. Where a count has a lower bound too, it shows that changes still get
 * through and are not simply all dropped.
 */
import { expect, it } from 'vitest'
import { LOUD, SILENT, TestLine } from '../media/TestLine'
import { startLiveTest } from '../startLiveTest'
import type { TestPage } from '../TestPage'

const test = startLiveTest()
/**
 * The upper bounds of the tests that use this lie well below 400, so passing on every change one
 * by one would fail them.
 */
const OFTEN = 400

/** What a guest can change again and again. Each of these reaches everybody. */
const CHANGES: [event: string, payload: (count: number, id: string) => Record<string, unknown>][] = [
  ['meeting-state:hand-raise', () => ({})],
  ['meeting-state:brb', (count) => ({ isAway: count % 2 === 0 })],
  ['meeting-state:participant-rename', (count, participantId) => ({ participantId, name: `Gus ${count}` })],
  ['meeting-state:mic-state', (count) => ({ micMuted: count % 2 === 0 })],
  ['meeting-state:presence-update', (count) => ({ callInterrupted: count % 2 === 0 })],
  ['meeting-state:laser-pointer-claim', () => ({ target: 'screen' })],
]

it('no guest keeps the pages of all others busy with their changes', async () => {
  const hana = await test.host().enter()
  const pia = await test.page('Pia').enter()
  // The last of CHANGES is a guest's claim to the laser pointer, which this setting allows.
  await hana.ask('meeting-state:host-controls-update', { controls: { allowGuestLaserPointer: true } })
  for (const [event, payload] of CHANGES) {
    const gus = await test.page('Gus').enter()
    // The list is emptied only after this wait, so that notices about Gus coming in don't count as
    // his changes.
    await pia.all('')
    pia.heard = []
    for (let count = 0; count < OFTEN; count += 1) gus.tell(event, payload(count, gus.participantId))
    await gus.all('')
    await pia.all('')
    expect(pia.heard.length, event).toBeGreaterThan(5)
    expect(pia.heard.length, event).toBeLessThan(310)
    gus.close()
  }
})

it('no crowd fills the connections of all others, and people who have been quiet are still heard', async () => {
  const hana = await test.host().enter()
  const crowd = await Promise.all(Array.from({ length: 20 }, (_, index) => test.page(`T${index}`).enter()))
  const nia = await test.page('Nia').enter()
  // What is in more comes last and replaces the text: the message "long" gets 10,000 letters
  // instead of its own id.
  const say = (page: TestPage, id: string, more = {}) =>
    page.ask('meeting-state:chat-message', { message: { id, message: id, ...more } })
  await say(hana, 'long', { message: 'x'.repeat(10_000) })
  const mentions = Array.from({ length: 100 }, (_, index) => ({
    id: `guest-${index}`,
    name: 'x'.repeat(100),
  }))
  // One round is 20 guests with 15 messages, so 300 at once. The mentions alone put 100 × 100 =
  // 10,000 letters of names into a message.
  const flood = (round: number) =>
    Promise.all(
      crowd.flatMap((page) =>
        Array.from({ length: 15 }, (_, index) =>
          say(page, `${page.name}-${round}-${index}`, { replyTo: { id: 'long' }, mentions }),
        ),
      ),
    )
  // The stroke must begin before the flood, since starting one is limited like a long message.
  const [tom] = crowd
  expect(await tom!.ask('meeting-state:annotation-start', { stroke: { id: 's1' } })).toMatchObject({
    allowed: true,
  })
  const answers = await flood(1)
  const point = { strokeId: 's1', point: { x: 0.5, y: 0.5 } }
  // Points are exempt from the count of changes in atPace, so only the amount of traffic can
  // refuse this one.
  expect(await tom!.ask('meeting-state:annotation-point', point)).toMatchObject({ reason: 'throttled' })
  expect(answers.filter(({ ok }) => ok).length).toBeLessThan(200)
  // Answers keep the order of the crowd, so the last is the fifteenth message of T19.
  expect(answers.at(-1)).toMatchObject({ ok: false, reason: 'throttled', retryable: true })
  for (const page of [nia, hana]) expect(await say(page, `from ${page.name}`)).toMatchObject({ ok: true })
  await test.moveClock(11_000)
  expect((await flood(2))[0]).toMatchObject({ ok: true })
})

it('counts what people say, too, for everybody reads it in captions', async () => {
  const hana = await test.host().enter()
  await hana.ask('caption-health:subscribe', { channelName: 'demo', enabled: true })
  const crowd = await Promise.all(Array.from({ length: 5 }, (_, at) => test.page(`T${at}`).enter()))
  const say = (page: TestPage, id: string) =>
    page.ask('meeting-state:chat-message', { message: { id, message: id } })
  expect(await say(crowd[0]!, 'before')).toMatchObject({ ok: true })
  for (const page of crowd) {
    // Makes 5 × 190 = 950 sentences, with 900 characters of three UTF-8 bytes each. The number at
    // the end keeps a speaker's sentences different from one another.
    for (let count = 0; count < 190; count += 1)
      page.tell('speech:recognized', { sentence: 'one', text: `${'山'.repeat(900)}${count}`, isFinal: false })
    await page.all('')
  }
  // The same guest was heard before the sentences. These don't use up the number of changes, but
  // their bytes count towards the same traffic as chat.
  expect(await say(crowd[0]!, 'after')).toMatchObject({ reason: 'throttled' })
})

it('nobody opens a voice in another language each time that somebody changes their mind', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  const policy = { enabled: true, allowAudio: true, allowCaptions: true, allowedTargets: ['es', 'fr'] }
  await hana.ask('translation:set-host-policy', policy)
  await hana.ask('translation:set-speaker-consent', { consented: true, spokenLang: 'en' })
  await hana.ask('translation:publication', { published: true })
  const listen = (targetLang: string) => gus.ask('translation:set-listener', { targetLang })
  // The last round has count 39, which is odd, so French is what remains chosen and what the end
  // of this test expects.
  for (let count = 0; count < 40; count += 1) await listen(count % 2 === 0 ? 'es' : 'fr')
  // Notices without orders ask for no voice and are left out.
  const told = (await hana.all('translation:local-voices')).filter((notice) => notice.orders.length > 0)
  expect(told.length).toBeLessThan(12)
  // The voices that others order of a speaker must not use up the changes of the speaker's own
  // microphone.
  const [line, voice] = [new TestLine(test.platform.origin), new TestLine(test.platform.origin)]
  const [order] = told.at(-1).orders
  await voice.join({ ...order, mediaChannel: order.channel })
  for (let count = 0; count < 120; count += 1) await voice.send(SILENT)
  await line.join((await hana.askDoor()).body)
  expect(await line.send(LOUD)).toEqual({ ok: true })
  for (const { socket } of [line, voice]) socket.disconnect()
  await test.moveClock(4_000)
  await expect
    .poll(async () => (await gus.ask('translation:get-state')).tracks, { timeout: 12_000 })
    .toMatchObject([{ language: 'fr' }])
})

it('nobody keeps the others busy by starting and stopping their microphone, or by choosing what they want to see', async () => {
  const [pia, gus] = [test.page('Pia'), test.page('Gus')]
  await test.host().enter()
  const [piasDoor, door] = [(await pia.askDoor()).body, (await gus.askDoor()).body]
  for (const page of [pia, gus]) await (await page.connect()).join()
  const [listener, line] = [new TestLine(test.platform.origin), new TestLine(test.platform.origin)]
  await listener.join(piasDoor)
  await line.join(door)
  let heard = 0
  listener.socket.on('member', () => (heard += 1))
  for (let count = 0; count < OFTEN; count += 1) await line.send(count % 2 === 0 ? LOUD : SILENT)
  // Its answer comes over the listener's own connection, after the notices sent there earlier, so
  // heard is complete by then.
  await listener.send(SILENT)
  expect(heard).toBeGreaterThan(50)
  expect(heard).toBeLessThan(110)
  let wanted = 0
  listener.socket.on('wanted', () => (wanted += 1))
  // Only the sound changes, so a wish always differs from the one before it.
  const wish = (count: number) => ({ audio: count % 2 === 0, video: 'off' }) as const
  for (let count = 0; count < OFTEN; count += 1)
    await line.socket.emitWithAck('receive', { from: listener.stay, wish: wish(count) })
  await listener.send(SILENT)
  expect(wanted).toBeGreaterThan(40)
  expect(wanted).toBeLessThan(60)
  for (const { socket } of [listener, line]) socket.disconnect()
})

it('no stranger at the door keeps the host busy by coming and going', async () => {
  const hana = await test.host({ room: 'lobby' }).enter()
  const lobby = await test.page('Lobby', { room: 'lobby' }).connect()
  lobby.tell('host-join', { hostId: hana.participantId, authToken: hana.settings.token })
  const eve = await test.page('Eve', { room: 'lobby' }).connect()
  for (let count = 0; count < OFTEN; count += 1)
    eve.tell('join-waiting-room', { odId: `guest-${count}`, odName: `Eve ${count}` })
  // With 400 names this is "Eve 399". Waiting for it shows that the host still learns the latest
  // name, though far fewer notices than requests arrive.
  const isLast = ({ odName }: { odName: string }) => odName === `Eve ${OFTEN - 1}`
  await lobby.next('waiting-room-update', ({ waitingList }) => waitingList.some(isLast))
  expect(lobby.everHeard.length).toBeLessThan(30)
})
