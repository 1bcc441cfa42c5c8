import { useQuery, useQueryClient } from '@tanstack/react-query'
import { type AnyRecord, isRecord, listOf, recordOf, textOf } from '@protocol/fields'
import { serverNow } from '@/lib/time/serverNow'
import { timeOf } from '../record/playbackState'
import { recordingIdOf } from '../record/recording'
import { LIBRARY_KEY, recordingDetailRequest, recordingPath } from '../record/recordingRequests'
import { isRecordingStillWorking } from '../record/transcriptState'

const POLL_MS = 10_000
/** A recording that is not finished after this time never will be. */
const POLL_HORIZON_MS = 21_600_000
const UNFINISHED_TRACKS = ['recording', 'uploading', 'processing', 'partial']

export const tracksOf = (part: AnyRecord): AnyRecord[] => listOf(part.tracks).filter(isRecord)

/** How soon to read a part again; false if nothing will change, or it ended too long ago. */
export function recordingPollInterval(part: AnyRecord, root: AnyRecord, now = serverNow()): number | false {
  const ends = ['recordingEndedAt', 'endedAt', 'createdAt'].flatMap((field) => [part[field], root[field]])
  if (now - (timeOf(ends.find(Boolean)) ?? now) > POLL_HORIZON_MS) return false
  const hasUnfinishedTrack = tracksOf(part).some(({ status }) => UNFINISHED_TRACKS.includes(textOf(status)))
  return (hasUnfinishedTrack || isRecordingStillWorking(part)) && POLL_MS
}

async function fetchParts(rootId: string, signal: AbortSignal): Promise<AnyRecord[]> {
  const answer = await recordingDetailRequest(recordingPath(rootId), { signal })
  const parts = listOf(answer.allParts).filter(isRecord)
  return parts.length > 0 ? parts : [answer.recording].filter(isRecord)
}

const partWith = (parts: readonly AnyRecord[] | undefined, id: string | null) =>
  parts?.find((part) => recordingIdOf(part) === id)

/** The parts of a capture as the server gives them, and the one that is shown. They are kept current while it changes. */
export function useRecordingParts(rootId: string, shownId: string | null) {
  const cache = useQueryClient()
  const queryKey = ['admin-recording', rootId]
  const shownOf = (parts?: readonly AnyRecord[]) => partWith(parts, shownId) ?? partWith(parts, rootId)
  const query = useQuery({
    queryKey,
    queryFn: ({ signal }) => fetchParts(rootId, signal),
    refetchOnWindowFocus: true,
    refetchInterval({ state: { data } }) {
      const shown = shownOf(data)
      return shown !== undefined && recordingPollInterval(shown, partWith(data, rootId) ?? {})
    },
  })

  /** Shows the recording of an answer at once, and reads everything again. */
  function applyAnswer(answer: AnyRecord = {}): Promise<unknown> {
    const changed = recordOf(answer.recording)
    cache.setQueryData<AnyRecord[]>(queryKey, (parts) =>
      parts?.map((part) => (recordingIdOf(part) === recordingIdOf(changed) ? { ...part, ...changed } : part)),
    )
    return Promise.all([queryKey, LIBRARY_KEY].map((key) => cache.invalidateQueries({ queryKey: key })))
  }

  /** The newest record of a part; null when it cannot be read. */
  const reread = async (id: string) => {
    const { data, isError } = await query.refetch()
    return isError ? null : (partWith(data, id) ?? null)
  }

  return { query, rootId, parts: query.data ?? [], shown: shownOf(query.data), applyAnswer, reread }
}

export type RecordingParts = ReturnType<typeof useRecordingParts>
