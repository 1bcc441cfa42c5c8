import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Platform, Seed } from '../../platform'
import { RECORDINGS } from '../recordings/recordingRecords'
import { SAMPLE_LINES, SAMPLE_VIDEO } from '../recordings/seed/sampleMeeting'
import { CLIP_LINKS, CLIP_VIEWS, CLIPS, lengthOf, type StoredClip } from './clipRecords'
import { cutMedia } from './cutting/cutMedia'

const HOUR_MS = 3_600_000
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
const cuts = new Map<number, Promise<Buffer>>()

async function cutSample(start: number, end: number): Promise<Buffer> {
  const folder = await mkdtemp(join(tmpdir(), 'halvo-clip-'))
  try {
    await cutMedia(fileURLToPath(SAMPLE_VIDEO), join(folder, 'clip.mp4'), start, end)
    return await readFile(join(folder, 'clip.mp4'))
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}

function addViews({ records, clock }: Platform, clip: StoredClip, count: number) {
  const { id: clipId, ownerId } = clip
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
  for (let n = count; n > 0; n--) {
    const completion = COMPLETIONS[n % COMPLETIONS.length] ?? 100
    records.of(CLIP_VIEWS).create({
      ownerId,
      clipId,
      linkId,
      completion,
      viewer: `viewer ${n % 17}`,
      device: DEVICES[n % DEVICES.length] ?? 'desktop',
      viewedAt: new Date(clock.now() - n ** 1.8 * HOUR_MS).toISOString(),
      watchedSeconds: (lengthOf(clip) * completion) / 100,
      replays: 0,
    })
  }
}

/** For checks: three clips of the sample meeting, two of them shared and watched. */
export async function seedClips(platform: Platform, { hostId: ownerId, isForChecks }: Seed) {
  const { records, files } = platform
  const recording = isForChecks && records.of(RECORDINGS).find({ ownerId, status: 'completed' })
  if (!recording) return
  for (const { start, end, views, ...details } of SAMPLES) {
    const video = cuts.get(start) ?? cutSample(start, end)
    cuts.set(start, video)
    const { key } = await files.save('clip.mp4', await video, ownerId, { isGuarded: true })
    const clip = records.of(CLIPS).create({
      ...details,
      ownerId,
      recordingId: recording.id,
      roomId: recording.roomId,
      folderId: recording.folderId,
      description: SAMPLE_LINES.find(({ startMs }) => startMs === start * 1000)?.text ?? '',
      startTimeSeconds: start,
      endTimeSeconds: end,
      aspectRatio: details.platform === 'instagram' ? '9:16' : '16:9',
      metadata: {},
      status: 'ready',
      version: 1,
      fileKey: key,
    })
    if (views > 0) records.together(() => addViews(platform, clip, views))
  }
}
