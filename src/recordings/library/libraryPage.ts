/*
 * Reads one page of the library and decides how soon to read it again. The host's own list comes
 * from the recordings endpoint, an account visit's from its `read`; both get the same parameters
 * and pass through the same normalizing, so the screen need not tell them apart. The page's
 * recordings and its `stats` then feed the poll interval.
 */
import { type AnyRecord, isRecord, listOf, numberOf, recordOf } from '@protocol/fields'
import { serverNow } from '@/lib/time/serverNow'
import { readFolders, type RecordingFolder } from '../folders/recordingFolders'
import { timeOf } from '../record/playbackState'
import { isViewOnly, normalizeRecording, type Recording } from '../record/recording'
import { recordingDetailRequest } from '../record/recordingRequests'
import { getTranscriptFailure } from '../record/transcriptState'

const RECORDINGS_PAGE_SIZE = 20

/**
 * Three minutes, counted from when the recording stopped.
 */
const JUST_STOPPED_MS = 180_000

/** A visit of staff to a customer's account: the library is read through it and cannot be changed. */
export interface AccountViewVisit {
  id: string
  /** Resolves to an answer whose `screen` is the list. */
  read: (params: Record<string, string>, signal: AbortSignal) => Promise<AnyRecord>
  /**
   * Its presence is what makes the library offer view-only links.
   */
  copyViewOnlyLink?: (recordingId: string) => Promise<AnyRecord>
}

export interface LibraryFilter {
  folderId: string | null
  search: string
  page: number
}

export interface LibraryPage {
  recordings: Recording[]
  /** Only the account view brings them along. */
  folders: RecordingFolder[]
  pagination: { page: number; total: number; totalPages: number }
  /** What is under way in the whole library. */
  stats: AnyRecord
}

export async function fetchLibraryPage(
  { folderId, search, page }: LibraryFilter,
  signal: AbortSignal,
  accountView?: AccountViewVisit,
): Promise<LibraryPage> {
  // A null folder or an empty search adds no parameter at all, since spreading a falsy value adds
  // nothing.
  const params = {
    page: String(page),
    limit: String(RECORDINGS_PAGE_SIZE),
    videoOnly: '1',
    includeStats: '1',
    ...(folderId && { folderId }),
    ...(search && { q: search }),
  }
  const answer = accountView
    ? recordOf((await accountView.read(params, signal)).screen)
    : await recordingDetailRequest(`/recording/user/list?${new URLSearchParams(params)}`, { signal })
  const recordings = listOf(answer.recordings)
    .filter(isRecord)
    .map((record) => normalizeRecording(record, accountView !== undefined))
  // Missing numbers fall back to the requested page, the count of recordings received, and a
  // single page, which hides the pager.
  const paging = recordOf(answer.pagination)
  return {
    recordings,
    folders: readFolders(answer),
    pagination: {
      page: numberOf(paging.page, page),
      total: numberOf(paging.total, recordings.length),
      totalPages: numberOf(paging.totalPages, 1),
    },
    stats: recordOf(answer.stats),
  }
}

/** How soon the list is read again; false when nothing is under way. */
export function libraryPollInterval(
  { recordings, stats }: Pick<LibraryPage, 'recordings' | 'stats'>,
  now = serverNow(),
): number | false {
  const processing = recordings.filter(({ status }) => status === 'processing')
  // An unreadable time counts as 0, far in the past, and so not as just stopped.
  const isAlmostDone = ({ overlayRender, recordingStoppedAt, createdAt }: Recording) =>
    recordOf(overlayRender).status === 'rendering' ||
    now - (timeOf(recordingStoppedAt ?? createdAt) ?? 0) < JUST_STOPPED_MS
  const isRetrying = (recording: Recording) =>
    !isViewOnly(recording) && getTranscriptFailure(recording)?.state === 'retrying'
  // The shortest wait that applies wins, so the order of these checks matters. A recording still
  // processing 100 seconds after it stopped gives 5 seconds; after ten minutes, with no rendering
  // or overlay under way, it gives 30.
  if (stats.hasRecentProcessing || processing.some(isAlmostDone)) return 5_000
  if (stats.hasOverlayFinishing || recordings.some((recording) => recording.overlay_finishing)) return 15_000
  if (stats.hasProcessing || processing.length > 0) return 30_000
  return stats.hasTranscriptRetrying || recordings.some(isRetrying) ? 60_000 : false
}
