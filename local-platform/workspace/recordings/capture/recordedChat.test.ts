/*
 * Records meetings in the room `demo` with fake recorder browsers and compares the words stored
 * with the finished recording with what people wrote. `startRecording` brings the host in and gets
 * the capture going, and its `stop` ends it and returns the stored messages. The tests share one
 * platform and its records, so recordings pile up: most lookups go by `sid` or take the newest
 * completed one. The last two tests reuse a completed recording from an earlier test and can't run
 * alone.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { startLiveTest } from '../../../live/startLiveTest'
import type { TestPage } from '../../../live/TestPage'
import { fakeBrowsers } from '../../../services/recorder/testing/fakeBrowsers'
import { RECORDINGS } from '../recordingRecords'
import { addWords, changeWords, wordsOf } from '../words/recordingWords'
import * as recordingLife from './recordingLife'

const test = startLiveTest()
afterEach(() => vi.unstubAllEnvs())

async function startRecording() {
  const browsers = fakeBrowsers()
  const hana = await test.host().enter()
  const token = await test.platform.signIn()
  const ask = async (action: string, body: object = {}) =>
    (
      await test.platform.call('POST', `/api/recording/${action}`, {
        token,
        body: { meetingId: 'demo', ...body },
      })
    ).body
  const { sid } = await ask('start')
  // Taken from the list only after the start, which is what opens the browser.
  const [browser] = browsers
  await ask('ready', { readyToken: browser?.readyToken })
  browser?.captures(3)
  /** Ends it, and reads the chat that it has kept. */
  const stop = async () => {
    await ask('stop', { sid })
    const recordings = test.platform.records.of(RECORDINGS)
    // Recordings of earlier tests are completed as well, so the status alone could find the wrong
    // one.
    const find = () => recordings.list({ status: 'completed' }).find((one) => one.sid === sid)
    // Stopping only sets the status to "processing". It becomes "completed" once the video file
    // has been measured and saved.
    const { id } = await vi.waitUntil(find, { timeout: 20_000 })
    return wordsOf(test.platform, id).messages
  }
  return { hana, stop }
}

/**
 * The id doubles as the text, so that tests can recognise a message by either. `more` comes last
 * and can replace the text, for instance with an empty one.
 */
const write = (page: TestPage, id: string, more: object = {}) =>
  page.ask('meeting-state:chat-message', { message: { id, message: id, ...more } })

it('contains the whole chat, but no private message', async () => {
  const { hana, stop } = await startRecording()
  const people = await Promise.all(Array.from({ length: 20 }, (_, index) => test.page(`P${index}`).enter()))
  const talk = (page: TestPage) =>
    Array.from({ length: 30 }, (_, index) => write(page, `${page.name}-${index}`))
  await write(hana, 'private', { recipientId: people[0]?.participantId })
  // Awaited before the crowd starts to write, so that it has to be the first message in the
  // recording.
  await write(hana, 'first')
  await Promise.all(people.flatMap(talk))
  const messages = await stop()
  // 20 people with 30 messages each make 600, and "first" is one more. The private message would
  // make it 602.
  expect(messages.map(({ id }) => id)).toHaveLength(601)
  expect(messages[0]).toMatchObject({ id: 'first', senderName: 'Hana' })
})

it('contains the pictures and files that were sent, also without a word, and takes them along when it is deleted', async () => {
  const { hana, stop } = await startRecording()
  const upload = async (name: string) => {
    const body = new FormData()
    body.append('file', new Blob(['GIF89a']), name)
    const headers = { 'X-Halvo-Admission': hana.grant ?? '' }
    return (await test.platform.call('POST', '/api/upload/chat', { body, headers })).body.url
  }
  const [image, url, unsent] = [
    await upload('chart.gif'),
    await upload('offer.pdf'),
    await upload('unsent.gif'),
  ]
  await write(hana, 'chart', { message: '', image })
  await write(hana, 'offer', { message: '', file: { url } })
  // The page sent just the address of the file, so its name has to be filled in before the
  // recording copies the message.
  expect(await stop()).toMatchObject([{ image }, { file: { name: 'offer.pdf', url } }])
  await hana.ask('meeting-state:end')
  const recordings = test.platform.records.of(RECORDINGS)
  const [recording] = recordings.list({ status: 'completed' }, { descending: true, limit: 1 })
  const isThere = async () => (await fetch(image)).ok
  // What no recording shows is deleted by now.
  await vi.waitUntil(async () => !(await fetch(unsent)).ok)
  // The unsent picture is gone, so the clean-up has run, and this one was spared rather than not
  // reached yet.
  expect(await isThere()).toBe(true)
  const token = await test.platform.signIn()
  // The host uses the offer elsewhere.
  await test.platform.call('POST', '/api/entities/element', { token, body: { type: 'file', data: { url } } })
  await test.platform.call('DELETE', `/api/recording/${recording?.id}`, { token })
  expect(await isThere()).toBe(false)
  // The file outlives the recording because the element created above still refers to it.
  expect((await fetch(url)).ok).toBe(true)
})

it('shows people with its link nothing that hosts have written among themselves after their guest', async () => {
  const { hana, stop } = await startRecording()
  const ann = await test.page('Ann').enter()
  await write(hana, 'Here is our offer')
  await ann.ask('meeting-state:leave', { leftOnPurpose: true })
  await write(hana, 'Ann is broke')
  // The account's own copy keeps both messages. The mark `isOfHosts` is what lets the shared link
  // leave one out.
  expect(await stop()).toMatchObject([{ id: 'Here is our offer' }, { id: 'Ann is broke', isOfHosts: true }])
  const recordings = test.platform.records.of(RECORDINGS)
  const [recording] = recordings.list({ status: 'completed' }, { descending: true, limit: 1 })
  const token = await test.platform.signIn()
  const share = { token, body: { isPublic: true } }
  const { shareToken } = (await test.platform.call('PUT', `/api/recording/${recording?.id}/share`, share))
    .body
  const { messages } = (await test.platform.call('GET', `/api/recording/share/${shareToken}/chat`)).body
  // `toMatchObject` also compares the length of arrays, so a second message would fail here.
  expect(messages).toMatchObject([{ id: 'Here is our offer' }])
})

it('contains nothing that a host has cleared, whether or not the room still had it', async () => {
  const { hana, stop } = await startRecording()
  // 17 people with 30 messages each make 510, meant to be more than the room keeps. The oldest are
  // then already stored with the recording when the chat is cleared, and `keepChat` has to drop
  // them by their time.
  const people = await Promise.all(Array.from({ length: 17 }, (_, index) => test.page(`P${index}`).enter()))
  await Promise.all(
    people.flatMap((page) => Array.from({ length: 30 }, (_, index) => write(page, `${page.name}-${index}`))),
  )
  await hana.ask('meeting-state:chat-clear')
  await test.moveClock(1_000)
  await write(hana, 'afterwards')
  expect((await stop()).map(({ id }) => id)).toEqual(['afterwards'])
})

it('contains nothing that was deleted after its end, and no later edits', async () => {
  const { hana, stop } = await startRecording()
  // Written one after another to get different times, because a finished recording finds the
  // message to change by its timestamp.
  for (const id of ['password', 'typo', 'hello']) await write(hana, id)
  expect(await stop()).toHaveLength(3)
  await hana.ask('meeting-state:message-delete', { messageId: 'password' })
  await hana.ask('meeting-state:message-edit', { messageId: 'typo', message: 'corrected' })
  const [recording] = test.platform.records
    .of(RECORDINGS)
    .list({ status: 'completed' }, { descending: true, limit: 1 })
  const { messages } = wordsOf(test.platform, recording?.id ?? '')
  // The deleted message has left the recording's copy, and the edited one has its new text there.
  expect(messages.map(({ text }) => text)).toEqual(['corrected', 'hello'])
})

it.each(['the next meeting', 'the next guest'])(
  'contains nothing of %s if a full disk could not store its end in time',
  async (next) => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    const { hana, stop } = await startRecording()
    // Replaces the export that the running platform calls, so each attempt to store the end fails
    // as on a full disk.
    const disk = vi.spyOn(recordingLife, 'stopRecording').mockImplementation(() => {
      throw new Error('database or disk is full')
    })
    // Not awaited, because `stop` waits for a completed recording, which can't come while storing
    // its end fails.
    const stopped = next === 'the next guest' ? stop() : hana.ask('meeting-state:end')
    // The second call shows that the end was tried again and failed again. Only then does the disk
    // recover.
    await vi.waitUntil(() => disk.mock.calls.length === 2, { timeout: 20_000 })
    disk.mockRestore()
    const host = next === 'the next guest' ? hana : await test.host().enter()
    await write(host, 'For the next client')
    await test.moveClock(6 * 60_000)
    // With the next guest the session is the same, and `keepChat` leaves out what was sent after
    // `stoppedAt`. With the next meeting the session's id differs, and `stopRecording` then stores
    // no chat.
    expect(await (next === 'the next guest' ? stopped : stop())).toEqual([])
  },
)

it('contains more words than fit into one record', () => {
  const [recording] = test.platform.records.of(RECORDINGS).list({ status: 'completed' })
  if (!recording) throw new Error('There is no recording.')
  const before = wordsOf(test.platform, recording.id)
  const timestamp = new Date().toISOString()
  // 600 texts of 10,000 characters make 6 million. They share one timestamp, so they would shrink
  // to one message if `changeWords` merged by time as `keepChat` does.
  const messages = Array.from({ length: 600 }, (_, index) => ({
    id: `m${index}`,
    senderName: 'Gus',
    text: 'x'.repeat(10_000),
    timestamp,
  }))
  changeWords(test.platform, recording, { messages })
  expect(wordsOf(test.platform, recording.id)).toEqual({ ...before, messages })
})

it('puts a long sentence where it began, even if others have said something before its end', () => {
  const [recording] = test.platform.records.of(RECORDINGS).list({ status: 'completed' })
  if (!recording) throw new Error('There is no recording.')
  changeWords(test.platform, recording, { segments: [] })
  // Listed in the order in which the sentences end, at 1, 60.5 and 182 seconds, which is how they
  // arrive. Sorted by their start, at 0, 2 and 60 seconds, the long one moves to the middle.
  for (const [text, startMs, endMs] of [
    ['Hello', 0, 1_000],
    ['Yes', 60_000, 60_500],
    ['For three minutes', 2_000, 182_000],
  ] as const)
    addWords(test.platform, recording, { segments: [{ text, startMs, endMs, speakerName: 'Gus' }] })
  const { segments } = wordsOf(test.platform, recording.id)
  expect(segments.map(({ text }) => text)).toEqual(['Hello', 'For three minutes', 'Yes'])
})
