/*
 * Draws a wizard's progress twice from the same props: thin colored bars for the header and
 * numbered buttons for the footer. Neither keeps state: the owner holds `current`, and a click
 * only reports the wanted index through `onOpen`. `isReachable` decides which buttons are
 * disabled, though the header leaves the current step enabled in any case.
 */
import { Check } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'

/** One step of a wizard; its texts are translated already. */
export interface WizardStep {
  id: string
  label: string
  /**
   * Stands under the label of the current step alone, but replaces the label in the footer's
   * tooltip wherever it is given.
   */
  description?: string
}

interface StepBarProps {
  steps: readonly WizardStep[]
  /**
   * Counted from zero: 2 means that steps 0 and 1 are done, and the user reads 3.
   */
  current: number
  isReachable: (index: number) => boolean
  onOpen: (index: number) => void
}

/** The progress in the wizard's header. */
export function TopStepBar({ steps, current, color, isReachable, onOpen }: StepBarProps & { color: string }) {
  const t = useTranslation()
  const total = steps.length
  // The placeholder is filled with itself, so that the translated text can be cut where the number
  // goes, whatever its word order. With four steps, '{current} of 4' gives '' and ' of 4', and the
  // number between them gets its own style.
  const [before, after] = t('{current} of {total}', { current: '{current}', total }).split('{current}')
  const labelOf = (name: string, index: number) => {
    if (index > current) return name
    return index < current ? t('{name}, done', { name }) : t('{name}, current step', { name })
  }
  return (
    <div
      role="group"
      aria-label={t('Step {current} of {total}', { current: current + 1, total })}
      className="flex items-center gap-1 max-md:hidden"
    >
      <span className="mr-2 text-xs whitespace-nowrap text-muted-foreground tabular-nums">
        {before}
        <span className="font-semibold text-foreground">{current + 1}</span>
        {after}
      </span>
      {steps.map(({ id, label }, index) => (
        <button
          key={id}
          type="button"
          data-testid={`element-wizard-top-step-${id}`}
          title={`${index + 1}. ${label}`}
          aria-label={labelOf(label, index)}
          aria-current={index === current ? 'step' : undefined}
          disabled={index !== current && !isReachable(index)}
          onClick={() => index !== current && onOpen(index)}
          className="focus-ring rounded-md px-0.5 py-3"
        >
          <span
            className={cn(
              'block h-1.5 w-7 rounded-full bg-control/50 transition',
              index < current && 'opacity-55',
            )}
            style={{
              backgroundColor: index <= current ? color : undefined,
              boxShadow: index === current ? `0 0 0 3px ${color}40` : undefined,
            }}
          />
        </button>
      ))}
    </div>
  )
}

/** With more steps than these, only the current one shows its words. */
const MAX_NAMED_STEPS = 5

/** The steps by number and name, in the wizard's footer. */
export function BottomStepBar({ steps, current, isReachable, onOpen }: StepBarProps) {
  const t = useTranslation()
  // Returns the buttons without a wrapper, so the caller's element is their direct parent and the
  // one that `revealStep` scrolls. That function keeps its identity between renders, so React
  // calls it on mounting and when another step becomes current, not on each render.
  return steps.map(({ id, label, description }, index) => (
    <button
      key={id}
      ref={index === current ? revealStep : undefined}
      type="button"
      data-testid={`element-wizard-bottom-step-${id}`}
      title={description ?? label}
      aria-label={t('Go to {name}', { name: label })}
      disabled={!isReachable(index)}
      onClick={() => onOpen(index)}
      className={cn(
        'focus-ring flex min-h-11 shrink-0 items-center gap-2 rounded-lg px-1 text-left text-muted-foreground transition-colors enabled:hover:text-foreground lg:px-2.5',
        index === current && 'text-foreground',
      )}
    >
      <span
        className={cn(
          'grid size-6 place-items-center rounded-full border text-xs font-semibold tabular-nums',
          index < current && 'border-transparent bg-success/15 text-success',
          index === current && 'border-primary-edge bg-primary text-primary-foreground',
        )}
      >
        {index < current ? <Check aria-hidden className="size-3.5" /> : index + 1}
      </span>
      {(index === current || steps.length <= MAX_NAMED_STEPS) && (
        <span className="text-xs max-lg:hidden">
          <span className="block font-medium">{label}</span>
          {index === current && (
            <span className="block max-w-48 truncate text-muted-foreground">{description}</span>
          )}
        </span>
      )}
    </button>
  ))
}

/** A phone has room for a few steps only. */
function revealStep(step: HTMLElement | null): void {
  // React passes null when a button loses the ref; nothing scrolls then.
  const bar = step?.parentElement
  // Brings the right edges together: a step ending at 500px in a bar ending at 380px scrolls 120px
  // further. A negative difference scrolls back.
  if (bar) bar.scrollLeft += step.getBoundingClientRect().right - bar.getBoundingClientRect().right
}
