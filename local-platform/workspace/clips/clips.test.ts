/*
 * Runs the clip features against a real test platform over HTTP: cutting, access rights, links,
 * view counts and recovery after a restart. The tests share one platform, which is reset before
 * each of them, with a fresh sign-in of the host. Small helpers send requests as the host or as a
 * visitor without a sign-in, and fetch video addresses to see whether they still work. As cuts run
 * in the background, tests poll a clip until it is ready or failed. A few tests reach into the
 * stored records or files to set up what no page could.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import {
  ALL_FORMATS,
  BufferSource,
  EncodedPacket,
  EncodedVideoPacketSource,
  FilePathTarget,
  Input,
  Mp4OutputFormat,
  Output,
} from 'mediabunny'
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest'
import { HOUR_MS } from '@protocol/durations'
import { startTestPlatform, type TestPlatform } from '../../startTestPlatform'
import { measureMedia } from '../recordings/capture/measureMedia'
import { RECORDINGS } from '../recordings/recordingRecords'
import { CLIPS } from './clipRecords'
import { cutMedia } from './cutting/cutMedia'

const CLIP = '/entities/repurposed-clip'
const LINK = '/entities/shared-clip'
/**
 * Serves both as the options of a test and as those of a poll, so a single wait may use up the
 * whole time of its test.
 */
const CUTTING = { timeout: 90_000, interval: 250 }

let platform: TestPlatform
let host: string

beforeAll(async () => {
  platform = await startTestPlatform({ seed: 'checks' })
})
afterAll(() => platform.stop())
beforeEach(async () => {
  await platform.call('POST', '/local/reset')
  host = await platform.signIn()
})

const ask = (method: string, path: string, body?: object, token = host) =>
  platform.call(method, `/api${path}`, { token, body })
/**
 * Sends no token, as a visitor has none. The body decides the method, so a POST without fields
 * needs an empty object.
 */
const visit = (path: string, body?: object) =>
  platform.call(body ? 'POST' : 'GET', `/api/shared-clips/${path}`, { body })
const seeded = async (search = 'Launching') => (await ask('GET', `${CLIP}?q=${search}`)).body[0]
/**
 * Returns the body of a refusal, too. Tests see a refused link by its missing id.
 */
const share = async (settings: object = {}) =>
  (await ask('POST', LINK, { clip_id: (await seeded()).id, ...settings })).body
/**
 * Asks for the first 100 bytes: 206 means that the video is served, 404 that the address has
 * ended.
 */
const play = async (address: string) => (await fetch(address, { headers: { Range: 'bytes=0-99' } })).status

/**
 * A failed cut ends the wait as well, so callers have to check the status where it matters.
 */
async function whenCut(id: string) {
  const read = async () => (await ask('GET', `${CLIP}/${id}`)).body
  await expect.poll(async () => (await read()).status, CUTTING).toMatch(/ready|failed/)
  return read()
}

async function lengthAt(address: string) {
  const source = new BufferSource(await (await fetch(address)).arrayBuffer())
  return new Input({ source, formats: ALL_FORMATS }).computeDuration()
}

test('a clip is cut to its length, and of two quick trims the last one counts', CUTTING, async () => {
  const { recordingId } = await seeded()
  const range = { start_time_seconds: 10.4, end_time_seconds: 40.4 }
  const made = await ask('POST', CLIP, {
    recording_id: recordingId,
    ...range,
    status: 'ready',
    file_url: 'x',
  })
  // The status and file address that the page sent are ignored.
  expect(made.body).toMatchObject({ status: 'pending', fileUrl: null })
  const first = await whenCut(made.body.id)
  expect(await lengthAt(first.fileUrl)).toBeCloseTo(30, 0)

  // The start moves by 0.05 seconds, which is within the tolerance, so the title changes and the
  // video stays.
  const renamed = await ask('PUT', `${CLIP}/${first.id}`, { title: 'New', start_time_seconds: 10.45 })
  expect(renamed.body).toMatchObject({ title: 'New', status: 'ready', startTimeSeconds: 10.4 })
  await ask('PUT', `${CLIP}/${first.id}`, { end_time_seconds: 20 })
  // Sent without waiting for the trim before it, whose result must then be dropped. From 55 to 61
  // would be 6 seconds, but about 5 are expected, because the recording ends near 60.
  await ask('PUT', `${CLIP}/${first.id}`, { start_time_seconds: 55, end_time_seconds: 61 })
  expect(await lengthAt((await whenCut(first.id)).fileUrl)).toBeCloseTo(5, 0)
  // The file of the first cut is deleted once the new one has replaced it.
  expect(await play(first.fileUrl)).toBe(404)
})

test('an H.264 capture is cut between its key frames', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'halvo-test-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const [source, cut] = [join(folder, 'source.mp4'), join(folder, 'cut.mp4')]
  const output = new Output({ format: new Mp4OutputFormat(), target: new FilePathTarget(source) })
  const track = new EncodedVideoPacketSource('avc')
  output.addVideoTrack(track)
  await output.start()
  const description = Buffer.from('0142001fffe100096742001fda014016e401000468ce3c80', 'hex')
  const decoderConfig = { codec: 'avc1.42001f', codedWidth: 1280, codedHeight: 720, description }
  // 300 frames at 30 per second make 10 seconds, with a key frame every 0.9 seconds. The start at
  // 2.5 lies between the key frames at 1.8 and 2.7, so the copy has to begin at 1.8 and hide the
  // lead-in. Without that, the length would be 5.7 instead of 5.
  for (let frame = 0; frame < 300; frame++) {
    const isKey = frame % 27 === 0
    const data = Uint8Array.of(0, 0, 0, 2, isKey ? 0x65 : 0x41, 0x88)
    await track.add(new EncodedPacket(data, isKey ? 'key' : 'delta', frame / 30, 1 / 30), { decoderConfig })
  }
  await output.finalize()
  await cutMedia(source, cut, 2.5, 7.5)
  expect((await measureMedia(cut)).duration).toBeCloseTo(5, 1)
})

test('neither a broken recording nor a deleted one costs a clip its video', CUTTING, async () => {
  const [clip, kept] = [await seeded(), await seeded('Setup')]
  const { file } = platform.records.of(RECORDINGS).need(clip.recordingId)
  // Overwrites the stored recording. An unreadable file counts as a final failure, so the clip
  // fails at once instead of being tried again a minute later.
  await writeFile(join(platform.dataFolder, 'files', file?.key ?? ''), 'no video')
  const { shareToken } = await share()
  const being = (await ask('PUT', `${CLIP}/${clip.id}`, { end_time_seconds: 55 })).body
  // The old video is no longer available, because it may show what the new range leaves out.
  expect([being.fileUrl, await play(clip.fileUrl)]).toEqual([null, 404])
  const failed = await whenCut(clip.id)
  expect(failed).toMatchObject({ status: 'failed', errorMessage: expect.stringContaining('keeps') })
  const { clip: shared } = (await visit(`${shareToken}/access`, {})).body
  // After the failure the earlier video is available again, to the host and through the link.
  expect(await Promise.all([failed.fileUrl, shared.file_url].map(play))).toEqual([206, 206])

  await ask('DELETE', `/recording/${clip.recordingId}`)
  // Without the recording neither clip can be cut again, yet both keep playing, because each has a
  // file of its own.
  for (const { id } of [clip, kept])
    expect((await ask('PUT', `${CLIP}/${id}`, { end_time_seconds: 20, status: 'pending' })).status).toBe(409)
  expect(await Promise.all([kept.fileUrl, failed.fileUrl].map(play))).toEqual([206, 206])
})

test('a recording is kept until the clips that are made from it are cut', CUTTING, async () => {
  const { id, recordingId } = await seeded()
  await ask('PUT', `${CLIP}/${id}`, { start_time_seconds: 51 })
  // The new cut is still pending or under way and needs the recording, so the deletion is refused
  // until it is done.
  expect((await ask('DELETE', `/recording/${recordingId}`)).status).toBe(409)
  const { fileUrl } = await whenCut(id)
  expect((await ask('DELETE', `/recording/${recordingId}`)).status).toBe(200)
  expect(await play(fileUrl)).toBe(206)
})

test('strangers reach no clip, link or recording; ranges outside the recording are refused', async () => {
  const [clip, link, other] = [await seeded(), await share(), await platform.signIn('other@example.com')]
  const range = { recording_id: clip.recordingId, start_time_seconds: 0, end_time_seconds: 5 }
  const answers = await Promise.all([
    ask('POST', CLIP, range, other),
    ask('DELETE', `${CLIP}/${clip.id}`, undefined, other),
    ask('GET', `${LINK}?clip_id=${clip.id}`, undefined, other),
    ask('POST', LINK, { clip_id: clip.id }, other),
    ask('PUT', `${LINK}/${link.id}`, { is_active: false }, other),
    ask('GET', `/recording/repurposed-clip/${clip.id}/download-token`, undefined, other),
  ])
  // Strangers get 404 rather than 403, which would confirm that the clip or link exists.
  expect(answers.map(({ status }) => status)).toEqual(Array(6).fill(404))
  expect((await ask('GET', CLIP, undefined, other)).body).toEqual([])
  expect((await ask('POST', CLIP, { ...range, start_time_seconds: 70, end_time_seconds: 80 })).status).toBe(
    400,
  )
})

test('a team admin edits a clip of the owner, which stays in its folder', async () => {
  const ada = await platform.signIn('ada@example.com')
  const addFolder = async (name: string, token: string) =>
    (await ask('POST', '/recording/folders', { name }, token)).body.folder.id
  const [ofOwner, ofAda] = [await addFolder('Launch', host), await addFolder('Mine', ada)]
  const { id } = await seeded()
  const folderAfter = async (folder_id: string | null, token: string) =>
    (await ask('PUT', `${CLIP}/${id}`, { folder_id }, token)).body.folderId
  expect(await folderAfter(ofOwner, host)).toBe(ofOwner)
  // Ada's folder has another owner than the clip, so the clip stays where it was instead of losing
  // its folder.
  expect(await folderAfter(ofAda, ada)).toBe(ofOwner)
  expect(await folderAfter(null, host)).toBeNull()
})

test('a password link shows nothing before the password, and its file ends with the link', async () => {
  const link = await share({ permission_type: 'password_protected', password: 'open sesame' })
  expect(JSON.stringify(link)).not.toMatch(/sesame|scrypt/)
  expect(JSON.stringify((await visit(link.shareToken)).body)).not.toMatch(/Launching|video/)
  expect((await visit(`${link.shareToken}/access`, { password: 'wrong' })).status).toBe(403)
  const { clip } = (await visit(`${link.shareToken}/access`, { password: 'open sesame' })).body
  expect(await play(clip.file_url)).toBe(206)
  // Without its query the address opens nothing, so the path alone gives no access.
  expect(await play(clip.file_url.split('?')[0])).toBe(404)

  await ask('PUT', `${LINK}/${link.id}`, { is_active: false })
  // Switching the link on again has no effect: an inactive link stays inactive.
  await ask('PUT', `${LINK}/${link.id}`, { is_active: true })
  expect(await play(clip.file_url)).toBe(404)
  // A link that was switched off answers exactly like a token that never existed.
  expect((await visit(link.shareToken)).body).toEqual((await visit('unknown')).body)
})

test('guessing is limited, a view limit holds even in a rush, and an expired link ends its file, too', async () => {
  const rush = async (token: string, passwords: readonly string[]) =>
    (await Promise.all(passwords.map((password) => visit(`${token}/access`, { password })))).map(
      ({ status }) => status,
    )
  const many = (count: number, password: string) => Array<string>(count).fill(password)
  const guarded = { permission_type: 'password_protected', password: 'right' }
  const { shareToken: open } = await share(guarded)
  // Thirty people with the right password at the same moment must all get in, so the limit may not
  // count correct ones.
  expect(new Set(await rush(open, many(30, 'right'))), 'a full hall').toEqual(new Set([200]))
  // Each guess is different, as it would be when somebody tries out passwords.
  const guesses = many(12, 'wrong').map((guess, index) => `${guess} ${index}`)
  expect(await rush(open, guesses)).toContain(429)
  const limited = await share({ ...guarded, max_views: 2 })
  // Five visits arrive together and exactly two may pass, so checking and counting a view must not
  // be split between requests.
  expect((await rush(limited.shareToken, many(5, 'right'))).filter((status) => status === 200)).toHaveLength(
    2,
  )

  // The time has no zone, so the link is refused and there is no id.
  expect((await share({ expires_at: '2099-01-01T18:00' })).id).toBeUndefined()
  const { shareToken } = await share({ expires_at: new Date(Date.now() + HOUR_MS).toISOString() })
  const { clip } = (await visit(`${shareToken}/access`, {})).body
  await platform.call('POST', '/local/clock', { body: { aheadMs: 2 * HOUR_MS } })
  expect([await play(clip.file_url), (await visit(shareToken)).status]).toEqual([404, 404])
})

test('views, addresses and progress are counted by the platform only, and nobody counts twice a day', async () => {
  const link = await share({ permission_type: 'private' })
  const access = `${link.shareToken}/access`
  expect((await visit(access, { email: 'nobody' })).status).toBe(400)
  const { view_token } = (await visit(access, { email: 'ada@example.com' })).body
  // The address differs in its capital letter, but belongs to the same viewer. The visit on the
  // same day adds nothing, the one 25 hours later counts again: two views in all.
  for (const aheadMs of [0, 25 * HOUR_MS]) {
    await platform.call('POST', '/local/clock', { body: { aheadMs } })
    await visit(access, { email: 'Ada@example.com' })
  }
  // The second report is lower and must not pull the completion back from 64. The repeated 9
  // seconds and one replay do not add up to 18 and 2 either.
  for (const completion of [64, 20])
    await visit(`${link.shareToken}/progress`, { view_token, completion, watched_seconds: 9, replays: 1 })

  // The page sends an empty list of viewers and a view count of 0, and both are ignored. The
  // network named twice is kept twice and counts as two shares.
  const metadata = { viewer_emails: [], shared_to_platforms: ['twitter', 'twitter'] }
  expect((await ask('PUT', `${LINK}/${link.id}`, { metadata, view_count: 0 })).body).toMatchObject({
    viewCount: 2,
    metadata: { ...metadata, viewer_emails: ['ada@example.com'] },
  })
  const { rows } = (await ask('GET', '/recording/repurposed-clip/analytics')).body
  expect(rows.find((row: { clip_id: string }) => row.clip_id === link.clipId)).toMatchObject({
    views: 2,
    shares: 2,
    engagement_data: { avg_completion_rate: 64, total_watch_seconds: 9, replay_count: 1, unique_viewers: 1 },
  })
})

test('whoever has opened a link for one view gets a new address of the file, and nobody else does', async () => {
  const access = `${(await share({ max_views: 1 })).shareToken}/access`
  const { view_token } = (await visit(access, {})).body
  // The view token proves an earlier visit, so the used-up limit of one view does not stop it. A
  // newcomer without the token gets 404, and after 25 hours so does the token.
  expect((await visit(access, { view_token })).body.clip.file_url).toBeTruthy()
  expect((await visit(access, {})).status).toBe(404)
  await platform.call('POST', '/local/clock', { body: { aheadMs: 25 * HOUR_MS } })
  expect((await visit(access, { view_token })).status).toBe(404)
})

test('a cut that a restart interrupts is continued', CUTTING, async () => {
  const { id } = await seeded()
  await ask('PUT', `${CLIP}/${id}`, { status: 'pending' })
  // The clip may be waiting or being cut at this moment. Starting up again puts interrupted cuts
  // back to pending.
  await platform.restart()
  expect((await whenCut(id)).status).toBe('ready')
})

test("nobody's clips wait for those of another account", CUTTING, async () => {
  const clips = platform.records.of(CLIPS)
  // The copies leave out the file key, as a finished cut deletes the clip's earlier file, which
  // here would be the video of the seeded clip.
  const { fileKey: _, ...clip } = clips.need((await seeded()).id)
  const addPending = (ownerId: string | null) => clips.create({ ...clip, ownerId, status: 'pending' }).id
  // Stored directly, these clips wake no cutter. The restart finds them all at once, with the
  // twelve of the host ahead of the other account's.
  const ofHost = Array.from({ length: 12 }, () => addPending(clip.ownerId))
  const ofOther = addPending(platform.records.nextId())
  await platform.restart()
  await expect.poll(() => platform.records.of(CLIPS).need(ofOther).status, CUTTING).toBe('ready')
  // The host's last clip still waits when the other account's is ready, so that one did not have
  // to queue behind all twelve.
  expect(platform.records.of(CLIPS).need(ofHost.at(-1)!).status).toBe('pending')
})
