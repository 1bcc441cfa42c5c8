/*
 * Drives the translation handlers from test pages: a page asks, and the test checks the reply, the
 * events other pages get, or the tracks in "translation:get-state". After the first test, each one
 * starts from `meet`, which leaves a consenting speaker with one listener in another language.
 * Pauses, naps and mutes pass by moving the platform's clock. Switches that must shape a voice
 * from its start are thrown before `meet`.
 */
import { expect, test } from 'vitest'
import { fakeBrowsers } from '../../services/recorder/testing/fakeBrowsers'
import { LOUD, TestLine } from '../media/TestLine'
import { startLiveTest } from '../startLiveTest'
import type { TestPage } from '../TestPage'

const live = startLiveTest()

const ON = { enabled: true, allowAudio: true, allowCaptions: true }
/**
 * One choice sets both directions: the language to listen in and the language spoken, with consent
 * to be translated. Null withdraws both.
 */
const choose = (page: TestPage, language: string | null) =>
  page.ask('translation:set-my-language', { language })
const publish = (page: TestPage, published = true) => page.ask('translation:publication', { published })
const tracksFor = async (page: TestPage) => (await page.ask('translation:get-state')).tracks

/** Gus speaks English, and the host listens in Spanish. */
async function meet() {
  const [hana, gus] = [await live.host().enter(), await live.page('Gus').enter()]
  // The policy comes first, because choosing a language is refused with "not_enabled" until it is
  // on.
  await hana.ask('translation:set-host-policy', ON)
  await choose(hana, 'es')
  await choose(gus, 'en')
  await publish(gus)
  return { hana, gus }
}

test('only hosts switch it on, but not while recording, and nobody chooses a language before', async () => {
  const [hana, gus] = [await live.host().enter(), await live.page('Gus').enter()]
  expect((await choose(gus, 'es')).reason).toBe('not_enabled')
  expect((await gus.ask('translation:set-host-policy', ON)).reason).toBe('not_allowed')
  await hana.ask('translation:set-host-policy', { ...ON, allowedTargets: ['es', 'nonsense'] })
  expect((await gus.next('translation:policy-changed')).policy).toEqual({ ...ON, allowedTargets: ['es'] })
  // French is a known language but not an allowed target, so this refusal comes from the policy's
  // list and not from the list of languages.
  expect([(await choose(gus, 'fr')).ok, (await choose(gus, 'es')).ok]).toEqual([false, true])
  await hana.ask('translation:set-host-policy', { enabled: false })
  // Null is accepted although the policy is off again, so Gus can withdraw the consent he gave
  // with Spanish.
  expect((await choose(gus, null)).settings.speaking.consented).toBe(false)
  const browsers = fakeBrowsers()
  const record = (step: string, body: object) =>
    live.platform.call('POST', `/api/recording/${step}`, { token: hana.settings.token, body })
  await record('start', { meetingId: 'demo' })
  await record('ready', { meetingId: 'demo', readyToken: browsers[0]?.readyToken })
  // Recording blocks the step from off to on, which is why the policy was switched off above.
  expect((await hana.ask('translation:set-host-policy', ON)).reason).toBe('recording_incompatible')
})

test("a voice is ordered only from its speaker's page, which says when it is ready", async () => {
  const { hana, gus } = await meet()
  expect(await hana.next('translation:speaker-status')).toMatchObject({
    state: 'starting',
    languages: ['es'],
  })
  const [{ uid }] = (await gus.next('translation:local-voices')).orders
  expect(await hana.all('translation:local-voices')).toEqual([])
  // The uid is right, but it belongs to Gus's voice, so the host's page may not report on it.
  expect((await hana.ask('translation:local-voice-state', { uid, isRunning: true })).ok).toBe(false)
  await gus.ask('translation:local-voice-state', { uid, isRunning: true })
  expect(await tracksFor(hana)).toMatchObject([{ uid, sourceUid: gus.uid, language: 'es', ready: true }])
})

// Each row takes away one condition for a voice. Hana's choice of English ends it because a
// listener whose language equals the spoken one is not served.
test.each<[string, (pages: Awaited<ReturnType<typeof meet>>) => Promise<unknown>]>([
  ['consent is withdrawn', ({ gus }) => choose(gus, null)],
  ['nobody listens', ({ hana }) => choose(hana, 'en')],
  ['the host switches it off', ({ hana }) => hana.ask('translation:set-host-policy', { enabled: false })],
  ['the speaker leaves', ({ gus }) => gus.ask('meeting-state:leave')],
  ['the speaker stays muted', ({ gus }) => publish(gus, false).then(() => live.moveClock(10_000))],
  [
    'the speaker goes backstage',
    ({ hana, gus }) =>
      hana.ask('meeting-state:green-room', { participantId: gus.participantId, inGreenRoom: true }),
  ],
])('a voice ends when %s', async (_, happen) => {
  const pages = await meet()
  expect(await tracksFor(pages.hana)).toHaveLength(1)
  await happen(pages)
  // Skips earlier statuses such as "starting", and waits for the stop before the tracks are read.
  await pages.hana.next('translation:speaker-status', ({ state }) => state === 'stopped')
  expect(await tracksFor(pages.hana)).toEqual([])
})

test('a listener in a breakout room has no voices, and finds them again in the main room', async () => {
  const { hana, gus } = await meet()
  const nia = await live.page('Nia').enter()
  await choose(nia, 'fr')
  const languages = async () => (await tracksFor(gus)).map((track: { language: string }) => track.language)
  expect(await languages()).toEqual(['es', 'fr'])
  await hana.ask('breakout:add-rooms', { rooms: [{ participants: [{ odId: String(nia.uid) }] }] })
  await hana.ask('breakout:open-rooms')
  // Nia's choice of French is still stored. She is passed over while she is in a breakout room, so
  // she need not choose again after the rooms close.
  expect(await languages()).toEqual(['es'])
  await hana.ask('breakout:close-rooms')
  expect(await languages()).toEqual(['es', 'fr'])
})

test('people who come back after a nap are still translated', async () => {
  const { hana, gus } = await meet()
  gus.cut()
  await hana.next('meeting-state:participant-connection')
  // Eleven minutes in all, well within the thirty for which a choice outlives its owner's leaving.
  for (const minutes of [1, 10]) await live.moveClock(minutes * 60_000)
  await gus.enter()
  await publish(gus)
  expect(await tracksFor(hana)).toMatchObject([{ sourceUid: gus.uid, language: 'es' }])
})

test('an echo is taken from a listener of that voice, while the speaker is heard, and not too often', async () => {
  const { hana, gus } = await meet()
  const report = (page: TestPage) =>
    page.ask('translation:room-echo', { speakerId: gus.participantId, language: 'es' })
  const nia = await live.page('Nia').enter()
  expect(await report(nia)).toMatchObject({ reason: 'changed' })
  // The two reports are awaited in order, with no clock moved between them. "sole" is true while
  // Hana is the one listener in Spanish, and false below once Nia has joined her.
  expect([await report(hana), await report(hana)]).toMatchObject([{ sole: true }, { reason: 'too_soon' }])
  await choose(nia, 'es')
  expect(await report(nia)).toEqual({ ok: true, sole: false })
  await live.moveClock(10_000)
  await publish(gus, false)
  await live.moveClock(16_000)
  expect(await report(hana)).toMatchObject({ reason: 'not_fresh' })
})

// Labels read sequence/chunkIndex. Each spoken frame makes a segment of two chunks: the sound at
// index 0 and the ending at index 1. With "swapped", segment 0 is held back until segment 1 has
// ended, so 1/0 and 1/1 come before 0/0 and 0/1. With "endless" no ending is sent, yet the
// sequence still goes up.
test.each([
  [undefined, ['0/0', '0/1 end', '1/0', '1/1 end']],
  ['swapped', ['1/0', '1/1 end', '0/0', '0/1 end']],
  ['aborted', ['0/0', '0/1 aborted', '1/0', '1/1 aborted']],
  ['endless', ['0/0', '1/0']],
])('the legacy transport cuts consented speech into segments (fault: %s)', async (fault, expected) => {
  await live.fault({ switch: 'translation.legacy' })
  await live.fault({ switch: 'translation.chunks', fault })
  const { hana, gus } = await meet()
  const speak = async (round: number) => {
    await gus.ask('translation:audio', { pcm: new Int16Array(1_600).fill(9_000).buffer })
    // Even the shortest round moves the clock by 1,000 ms, past the 500 ms pause that closes a
    // segment.
    await live.moveClock(round * 1_000)
  }
  await speak(1)
  await speak(2)
  // Without consent Gus has no listeners, so the third round must add no segment 2.
  await gus.ask('translation:set-speaker-consent', { consented: false })
  await speak(3)
  const chunks = (await hana.all('translation:audio')).map(({ sequence, chunkIndex, end, aborted }) => {
    const ending = end ? 'end' : ''
    return `${sequence}/${chunkIndex} ${aborted ? 'aborted' : ending}`.trim()
  })
  expect(chunks).toEqual(expected)
})

test('switches keep a voice starting, forget a choice, and take translation away', async () => {
  await live.fault({ switch: 'translation.stuck' })
  const { hana, gus } = await meet()
  expect((await gus.next('translation:local-voices')).orders).toEqual([])
  expect(await tracksFor(hana)).toMatchObject([{ ready: false }])
  await live.fault({ switch: 'translation.forget', participantId: hana.participantId })
  expect((await hana.ask('translation:get-state')).settings.language).toBeNull()
  await live.fault({ switch: 'translation.unavailable' })
  expect((await gus.ask('translation:get-state')).reason).toBe('unavailable')
})

test('a voice is in the media only while its speaker is in the room, however old its token is', async () => {
  const { hana, gus } = await meet()
  const [order] = (await gus.next('translation:local-voices')).orders
  const enter = async () => {
    const line = new TestLine(live.platform.origin)
    const isIn = await line.join({ ...order, mediaChannel: order.channel }, { mode: 'rtc' })
    line.socket.disconnect()
    return isIn
  }
  expect(await enter()).toBe(true)
  // The voice's client cannot listen. Otherwise Gus could give it away, and somebody else would
  // hear the room by it.
  const [voice, speaker] = [new TestLine(live.platform.origin), new TestLine(live.platform.origin)]
  await voice.join({ ...order, mediaChannel: order.channel })
  await speaker.join((await hana.askDoor()).body, LOUD)
  expect(await voice.overhears(speaker)).toBe(false)
  for (const { socket } of [voice, speaker]) socket.disconnect()
  await hana.ask('meeting-state:ban', { participantId: gus.participantId })
  // The same order is used after the ban, so the refusal comes from Gus's absence and not from a
  // changed token.
  expect(await enter()).toBe(false)
  await live.platform.restart()
  expect(await enter()).toBe(false)
})

test('translated captions tell nothing of what hosts began to say while somebody was in a breakout room, either', async () => {
  const { hana, gus } = await meet()
  await choose(hana, 'en')
  await choose(gus, 'es')
  await publish(hana)
  const headers = { 'X-Halvo-Admission': hana.grant ?? '' }
  await live.platform.call('POST', '/api/agora/stt/ensure-auto', { headers, body: { channelName: 'demo' } })
  const line = new TestLine(live.platform.origin)
  // Captions need a seat in the media: a listener without one counts as having heard nothing.
  await line.join((await gus.askDoor()).body)
  const says = async (sentence: string, text: string, isFinal = true) => {
    hana.tell('speech:recognized', { sentence, text, isFinal })
    await hana.all('')
  }
  await says('1', 'See you soon')
  const participants = [{ odId: String(gus.uid) }]
  await hana.ask('breakout:add-rooms', { rooms: [{ name: 'Red', participants }] })
  await hana.ask('breakout:open-rooms')
  // Sentence 2 begins while Gus is in the breakout room and ends after he is back. It started
  // before he was listening again, so even its finished text is withheld, and sentence 3 is the
  // next he gets.
  await says('2', 'He can pay', false)
  await live.moveClock(1_000)
  await hana.ask('breakout:close-rooms')
  await says('2', 'He can pay more')
  await live.moveClock(2_000)
  await says('3', 'Monday then')
  const captions = (await gus.all('translation:caption')).map(({ text }) => text)
  expect(captions).toEqual(['[es] See you soon', '[es] Monday then'])
  line.socket.disconnect()
})
