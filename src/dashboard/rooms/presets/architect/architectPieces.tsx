/*
 * Supplies the parts around the architect's answers: the prompt field, the display shown while the
 * model works, and a dashed box for empty results. PromptField keeps no text of its own; typing
 * and the starter buttons both report through onChange, and the parent passes the value back. The
 * delayed focus and the changing captions run on timers that are cleared on unmount.
 */
import { useEffect, useRef, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { EmptyState, type EmptyStateProps } from '@/components/ui/EmptyState'
import { Skeleton } from '@/components/ui/Skeleton'
import { Textarea } from '@/components/ui/Textarea'
import { text, useTranslation } from '@/lib/language/translate'

/**
 * Pairs of button label and full prompt. The label also serves as the React key, so no two
 * starters may share one.
 */
const STARTERS = [
  [
    text('Fireside Chat'),
    text('An intimate fireside chat between 2-3 speakers with a cozy, conversational vibe and live audience'),
  ],
  [
    text('Launch Event'),
    text('A high-energy product launch event with demos, audience reactions, and a commerce component'),
  ],
  [text('Expert Panel'), text('A moderated expert panel discussion with audience Q&A')],
  [
    text('Creator Studio'),
    text(
      'A podcast-style recording studio for content creators with professional recording and minimal distractions',
    ),
  ],
  [
    text('Pitch Session'),
    text('A startup pitch session where presenters share screens and get live audience feedback'),
  ],
  [
    text('Open Mic'),
    text('A casual open mic event where anyone can request to speak, with reactions and tipping'),
  ],
] as const

const FOCUS_DELAY_MS = 200

/** The field for the host's wish, with starters that fill it. */
export function PromptField({
  value,
  onChange,
  onSubmit,
}: {
  value: string
  onChange: (prompt: string) => void
  onSubmit: () => void
}) {
  const t = useTranslation()
  const field = useRef<HTMLTextAreaElement>(null)
  // Runs once per mount. The dialog mounts this field anew whenever its tab is opened, so the
  // focus is offered again each time.
  useEffect(() => {
    // Doesn't take the focus from somebody who moves through the tabs with the arrow keys.
    const timer = setTimeout(
      () => document.activeElement?.role === 'tab' || field.current?.focus(),
      FOCUS_DELAY_MS,
    )
    // Leaving the tab before the delay is over cancels the focus.
    return () => clearTimeout(timer)
  }, [])
  const placeholder = t('Describe the experience you want to create...')
  // A starter replaces whatever is in the field. A plain Enter still adds a line break; only with
  // Cmd or Ctrl does it submit, and an empty prompt is left for onSubmit to refuse.
  return (
    <>
      <div className="relative">
        <Textarea
          ref={field}
          rows={3}
          maxLength={2000}
          className="pb-7"
          aria-label={placeholder}
          placeholder={placeholder}
          value={value}
          onChange={({ target }) => onChange(target.value)}
          onKeyDown={({ key, metaKey, ctrlKey }) => key === 'Enter' && (metaKey || ctrlKey) && onSubmit()}
        />
        <kbd className="absolute right-3 bottom-2 font-sans text-xs text-muted-foreground pointer-coarse:hidden">
          {`${navigator.platform.includes('Mac') ? 'Cmd' : 'Ctrl'}+Enter`}
        </kbd>
      </div>
      <div className="flex flex-wrap gap-1.5">
        {STARTERS.map(([label, prompt]) => (
          <Button
            key={label}
            variant="outline"
            size="sm"
            className="rounded-full px-2.5"
            onClick={() => onChange(t(prompt))}
          >
            {t(label)}
          </Button>
        ))}
      </div>
    </>
  )
}

const PROGRESS = [
  text('Reading the request…'),
  text('Choosing a layout…'),
  text('Weighing the features…'),
  text('Setting permissions…'),
] as const
/**
 * The captions follow the clock, not the model's real progress. Four steps of 1800 ms make a round
 * of 7.2 seconds, which repeats until the answer arrives.
 */
const PROGRESS_STEP_MS = 1800

/** Stands in the result's place while the model works. */
export function PresetBuildingState() {
  const t = useTranslation()
  const [step, setStep] = useState(0)
  // The updater form is needed because the effect runs once and would otherwise keep seeing step
  // 0. The remainder wraps the last caption to the first: (3 + 1) % 4 is 0.
  useEffect(() => {
    const timer = setInterval(() => setStep((now) => (now + 1) % PROGRESS.length), PROGRESS_STEP_MS)
    return () => clearInterval(timer)
  }, [])
  // Only the heading sits in `output`, which acts as a live status region, so screen readers
  // aren't interrupted by each new caption.
  return (
    <div className="flex flex-col gap-2 rounded-xl border p-4">
      <output className="font-semibold">{t('Building your preset')}</output>
      <p className="mb-2 text-sm text-muted-foreground">{t(PROGRESS[step] ?? PROGRESS[0])}</p>
      <Skeleton className="h-3 w-full" />
      <Skeleton className="h-3 w-[70%]" />
      <Skeleton className="h-3 w-[85%]" />
    </div>
  )
}

/** A dashed box that says why there is nothing to show. */
export const PresetEmptyNotice = (props: Pick<EmptyStateProps, 'icon' | 'title' | 'message'>) => (
  <EmptyState {...props} className="rounded-xl border border-dashed py-8" />
)
