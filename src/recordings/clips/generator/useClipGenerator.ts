/*
 * Runs the search for moments and the making of clips as one small state machine. Notes are loaded
 * for the given recording and joined with it into a source, which also yields the blocking reason.
 * A search moves from setup through finding to results, or back to setup when it finds nothing or
 * fails; making clips moves on to done, or stays in results with what is left.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { useAction } from '@/components/actions/useAction'
import { useStillWanted } from '@/lib/async/useStillWanted'
import { translate } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { toast } from '@/lib/toasts/toast'
import type { Recording } from '../../record/recording'
import { tryToCreateClip } from '../clipRecord'
import { type ClipMoment, findClipMoments } from '../finder/findClipMoments'
import { loadRecordingNotes, toClipSource } from '../finder/recordingNotes'
import { findBlockingReason } from './candidates'

export type GeneratorStep =
  | { at: 'setup' }
  | { at: 'finding' }
  | { at: 'results'; moments: readonly ClipMoment[]; selected: readonly ClipMoment[] }
  | { at: 'done'; count: number }

/**
 * Drops the id and the window text, which serve only the search and the list, and groups the
 * descriptive fields under metadata. The clipId is filled with the id of the recording.
 */
function toClip({ id: _id, window_text: _text, ...moment }: ClipMoment) {
  const { emotional_arc, quote, hook, value_prop, virality_score, grounded, ...clip } = moment
  const metadata = { emotional_arc, quote, hook, value_prop, virality_score, grounded }
  return { ...clip, clipId: clip.recording_id, metadata }
}

/**
 * Called only after an incomplete run, so failed is at least 1. With nothing made, the message
 * asks for a new try without numbers.
 */
function describeShortfall(count: number, failed: number): string {
  if (count === 0) return translate("Couldn't start making your clips. Please try again.")
  return count === 1
    ? translate('Made 1 clip, {failed} failed. The rest are still selected, try again.', { failed })
    : translate('Made {count} clips, {failed} failed. The rest are still selected, try again.', {
        count,
        failed,
      })
}

/** The recording with its words, and why it cannot be clipped yet. */
function useClipSource(recording: Recording | undefined) {
  const id = recording?.id ?? ''
  const { data: notes } = useQuery({
    queryKey: ['clip-notes', id],
    // React Query aborts this signal when the query is cancelled or no longer used. With gcTime 0
    // the notes leave the cache once nothing uses them, so opening the dialog again loads them
    // afresh.
    queryFn: ({ signal }) => loadRecordingNotes(id, signal),
    enabled: id !== '',
    gcTime: 0,
  })
  // Memoised so that the source is rebuilt only when the recording or its notes change, not at
  // each tick of a moment.
  return useMemo(() => {
    const source = recording ? toClipSource(recording, notes) : null
    return { source, reason: findBlockingReason(source, !notes) }
  }, [recording, notes])
}

/** From a recording to its moments, and from the chosen ones to clips. */
export function useClipGenerator(recording: Recording | undefined, onClipsGenerated: () => void) {
  const { source, reason } = useClipSource(recording)
  const [step, setStep] = useState<GeneratorStep>({ at: 'setup' })
  const finds = useStillWanted()

  async function find() {
    if (!source) return
    // Ties this search to a signal. A missing result, or an error after the abort, returns without
    // touching the step, so an abandoned search neither shows a message nor moves the dialog.
    const signal = finds.begin()
    setStep({ at: 'finding' })
    try {
      const moments = await findClipMoments(source, signal)
      if (!moments) return
      if (moments.length > 0) return setStep({ at: 'results', moments, selected: moments })
      toast.info(translate('No clip-worthy moments found in this recording.'))
    } catch (error) {
      if (signal.aborted) return
      logger.error('AI generation failed:', error)
      toast.error(translate("Couldn't find clip moments. Please try again."))
    }
    // Reached after an empty result as well as a failure, so that the button can be used again.
    setStep({ at: 'setup' })
  }

  // With 6 moments, 4 selected and 3 made, the next step keeps 3 moments, the 2 unselected and the
  // 1 failed, and only the failed one stays selected. A retry thus doesn't make the finished clips
  // twice.
  const make = useAction(async () => {
    if (step.at !== 'results') return
    const { moments, selected } = step
    const outcomes = await Promise.all(
      selected.map((moment) => tryToCreateClip(toClip(moment), 'Failed to make a clip:')),
    )
    // Promise.all keeps the order of its input, so an outcome belongs to the selected moment at
    // the same index.
    const made = selected.filter((_, index) => outcomes[index])
    if (made.length > 0) onClipsGenerated()
    if (made.length === selected.length) return setStep({ at: 'done', count: made.length })
    const isLeft = (moment: ClipMoment) => !made.includes(moment)
    setStep({ at: 'results', moments: moments.filter(isLeft), selected: selected.filter(isLeft) })
    toast.error(describeShortfall(made.length, selected.length - made.length))
  })

  return { step, setStep, reason, find, make }
}

export type ClipGenerator = ReturnType<typeof useClipGenerator>
