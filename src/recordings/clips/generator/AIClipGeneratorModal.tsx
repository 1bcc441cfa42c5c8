/*
 * Shows the dialog that leads from a recording to suggested moments and on to clips. The generator
 * hook holds the current step, and the modal picks the view by it: setup and finding share one
 * view, results lists the moments to tick, and done confirms the count. The modal resolves the
 * chosen recording and passes it to the hook; the views call back into the hook to search, change
 * the selection, start over or make the clips.
 */
import { Scissors, Sparkles } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import { ChoiceSelect } from '@/components/ui/ChoiceSelect'
import { DialogFooter } from '@/components/ui/Dialog'
import { EmptyState } from '@/components/ui/EmptyState'
import { Spinner } from '@/components/ui/Spinner'
import { useTranslation } from '@/lib/language/translate'
import { formatMinuteClock } from '@/lib/time/formats'
import type { Recording } from '../../record/recording'
import { ClipDialog, TickCard, toggled } from '../clipControls'
import type { ClipMoment } from '../finder/findClipMoments'
import { describeCandidate, listCandidates } from './candidates'
import { type ClipGenerator, type GeneratorStep, useClipGenerator } from './useClipGenerator'

interface SetupProps {
  generator: ClipGenerator
  /**
   * With more than one a menu is shown; otherwise a card shows the chosen recording by title and
   * length.
   */
  candidates: readonly Recording[]
  chosen: Recording | undefined
  /**
   * Passes just the id; the modal looks the recording up again among the candidates.
   */
  onChoose: (id: string) => void
}

/**
 * Searching needs both an idle step and a null reason. The reason arrives as an English sentence
 * and is translated here when shown; during a search it stays hidden, as the button itself then
 * tells the progress.
 */
function Setup({ generator: { step, reason, find }, candidates, chosen, onChoose }: SetupProps) {
  const t = useTranslation()
  // Also locks the menu. The step isn't reset when the recording changes, so a switch during a
  // search would show the moments of the earlier recording under the new choice.
  const isFinding = step.at === 'finding'
  return (
    <>
      <section className="flex flex-col gap-2">
        <h3 className="text-sm font-medium">{t('Recording to clip')}</h3>
        {candidates.length > 1 ? (
          <ChoiceSelect
            aria-label={t('Choose source recording for AI clips')}
            placeholder={t('Choose the recording to clip...')}
            disabled={isFinding}
            value={chosen?.id ?? ''}
            choices={candidates.map((recording) => [recording.id, describeCandidate(recording)])}
            onChange={onChoose}
          />
        ) : (
          <Card className="flex justify-between gap-4 p-3.5 text-sm">
            <span className="font-medium wrap-anywhere">{chosen?.title ?? t('No recording selected')}</span>
            <span className="text-muted-foreground tabular-nums">
              {formatMinuteClock(chosen?.duration_seconds)}
            </span>
          </Card>
        )}
        <p className="text-sm text-pretty text-muted-foreground">
          {t(
            "We'll read the transcript and suggest the best short moments. You choose which ones become clips, then we cut them for you.",
          )}
        </p>
      </section>
      <div className="flex flex-col gap-2">
        <Button size="lg" disabled={isFinding || reason !== null} onClick={() => void find()}>
          {isFinding ? <Spinner /> : <Sparkles aria-hidden />}
          {isFinding ? t('Finding the best moments...') : t('Find Clip-Worthy Moments')}
        </Button>
        <output className="text-center text-sm text-balance text-muted-foreground empty:hidden">
          {!isFinding && reason && t(reason)}
        </output>
      </div>
    </>
  )
}

interface ResultsProps {
  generator: ClipGenerator
  /**
   * The modal has already narrowed the step to results, so moments and selected are present here
   * without a further check.
   */
  step: Extract<GeneratorStep, { at: 'results' }>
  onClose: () => void
}

/**
 * The fieldset is disabled while clips are made, which disables the native controls inside it. The
 * running action works with the selection it started with and then writes a new step, so a change
 * made in the meantime would be overwritten.
 */
function Results({ generator: { setStep, make }, step, onClose }: ResultsProps) {
  const t = useTranslation()
  const { moments, selected } = step
  const count = selected.length
  // Comparing counts is enough because the selection is a subset of the moments without repeats. A
  // search starts with everything selected: 5 of 5 offers "Select none", and after one is
  // unticked, 4 of 5 offers "Select all", which restores the full list.
  const isAllSelected = count === moments.length
  // Keeps the moments and replaces only the selection. The ticks are tested by reference, so the
  // selection must hold the objects from the moments list, not copies.
  const select = (chosen: readonly ClipMoment[]) => setStep({ ...step, selected: chosen })
  return (
    <fieldset disabled={make.isBusy} className="flex min-w-0 flex-col gap-4">
      <div className="flex items-center justify-between gap-3">
        <div>
          <h3 className="font-semibold">
            {moments.length === 1
              ? t('Found 1 moment worth clipping')
              : t('Found {count} moments worth clipping', { count: moments.length })}
          </h3>
          <p className="text-sm text-muted-foreground">
            {t('Pick the ones you want us to make into clips.')}
          </p>
        </div>
        <Button variant="ghost" size="sm" onClick={() => select(isAllSelected ? [] : moments)}>
          {isAllSelected ? t('Select none') : t('Select all')}
        </Button>
      </div>
      <div className="flex flex-col gap-2">
        {moments.map((moment) => (
          <TickCard
            key={moment.id}
            aria-label={`${moment.title}, ${formatMinuteClock(moment.duration_seconds)}`}
            isTicked={selected.includes(moment)}
            onClick={() => select(toggled(selected, moment))}
          >
            <span className="font-medium">{moment.title}</span>
            <span className="text-muted-foreground">{moment.description}</span>
            <span className="text-xs text-muted-foreground tabular-nums">
              <b className="font-medium text-foreground">{formatMinuteClock(moment.duration_seconds)}</b> ·{' '}
              {t('from {time}', { time: formatMinuteClock(moment.start_time_seconds) })}
            </span>
          </TickCard>
        ))}
      </div>
      <DialogFooter className="sm:items-center">
        <Button variant="ghost" className="sm:mr-auto" onClick={() => setStep({ at: 'setup' })}>
          {t('Start over')}
        </Button>
        <p className="text-sm text-muted-foreground max-sm:order-last sm:mr-2">
          {t('{count} selected', { count })}
        </p>
        <Button variant="outline" onClick={onClose}>
          {t('Cancel')}
        </Button>
        <Button disabled={count === 0} onClick={() => void make.run()}>
          {make.isBusy ? t('Making...') : `${t('Make My Clips')}${count > 0 ? ` (${count})` : ''}`}
        </Button>
      </DialogFooter>
    </fieldset>
  )
}

interface AIClipGeneratorModalProps {
  /** The recording to start with. */
  recording?: Recording
  /** Further recordings to offer. */
  recordings?: readonly Recording[]
  /**
   * Called after a run that made at least one clip, even if others of that run failed; a later
   * retry can call it again.
   */
  onClipsGenerated: () => void
  /** What "View My Clips" does. */
  onViewClips: () => void
  /**
   * Serves both the dialog and the Cancel button of the results. The dialog gets undefined instead
   * while clips are being made.
   */
  onClose: () => void
}

/** Has the model suggest the best moments of a recording, and makes clips of those that the host picks. */
export function AIClipGeneratorModal({
  recording,
  recordings = [],
  onClose,
  ...props
}: AIClipGeneratorModalProps) {
  const t = useTranslation()
  // The starting recording goes first because the first of two entries with the same id is kept.
  // Its object therefore wins over its twin in the further recordings; the order shown is by date
  // all the same.
  const candidates = listCandidates(recording ? [recording, ...recordings] : recordings)
  // Only the first render sets this, so a later change of the recording prop doesn't move the
  // choice. Holding the id instead of the object lets the next line pick up the newest object when
  // the lists are refreshed.
  const [chosenId, setChosenId] = useState(recording?.id ?? candidates[0]?.id)
  // The id can miss: a starting recording without video is filtered out of the candidates, and the
  // id is undefined when the dialog opened before there were any. The first case falls back to the
  // given recording, the second to the newest candidate.
  const chosen = candidates.find(({ id }) => id === chosenId) ?? recording ?? candidates[0]
  // Called here and not in the views, so that the step and its selection outlive the switch from
  // one view to the next.
  const generator = useClipGenerator(chosen, props.onClipsGenerated)
  const { step, make } = generator
  return (
    <ClipDialog
      title={t('AI Clip Generator')}
      description={t('Turn this recording into short, shareable clips.')}
      onClose={make.isBusy ? undefined : onClose}
    >
      {(step.at === 'setup' || step.at === 'finding') && (
        <Setup generator={generator} candidates={candidates} chosen={chosen} onChoose={setChosenId} />
      )}
      {step.at === 'results' && <Results generator={generator} step={step} onClose={onClose} />}
      {step.at === 'done' && (
        <EmptyState
          className="py-6"
          icon={Scissors}
          title={
            step.count === 1 ? t('Making your 1 clip') : t('Making your {count} clips', { count: step.count })
          }
          message={t(
            "We're cutting them from your recording now. They'll show up in your Clips list as they finish, usually a minute or two.",
          )}
        >
          <Button onClick={props.onViewClips}>{t('View My Clips')}</Button>
        </EmptyState>
      )}
    </ClipDialog>
  )
}
