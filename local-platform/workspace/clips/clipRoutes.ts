/*
 * Answers the HTTP requests for clips: listing, reading, creating, editing and deleting them.
 * Cutting itself happens elsewhere. A create, or an edit that needs a new cut, stores the clip as
 * pending and then wakes the cutter, which works in the background while the reply goes out. The
 * version that is raised here lets the cutter recognise the result of an earlier range. Replies
 * with a clip go through one function, which drops the internal fields and adds those that depend
 * on the caller. Clips of a deleted folder are kept without one.
 */
import type { FastifyInstance } from 'fastify'
import { type AnyRecord, textOf } from '@protocol/fields'
import type { Caller } from '../../accounts/users/callers'
import { bodyOf, queryOf, type IdRequest } from '../../ground/http/fields'
import { showInPieces } from '../../ground/inPieces'
import { badRequest, forbidden, notFound, Refusal } from '../../ground/refusal'
import { containing } from '../../ground/storage/conditions'
import type { Platform } from '../../platform'
import { recordingRoleOf } from '../recordings/recordingAccess'
import { RECORDING_FOLDERS, RECORDINGS } from '../recordings/recordingRecords'
import { clipsInReach, hasClipRight, needClip } from './clipAccess'
import { clipAddressOf } from './clipFiles'
import { type Clip, CLIP_LINKS, CLIP_VIEWS, CLIPS, lengthOf, type StoredClip } from './clipRecords'
import { type ClipCutter, RECORDING_IS_GONE, removeClipFile } from './cutting/ClipCutter'
import { readClipDetails, readClipRange } from './readClip'

const PATH = '/entities/repurposed-clip'
const MAX_LISTED = 1_000
/** A trim point that moved no further than this has not moved. */
const SAME_POINT_SECONDS = 0.0501

function showClip(platform: Platform, clip: StoredClip, caller: Caller) {
  // The file key and the version stay on the server. Pages get an address of the file instead,
  // made for the sign-in of this caller.
  const { fileKey: _key, version: _version, ...shown } = clip
  return {
    ...shown,
    durationSeconds: lengthOf(clip),
    fileUrl: clipAddressOf(platform, clip, { signInId: caller.signIn.id }),
    recordingName: platform.records.of(RECORDINGS).get(clip.recordingId)?.name ?? null,
    access: hasClipRight(platform, caller, clip, 'change') ? 'owner' : 'viewer',
  }
}

/** A deleted folder counts as none. A colleague's own folders can't take the owner's clips. */
function readFolderId(
  { records }: Platform,
  sent: AnyRecord,
  { ownerId, folderId }: Pick<StoredClip, 'ownerId' | 'folderId'>,
) {
  // On an edit the stored clip is merged in first, so a request that leaves out the folder keeps
  // it, while an explicit null takes the clip out.
  const folder = records.of(RECORDING_FOLDERS).get(textOf(sent.folderId))
  if (!folder) return null
  return folder.ownerId === ownerId ? folder.id : folderId
}

function readNewClip(platform: Platform, caller: Caller, fields: AnyRecord) {
  const recording = platform.records.of(RECORDINGS).get(textOf(fields.recordingId))
  // A missing recording and one out of the caller's reach get the same answer, so that nobody
  // learns which ids exist. Those who may see it, but not change it, get "forbidden".
  if (!recording || !recordingRoleOf(platform, caller, recording))
    throw notFound('This recording does not exist, or you have no access to it.')
  if (!hasClipRight(platform, caller, recording, 'change')) throw forbidden()
  if (!recording.file) throw badRequest('This video is not available.')
  // Room and owner come from the recording, not from the caller, so a clip that a colleague makes
  // still belongs to the recording's owner.
  const { id: recordingId, roomId, ownerId } = recording
  return {
    ...readClipDetails(fields),
    ...readClipRange(fields, recording.file.duration),
    folderId: readFolderId(platform, fields, { ownerId, folderId: null }),
    recordingId,
    roomId,
    ownerId,
  }
}

/**
 * The changes that make a clip be cut again: a new range, or the status "pending". Null if nothing
 * has to be cut.
 */
function readNewCut({ records }: Platform, clip: StoredClip, sent: AnyRecord): Partial<Clip> | null {
  // With a stored start of 10.4, a sent 10.45 differs by 0.05 and counts as unmoved. The
  // comparison is negated so that text that is no number, which gives NaN, counts as moved and
  // reaches the range check instead of being ignored.
  const hasMoved = (['startTimeSeconds', 'endTimeSeconds'] as const).some(
    (point) => point in sent && !(Math.abs(Number(sent[point]) - clip[point]) <= SAME_POINT_SECONDS),
  )
  if (!hasMoved && sent.status !== 'pending') return null
  const source = records.of(RECORDINGS).get(clip.recordingId)?.file
  if (!source) throw new Refusal(409, RECORDING_IS_GONE)
  return {
    ...readClipRange({ ...clip, ...sent }, source.duration),
    status: 'pending',
    version: clip.version + 1,
    errorMessage: undefined,
  }
}

/**
 * The clips of a workspace. The platform sets their status and file. Pages can only request a new
 * cut.
 */
export function clipRoutes(api: FastifyInstance, platform: Platform, cutter: ClipCutter) {
  const { records, callers, events, files } = platform
  const clips = records.of(CLIPS)
  const announce = (name: `record.${'created' | 'updated' | 'deleted'}`, { id, ownerId }: StoredClip) =>
    events.announce(name, ownerId ?? '', { kind: 'repurposed-clip', id })

  api.get(PATH, async (request) => {
    const caller = callers.need(request)
    const query = queryOf(request)
    const [folderId, search] = [query.text('folderId'), query.text('q').trim()]
    // Turns a paging value into a whole number within bounds: a limit of 5000 becomes 1000, 2.7
    // becomes 2 and -3 becomes 0.
    const count = (name: string, fallback: number, most: number) =>
      Math.min(most, Math.max(0, Math.floor(query.number(name) ?? fallback)))
    const match = {
      ...clipsInReach(platform, caller),
      ...(folderId && { folderId }),
      ...(search && { title: containing(search) }),
    }
    const listing = {
      descending: true,
      limit: count('limit', MAX_LISTED, MAX_LISTED),
      skip: count('skip', 0, 1e9),
    }
    return showInPieces(clips, match, (clip) => showClip(platform, clip, caller), listing)
  })

  api.get(`${PATH}/:id`, (request: IdRequest) => {
    const caller = callers.need(request)
    return showClip(platform, needClip(platform, caller, request.params.id, 'view'), caller)
  })

  api.post(PATH, (request, reply) => {
    const caller = callers.need(request)
    // Checked before the clip is stored, so that a full store leaves no pending clip behind.
    files.needSpace()
    const clip = clips.create({
      ...readNewClip(platform, caller, bodyOf(request).all),
      status: 'pending',
      version: 1,
    })
    announce('record.created', clip)
    cutter.wake(clip)
    void reply.code(201)
    return showClip(platform, clip, caller)
  })

  api.put(`${PATH}/:id`, (request: IdRequest) => {
    const caller = callers.need(request)
    const clip = needClip(platform, caller, request.params.id, 'change')
    const sent = bodyOf(request).all
    const fields = { ...clip, ...sent }
    const newCut = readNewCut(platform, clip, sent)
    if (newCut) files.needSpace()
    const folderId = readFolderId(platform, fields, clip)
    // The new cut is spread last, so range, status and version change in one update. The file key
    // is left alone: the old video is hidden while the cut is pending, and returns if it fails.
    const changed = clips.update(clip.id, { ...readClipDetails(fields), folderId, ...newCut })
    announce('record.updated', changed)
    if (newCut) cutter.wake(changed)
    return showClip(platform, changed, caller)
  })

  api.delete(`${PATH}/:id`, (request: IdRequest) => {
    const clip = needClip(platform, callers.need(request), request.params.id, 'change')
    // Links and views go together with their clip. The file follows after the transaction, so a
    // failure in there cannot leave a clip without its video. A cut that is still running finds no
    // clip and discards its own file.
    records.transaction(() => {
      records.of(CLIP_LINKS).removeWhere({ clipId: clip.id })
      records.of(CLIP_VIEWS).removeWhere({ clipId: clip.id })
      clips.remove(clip.id)
    })
    removeClipFile(platform, clip)
    announce('record.deleted', clip)
    return { success: true }
  })

  // Deleted clips are announced under the same event name, hence the check of the kind.
  events.on('record.deleted', ({ data }) => {
    if (data.kind !== RECORDING_FOLDERS.name) return
    for (const { id } of clips.list({ folderId: textOf(data.id) })) clips.update(id, { folderId: null })
  })
}
