import type { FastifyInstance } from 'fastify'
import { isShutOut } from '../../accounts/invites/mailLimits'
import { queryOf, type IdRequest } from '../../ground/http/fields'
import { notFound } from '../../ground/refusal'
import type { Platform } from '../../platform'
import { createDownloadTokens, sendGuardedFile } from '../recordings/files/guardedFiles'
import { findCaller, SIGNATURE_PARAMETER } from '../recordings/files/videoAddress'
import { anyColleagueOf, mayLookInto } from '../rooms/pastMeetings'
import { hasClipRight, needClip } from './clipAccess'
import { CLIP_LINKS, CLIPS, type StoredClip, type StoredClipLink, videoKeyOf } from './clipRecords'

const PURPOSE = 'clip video'
/** How long an address stays the same. It works for twice this time. */
const STEP_MS = 3 * 3_600_000

/** The person who watches: a member of the workspace, or a visitor with a link. */
type Watcher = { signInId: string } | { linkId: string }

type Pass = Watcher & { clipId: string; version: number; until: number }

/**
 * Whether a link must be confirmed first: it may show a patient's visit, and nobody knows who made
 * it.
 */
export function needsConfirmation(
  platform: Pick<Platform, 'records'>,
  { createdBy, clipId }: StoredClipLink,
): boolean {
  const clip = createdBy ? null : platform.records.of(CLIPS).get(clipId)
  return clip !== null && !mayLookInto(platform, anyColleagueOf(clip.ownerId), clip.roomId)
}

/** Whether a link is switched on and has not expired. What a disabled account has shared is closed. */
export const isLinkOpen = (platform: Platform, link: StoredClipLink): boolean =>
  link.isActive &&
  (!link.expiresAt || Date.parse(link.expiresAt) > platform.clock.now()) &&
  !isShutOut(platform, link.ownerId) &&
  !needsConfirmation(platform, link)

/**
 * The address of a clip's file, or null if there is none. It contains who watches, and this is
 * checked with every request.
 */
export function clipAddressOf(platform: Platform, clip: StoredClip, watcher: Watcher): string | null {
  if (!videoKeyOf(clip)) return null
  const until = (Math.floor(platform.clock.now() / STEP_MS) + 2) * STEP_MS
  const pass: Pass = { ...watcher, clipId: clip.id, version: clip.version, until }
  const signature = platform.seals.seal(PURPOSE, pass)
  return `${platform.origin}/api/recording/repurposed-clip/${clip.id}/video?${SIGNATURE_PARAMETER}=${signature}`
}

function mayWatch(platform: Platform, watcher: Watcher, clip: StoredClip): boolean {
  if ('linkId' in watcher) {
    const link = platform.records.of(CLIP_LINKS).get(watcher.linkId)
    return link !== null && isLinkOpen(platform, link)
  }
  const caller = findCaller(platform, watcher.signInId)
  return caller !== null && hasClipRight(platform, caller, clip, 'view')
}

function openClipAddress(platform: Platform, id: string, signature: unknown): StoredClip | null {
  const pass = platform.seals.open<Pass>(PURPOSE, signature)
  if (pass?.clipId !== id || pass.until <= platform.clock.now()) return null
  const clip = platform.records.of(CLIPS).get(id)
  return clip?.version === pass.version && mayWatch(platform, pass, clip) ? clip : null
}

/** The file of a clip, to play and to save. */
export function clipFileRoutes(api: FastifyInstance, platform: Platform) {
  const downloads = createDownloadTokens(platform)

  api.get('/recording/repurposed-clip/:id/video', (request: IdRequest, reply) => {
    const clip = openClipAddress(platform, request.params.id, queryOf(request).sent[SIGNATURE_PARAMETER])
    return sendGuardedFile(platform, reply, clip ? videoKeyOf(clip) : undefined)
  })

  api.get('/recording/repurposed-clip/:id/download-token', (request: IdRequest) => {
    const caller = platform.callers.need(request)
    const clip = needClip(platform, caller, request.params.id, 'view')
    if (!videoKeyOf(clip)) throw notFound('This video is not available.')
    return { success: true, token: downloads.issue(clip.id, caller) }
  })

  api.get('/recording/repurposed-clip/:id/download', (request: IdRequest, reply) => {
    const { id } = request.params
    const maker = downloads.spend(id, queryOf(request).text('dt'))
    const clip = platform.records.of(CLIPS).get(id)
    // An empty answer leaves the browser on its page. An error would be shown or saved as a file.
    const key = clip && videoKeyOf(clip)
    if (!maker || !key || !hasClipRight(platform, maker, clip, 'view')) return reply.code(204).send()
    return sendGuardedFile(platform, reply, key, clip.title)
  })
}
