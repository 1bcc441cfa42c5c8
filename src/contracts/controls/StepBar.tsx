/*
 * Draws the steps of a form as an ordered list of numbered buttons. The owner supplies the steps
 * and the index of the current one; nothing is remembered here, so each mark's look is worked out
 * afresh on every render, and a click runs the step's own `open`.
 */
import { Check } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'

export interface Step {
  /**
   * Also the React key, so labels must differ within a bar, and the button's accessible name,
   * which keeps it named while the visible text is hidden.
   */
  label: string
  state?: 'done' | 'wrong'
  /** Missing while the step cannot be reached. */
  open?: () => void
}

/**
 * Indexed by the look computed in `StepBar`, so a new `state` in `Step` needs an entry here.
 */
const MARKS = {
  current: 'border-primary-edge bg-primary text-primary-foreground',
  done: 'border-success/40 bg-success/12 text-success',
  wrong: 'border-destructive/50 bg-destructive/15 text-destructive',
  ahead: 'border-input',
}

/** The numbered steps of a form. Where its container is narrow, only the current one shows its name. */
export function StepBar({ steps, current }: { steps: readonly Step[]; current: number }) {
  const t = useTranslation()
  return (
    <ol aria-label={t('Steps')} className="flex min-w-0 items-center">
      {steps.map(({ label, state, open }, index) => {
        // Being current outranks the state. With `current` 1, a step at index 1 that is `done`
        // still shows the number 2, while a `done` step at index 0 shows the check mark.
        const look = index === current ? 'current' : (state ?? 'ahead')
        return (
          <li key={label} className="flex min-w-0 items-center">
            {index > 0 && <span aria-hidden className="h-px w-2 shrink-0 bg-input @2xl:mx-1 @2xl:w-6" />}
            <button
              type="button"
              aria-label={label}
              aria-current={index === current ? 'step' : undefined}
              disabled={!open}
              className="focus-ring flex h-10 min-w-0 items-center gap-2 rounded-lg px-2 text-sm font-medium text-muted-foreground transition-colors enabled:hover:text-foreground aria-[current]:text-foreground pointer-coarse:h-11"
              onClick={open}
            >
              <span
                className={cn(
                  'grid size-6 shrink-0 place-items-center rounded-full border text-xs tabular-nums',
                  MARKS[look],
                )}
              >
                {look === 'done' ? <Check aria-hidden className="size-3.5" /> : index + 1}
              </span>
              <span className={cn('truncate', look !== 'current' && '@max-2xl:hidden')}>{label}</span>
            </button>
          </li>
        )
      })}
    </ol>
  )
}
