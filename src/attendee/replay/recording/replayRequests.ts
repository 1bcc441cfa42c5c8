import { type AnyRecord, isRecord, listOf, recordOf } from '@protocol/fields'
import { ApiError, isFinalRefusal, statusOf } from '@/lib/api/ApiError'
import { type JsonRequest, requestJson } from '@/lib/api/requestJson'
import { text } from '@/lib/language/translate'
import { readStorageItem, writeStorageItem } from '@/lib/platform/storage'
import { getAuthToken } from '@/lib/session/tokenStore'
import { isViewOnly, recordingIdOf } from '@/recordings/record/recording'
import { recordingPath } from '@/recordings/record/recordingRequests'
import { readTranscriptAnswer, type TranscriptResult } from '@/recordings/transcript/transcriptLines'

export const NOT_FOUND = text('Recording not found or access denied')

const VIEWER_ID_KEY = 'halvoReplayViewerId'

/** How a recording is reached: by its share link, or by its id in the library of whoever is signed in. */
export type ReplaySource = { by: 'link'; token: string } | { by: 'library'; recordingId: string }

export interface Replay {
  /** The part that is watched, as the server gives it. */
  recording: AnyRecord
  allParts: AnyRecord[]
  isOwner: boolean
  /** Null where the host has no brand of their own. */
  ownerBrand: AnyRecord | null
}

/** One anonymous id for each browser, so that a view is counted once. */
function getReplayViewerId(): string {
  const known = readStorageItem('localStorage', VIEWER_ID_KEY)
  if (known) return known
  const id = `rv_${Date.now()}_${Math.random().toString(36).slice(2, 10).padEnd(8, '0')}`
  writeStorageItem('localStorage', VIEWER_ID_KEY, id)
  return id
}

/** A share link needs no sign-in. If that is refused, asks without it, then with a renewed one. */
export async function fetchReplayJson(path: string, request: JsonRequest): Promise<AnyRecord> {
  const ask = (token: string | null) => requestJson(path, { ...request, token })
  const sent = getAuthToken()
  try {
    return await ask(sent)
  } catch (error) {
    if (!sent || statusOf(error) !== 401) throw error
  }
  try {
    return await ask(null)
  } catch (error) {
    const renewed = getAuthToken()
    if (!renewed || renewed === sent || statusOf(error) !== 401) throw error
    return ask(renewed)
  }
}

export const sharePath = (token: string, below = ''): string =>
  `/recording/share/${encodeURIComponent(token)}${below}`

/** The recording with its parts; null when there is none. */
export async function fetchReplay(
  source: ReplaySource,
  partId: string,
  signal: AbortSignal,
): Promise<Replay | null> {
  if (source.by === 'library') {
    const { recordings } = await requestJson('/recording/user/list', { signal, mustBeJson: true })
    const listed = listOf(recordings).filter(isRecord)
    const recording = listed.find((one) => recordingIdOf(one) === source.recordingId)
    return recording
      ? { recording, allParts: [recording], isOwner: !isViewOnly(recording), ownerBrand: null }
      : null
  }
  const query = new URLSearchParams({ ...(partId && { recordingId: partId }), viewerId: getReplayViewerId() })
  const request = { signal, fallbackText: '' }
  const { recording, allParts, isOwner, ownerBrand } = await fetchReplayJson(
    sharePath(source.token, `?${query}`),
    request,
  )
  if (!isRecord(recording)) return null
  return {
    recording,
    allParts: listOf(allParts).filter(isRecord),
    isOwner: isOwner === true,
    ownerBrand: isRecord(ownerBrand) ? ownerBrand : null,
  }
}

/** One part of a recording, as the requests for its words name it. */
export interface PartRequest {
  source: ReplaySource
  partId: string
  signal?: AbortSignal
}

function askForWords(kind: string, { source, partId, signal }: PartRequest, fallbackText?: string) {
  if (source.by === 'library') return requestJson(recordingPath(partId, `/${kind}`), { signal, fallbackText })
  const path = sharePath(source.token, `/${kind}?recordingId=${encodeURIComponent(partId)}`)
  return fetchReplayJson(path, { signal, fallbackText })
}

/** A refusal that names an availability is a state of the transcript, and no failure. */
export async function fetchReplayTranscript(part: PartRequest): Promise<TranscriptResult> {
  try {
    return readTranscriptAnswer(
      await askForWords('transcript', part, text('Failed to load transcript ({status})')),
    )
  } catch (error) {
    const refusal = error instanceof ApiError && error.status >= 400 ? error.payload : {}
    if (!refusal.availability && !recordOf(refusal.transcript).availability) throw error
    return readTranscriptAnswer(refusal)
  }
}

const readNotes = (answer: AnyRecord): AnyRecord => recordOf(answer.notes ?? answer.data ?? answer)

/** A refusal means that there is nothing for this viewer; any other failure says nothing. */
function nothingIfRefused(error: unknown): AnyRecord {
  if (isFinalRefusal(error)) return {}
  throw error
}

export const fetchReplayNotes = (part: PartRequest): Promise<AnyRecord> =>
  askForWords('notes', part).catch(nothingIfRefused).then(readNotes)

export async function fetchReplayChat(part: PartRequest): Promise<AnyRecord[]> {
  const { messages, chat, data }: AnyRecord = await askForWords('chat', part).catch(nothingIfRefused)
  const nested = part.source.by === 'link' ? recordOf(chat).messages : undefined
  return listOf(messages ?? nested ?? recordOf(data).messages).filter(isRecord)
}
