/*
 * Cuts stretches out of a sample video and stores them as ready clips, some with a public link and
 * invented views. For each sample in turn the video is cut, its file saved, its record created,
 * and then the link is added together with its views in one transaction. The cuts are kept in a
 * map for as long as the process runs, so seeding again needn't cut them again.
 */
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { HOUR_MS } from '@protocol/durations'
import type { Platform, Seed } from '../../platform'
import { RECORDINGS, type StoredRecording } from '../recordings/recordingRecords'
import { SAMPLE_LINES, SAMPLE_VIDEO } from '../recordings/seed/sampleMeeting'
import { CLIP_LINKS, CLIP_VIEWS, CLIPS, lengthOf, type StoredClip } from './clipRecords'
import { cutMedia } from './cutting/cutMedia'

const DEVICES = ['desktop', 'mobile', 'mobile', 'desktop', 'tablet', 'mobile'] as const
const COMPLETIONS = [100, 100, 64, 100, 22, 85, 100, 41, 73]

const SAMPLES = [
  { title: 'Launching on March 12', start: 50, end: 60, platform: 'instagram', tags: ['launch'], views: 0 },
  {
    title: 'Why annual plans won',
    start: 30,
    end: 50,
    platform: 'linkedin',
    tags: ['pricing', 'plans'],
    views: 9,
  },
  {
    title: 'Setup in four minutes',
    start: 10,
    end: 25,
    platform: 'youtube',
    tags: ['onboarding'],
    views: 23,
  },
]

/** Tests ask for the seed again and again; each stretch is cut once. */
const cuts = new Map<string, Promise<Buffer>>()

/** A stretch of a video as a file of its own. */
export function cutSample(video: URL, start: number, end: number): Promise<Buffer> {
  // The map holds promises, not finished buffers, so a second call for the same stretch joins a
  // cut that is still running.
  const key = `${video.href} ${start} ${end}`
  const cut = cuts.get(key) ?? cutFile(video, start, end)
  cuts.set(key, cut)
  return cut
}

async function cutFile(video: URL, start: number, end: number): Promise<Buffer> {
  const folder = await mkdtemp(join(tmpdir(), 'halvo-clip-'))
  try {
    await cutMedia(fileURLToPath(video), join(folder, 'clip.mp4'), start, end)
    // Awaited here, because the finally block would otherwise remove the folder while the file is
    // still being read.
    return await readFile(join(folder, 'clip.mp4'))
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}

/** Shares a clip in public, and has it watched since, most of all lately. */
export function addClipViews(
  { records, clock }: Platform,
  clip: StoredClip,
  count: number,
  sinceMs = count ** 1.8 * HOUR_MS,
) {
  const { id: clipId, ownerId } = clip
  // The link's viewCount has to match the number of views created below.
  const { id: linkId } = records.of(CLIP_LINKS).create({
    ownerId,
    clipId,
    shareToken: `clip-${clip.platform}`,
    permissionType: 'public',
    expiresAt: null,
    maxViews: null,
    viewCount: count,
    allowDownload: true,
    requireEmail: false,
    isActive: true,
    sharedToPlatforms: ['linkedin'],
  })
  // Goes from the oldest view to the latest. By default view n lies n ** 1.8 hours back: of 9
  // views, the first is about 52 hours old, the one for n = 5 about 18 hours and the last one
  // hour.
  for (let n = count; n > 0; n--) {
    // The remainder walks through the list again and again: n = 5 gives 85, and n = 9 starts over
    // with 100.
    const completion = COMPLETIONS[n % COMPLETIONS.length] ?? 100
    records.of(CLIP_VIEWS).create({
      ownerId,
      clipId,
      linkId,
      completion,
      viewer: `viewer ${n % 17}`,
      device: DEVICES[n % DEVICES.length] ?? 'desktop',
      viewedAt: clock.isoIn(-((n / count) ** 1.8 * sinceMs)),
      watchedSeconds: (lengthOf(clip) * completion) / 100,
      replays: 0,
    })
  }
}

interface SeededClip extends Pick<
  StoredClip,
  'title' | 'description' | 'startTimeSeconds' | 'endTimeSeconds' | 'platform' | 'tags'
> {
  video: Buffer
}

/** A finished clip of a recording. */
export async function addFinishedClip(
  platform: Platform,
  { ownerId, id: recordingId, roomId, folderId }: StoredRecording,
  { video, ...details }: SeededClip,
): Promise<StoredClip> {
  const { records, files } = platform
  // The file is saved first, because the record needs its key. The video itself was taken out of
  // the details, so it doesn't end up in the record.
  const { key } = await files.save('clip.mp4', video, ownerId, { isGuarded: true })
  return records.of(CLIPS).create({
    ...details,
    ownerId,
    recordingId,
    roomId,
    folderId,
    aspectRatio: details.platform === 'instagram' ? '9:16' : '16:9',
    metadata: {},
    status: 'ready',
    version: 1,
    fileKey: key,
  })
}

/** For checks: three clips of the sample meeting, two of them shared and watched. */
export async function seedClips(platform: Platform, { hostId: ownerId, isForChecks }: Seed) {
  const recording = isForChecks && platform.records.of(RECORDINGS).find({ ownerId, status: 'completed' })
  if (!recording) return
  for (const { start, end, views, ...details } of SAMPLES) {
    // The description is the line spoken exactly at the start, so a start of 50 looks for 50,000
    // ms. If no line begins there, it stays empty.
    const clip = await addFinishedClip(platform, recording, {
      ...details,
      video: await cutSample(SAMPLE_VIDEO, start, end),
      description: SAMPLE_LINES.find(({ startMs }) => startMs === start * 1000)?.text ?? '',
      startTimeSeconds: start,
      endTimeSeconds: end,
    })
    // The slow cutting is over before the transaction begins. A sample with 0 views gets no link
    // either.
    if (views > 0) platform.records.transaction(() => addClipViews(platform, clip, views))
  }
}
