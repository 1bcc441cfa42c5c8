/*
 * Holds the transcript and notes of one opened meeting and the actions that change them. Two
 * queries load them, and generating or deleting writes its result straight into the same cache
 * entries instead of loading again. Notes that name a retry time are asked for repeatedly until an
 * answer comes without one. While either action runs, that repeating pauses.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useId } from 'react'
import { useAction } from '@/components/actions/useAction'
import { confirmDialog, type ConfirmDialogConfig } from '@/lib/dialogs/confirmDialog'
import { text, useTranslation } from '@/lib/language/translate'
import { LIBRARY_KEY } from '@/recordings/record/recordingRequests'
import { HISTORY_KEY } from '../history/historyRequests'
import {
  fetchMeetingJson,
  generateMeetingNotes,
  loadMeetingNotes,
  loadMeetingTranscript,
  type MeetingNotes,
  NO_NOTES,
  type WordPaths,
} from './meetingWords'

/**
 * Lower bound for the pause between two requests for notes, so that a server answering 0 does not
 * cause a constant stream of them.
 */
const SHORTEST_RETRY_SECONDS = 5

const DELETE_QUESTION: ConfirmDialogConfig = {
  title: text('Delete this meeting transcript?'),
  description: text(
    'This will remove the transcript, AI summary, and action items for this session. This cannot be undone. A recap from Oxa stays.',
  ),
  confirmLabel: text('Delete transcript'),
  tone: 'danger',
  icon: 'trash',
}

const DELETE_ALL_QUESTION: ConfirmDialogConfig = {
  ...DELETE_QUESTION,
  title: text('Delete the transcripts of everybody who came?'),
  description: text(
    'Several people came one after the other, and this will remove the transcripts, AI summaries, and action items of all of them. This cannot be undone. To delete those of one person only, open them under Meeting Notes.',
  ),
}

/**
 * Transcript and notes for one opening of the dialog. Its keys are its own, so a late answer reaches no other.
 * `isOfSeveral` says that they are about people who came one after the other.
 */
export function useMeetingWords(paths: WordPaths, isOfSeveral = false) {
  const t = useTranslation()
  const cache = useQueryClient()
  const wordsKey = ['meeting-words', useId()]
  const [transcriptKey, notesKey] = [
    [...wordsKey, 'transcript'],
    [...wordsKey, 'notes'],
  ]
  // Both the history and the recordings library are marked stale after a change to the notes.
  // Nothing waits for them to reload.
  const refreshLists = () =>
    [HISTORY_KEY, LIBRARY_KEY].forEach((queryKey) => void cache.invalidateQueries({ queryKey }))

  /** Shows the notes that an action has returned, and stops a load that would replace them. */
  async function showNotes(shown: MeetingNotes) {
    await cache.cancelQueries({ queryKey: notesKey })
    cache.setQueryData(notesKey, shown)
    refreshLists()
  }

  const generate = useAction(() => generateMeetingNotes(paths), {
    failed: t('Failed to generate summary. Please try again.'),
    showsErrorInPlace: true,
    // Notes still being processed arrive here too. Their retry time is stored with them, which is
    // what starts the repeated loading below.
    onDone: (generated) => void showNotes(generated),
  })

  // The server deletes first; if that fails, the cache keeps what is on screen. Then a running
  // transcript load is cancelled before the empty list is written, as it could otherwise bring the
  // deleted lines back. `NO_NOTES` has no retry time, so it also ends any repeated loading.
  async function deleteMeetingTranscript() {
    await fetchMeetingJson(paths.ofSession, { method: 'DELETE' })
    await cache.cancelQueries({ queryKey: transcriptKey })
    cache.setQueryData(transcriptKey, [])
    generate.clearError()
    await showNotes(NO_NOTES)
  }
  const remove = useAction(deleteMeetingTranscript, {
    done: t('Transcript deleted'),
    failed: t('Failed to delete transcript. Please try again.'),
  })

  const isChanging = generate.isBusy || remove.isBusy
  // Nothing is kept after the dialog closes, and nothing turns stale while it is open, so a
  // refocused window does not load over results that an action has written.
  const once = { gcTime: 0, staleTime: Infinity }
  const transcript = useQuery({
    queryKey: transcriptKey,
    // The signal is what lets `cancelQueries` abort the request itself.
    queryFn: ({ signal }) => loadMeetingTranscript(paths, signal),
    retry: false,
    ...once,
  })
  const notes = useQuery({
    queryKey: notesKey,
    queryFn: ({ signal }) => loadMeetingNotes(paths, signal),
    // False stops the repeating. A retry time of 2 becomes 5000 ms, one of 45 becomes 45000 ms,
    // and null or a running action gives false.
    refetchInterval({ state: { data } }) {
      const seconds = isChanging ? null : (data?.retrySeconds ?? null)
      return seconds !== null && Math.max(SHORTEST_RETRY_SECONDS, seconds) * 1000
    },
    ...once,
  })

  async function askToDelete() {
    if (await confirmDialog(isOfSeveral ? DELETE_ALL_QUESTION : DELETE_QUESTION)) await remove.run()
  }
  // Undefined means still loading. A failed load gives an empty list, so callers need
  // `transcript.isError` to tell it from a transcript without lines.
  const segments = transcript.data ?? (transcript.isError ? [] : undefined)
  return { segments, transcript, notes, generate, isChanging, askToDelete }
}

export type MeetingWords = ReturnType<typeof useMeetingWords>
