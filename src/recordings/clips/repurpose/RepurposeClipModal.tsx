/*
 * Guides the user through two steps in one dialog: choosing lengths and platforms, then reviewing
 * the drafts and saving the ticked ones. The step isn't stored but follows from the drafts: while
 * there are none the choices are shown, otherwise the review. The useRepurposing hook holds the
 * drafts with their selection and runs both requests, while the modal itself keeps the choice.
 * Because both live above the two views, starting over brings back the same ticks.
 */
import { Sparkles } from 'lucide-react'
import { useState } from 'react'
import { useAction } from '@/components/actions/useAction'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { DialogFooter } from '@/components/ui/Dialog'
import { Spinner } from '@/components/ui/Spinner'
import { useTranslation } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { formatMinuteClock } from '@/lib/time/formats'
import { toast } from '@/lib/toasts/toast'
import { ClipDialog, TickCard, toggled } from '../clipControls'
import { PlatformName, TagChips } from '../clipMarks'
import { type RepurposedClip, SHORT_FORM_PLATFORMS, tryToCreateClip } from '../clipRecord'
import { RepurposeChoices } from './RepurposeChoices'
import {
  prepareRepurposeDrafts,
  REPURPOSE_DURATIONS,
  type RepurposeChoice,
  type RepurposeDraft,
} from './repurposeDrafts'

/**
 * Advice is optional in the model's answer, so an empty text leaves out the whole box with its
 * label.
 */
function Advice({ label, advice }: { label: string; advice: string }) {
  if (!advice) return null
  return (
    <span className="rounded-lg bg-foreground/5 px-2.5 py-1.5 text-xs text-muted-foreground">
      <b className="font-medium text-foreground">{label}</b> {advice}
    </span>
  )
}

/**
 * The target length shows only when it is above zero, which also hides NaN, because every
 * comparison with NaN is false. "Actual" comes from the clip's own range and may differ from the
 * target.
 */
function DraftSummary({ draft: { clip, targetSeconds, hookStrategy, cta } }: { draft: RepurposeDraft }) {
  const t = useTranslation()
  return (
    <>
      <span className="flex items-center gap-1 text-muted-foreground">
        <PlatformName platform={clip.platform} />
        {targetSeconds > 0 && ` · ${targetSeconds}s`}
        <Badge variant="outline" className="ml-auto">
          {clip.aspect_ratio}
        </Badge>
      </span>
      <span className="font-medium">{clip.title}</span>
      <span className="text-muted-foreground">{clip.description}</span>
      <Advice label={t('Hook Strategy:')} advice={hookStrategy} />
      <Advice label={t('CTA:')} advice={cta} />
      <span className="my-1 flex justify-between text-xs text-muted-foreground tabular-nums">
        {formatMinuteClock(clip.start_time_seconds)} - {formatMinuteClock(clip.end_time_seconds)}
        <span>{t('Actual: {value}', { value: formatMinuteClock(clip.duration_seconds) })}</span>
      </span>
      <TagChips tags={clip.tags} most={6} prefix="#" />
    </>
  )
}

interface RepurposeClipModalProps {
  sourceClip: RepurposedClip
  /** Drafts were saved: all of the selected ones, or only those before a failure. */
  onRepurposed: (saved: 'all' | 'some') => void
  onClose: () => void
}

/**
 * Keeps the selection as ids beside the drafts and derives the rest on each render.
 */
function useRepurposing({ sourceClip, onRepurposed, onClose }: RepurposeClipModalProps) {
  const t = useTranslation()
  const [drafts, setDrafts] = useState<readonly RepurposeDraft[]>([])
  const [selectedIds, setSelectedIds] = useState<readonly string[]>([])
  // Filtering the drafts keeps their order and their very objects, which the review relies on when
  // it tests selected.includes(draft). Ids whose draft has left the list do no harm.
  const selected = drafts.filter(({ id }) => selectedIds.includes(id))

  // Takes over a finished answer: all drafts are ticked at first, so the user removes what is
  // unwanted.
  function showDrafts(prepared: RepurposeDraft[]) {
    const count = prepared.length
    // Returns before touching the state, so the dialog stays on the choices and these can be
    // changed for another try.
    if (count === 0)
      return void toast.error(
        t('The AI did not return any usable variations. Try fewer platforms or durations, then retry.'),
      )
    setDrafts(prepared)
    setSelectedIds(prepared.map(({ id }) => id))
    toast.success(
      count === 1
        ? t('Prepared 1 optimized draft plan.')
        : t('Prepared {count} optimized draft plans.', { count }),
    )
  }

  // The error is logged and then thrown again. Without the second throw the action would count as
  // done, and showDrafts would get undefined.
  const prepare = useAction(
    (choice: RepurposeChoice) =>
      prepareRepurposeDrafts(sourceClip, choice).catch((error: unknown) => {
        logger.error('Repurposing failed:', error)
        throw error
      }),
    { failed: t('Failed to prepare variation drafts. Please try again.'), onDone: showDrafts },
  )

  // Saves one draft after the other and stops at the first failure, so it is known exactly which
  // ones exist. With A, B and C ticked and B failing, index is 1: A leaves the list, the parent
  // hears "some", and B and C stay ticked for the next press. If A fails, nothing is removed and
  // the parent isn't told.
  const save = useAction(async () => {
    for (const [index, { clip }] of selected.entries()) {
      if (await tryToCreateClip(clip, 'Failed to save variations:')) continue
      // Saved drafts leave the list: the next press would make them twice.
      setDrafts(drafts.filter((draft) => !selected.slice(0, index).includes(draft)))
      if (index > 0) onRepurposed('some')
      return void toast.error(t('Failed to save clips'))
    }
    // Reached only when each selected draft was saved. The parent is told before the dialog
    // closes.
    const count = selected.length
    toast.success(
      count === 1
        ? t('Saved 1 repurposed clip draft for processing.')
        : t('Saved {count} repurposed clip drafts for processing.', { count }),
    )
    onRepurposed('all')
    onClose()
  })

  const toggle = (id: string) => setSelectedIds(toggled(selectedIds, id))
  // Starting over empties only the drafts, which is enough to return to the choices. The old ids
  // match nothing and are replaced by the next showDrafts.
  return { drafts, selected, toggle, prepare, save, startOver: () => setDrafts([]) }
}

/**
 * While saving, the cards and both buttons are locked. The running save works with the drafts and
 * the selection from the moment it was pressed, and after a failure it writes the list back from
 * that older state.
 */
function DraftReview({ drafts, selected, toggle, save, startOver }: ReturnType<typeof useRepurposing>) {
  const t = useTranslation()
  // Counts the ticked drafts, not the prepared ones; at zero the save button is disabled, so save
  // doesn't run with an empty selection.
  const count = selected.length
  const saveLabel = count === 1 ? t('Save 1 Draft') : t('Save {count} Drafts', { count })
  return (
    <>
      <p className="text-sm text-success">
        {drafts.length === 1
          ? t('✓ Prepared 1 optimized draft plan. Review it before you save it.')
          : t('✓ Prepared {count} optimized draft plans. Review and select which drafts to save.', {
              count: drafts.length,
            })}
      </p>
      <div className="grid max-h-[55dvh] gap-2 overflow-y-auto sm:grid-cols-2">
        {drafts.map((draft) => (
          <TickCard
            key={draft.id}
            isTicked={selected.includes(draft)}
            disabled={save.isBusy}
            onClick={() => toggle(draft.id)}
          >
            <DraftSummary draft={draft} />
          </TickCard>
        ))}
      </div>
      <DialogFooter className="sm:items-center">
        <p className="mr-auto text-sm text-muted-foreground max-sm:order-last">
          {t('{count} of {count2} variations selected', { count, count2: drafts.length })}
        </p>
        <Button variant="outline" disabled={save.isBusy} onClick={startOver}>
          {t('Start Over')}
        </Button>
        <Button disabled={save.isBusy || count === 0} onClick={() => void save.run()}>
          {save.isBusy ? t('Saving…') : saveLabel}
        </Button>
      </DialogFooter>
    </>
  )
}

/** Has the model draft variants of a clip for other platforms and lengths, and saves the chosen ones as clips. */
export function RepurposeClipModal(props: RepurposeClipModalProps) {
  const t = useTranslation()
  // Starts with everything ticked, so one press drafts each length for each platform.
  const [choice, setChoice] = useState<RepurposeChoice>({
    durations: REPURPOSE_DURATIONS,
    platforms: SHORT_FORM_PLATFORMS,
  })
  // Called here and not in the review, which is removed when the drafts are emptied and would lose
  // its state.
  const repurposing = useRepurposing(props)
  const { drafts, prepare } = repurposing
  // Zero as soon as either list is empty: three lengths and no platform give 0, which disables the
  // button.
  const count = choice.durations.length * choice.platforms.length
  return (
    <ClipDialog
      title={t('Repurpose Clip for Multiple Platforms')}
      description={t('AI will draft optimized clip plans for different platforms and lengths')}
      className="max-w-3xl"
      onClose={props.onClose}
    >
      {drafts.length > 0 ? (
        <DraftReview {...repurposing} />
      ) : (
        <>
          <RepurposeChoices clip={props.sourceClip} choice={choice} onChange={setChoice} />
          <DialogFooter>
            <Button disabled={prepare.isBusy || count === 0} onClick={() => void prepare.run(choice)}>
              {prepare.isBusy ? <Spinner /> : <Sparkles aria-hidden />}
              {prepare.isBusy
                ? t('Preparing Variation Drafts...')
                : t(count === 1 ? 'Prepare 1 Draft Plan' : 'Prepare {count} Draft Plans', { count })}
            </Button>
          </DialogFooter>
        </>
      )}
    </ClipDialog>
  )
}
