/*
 * Draws the wizard's progress as a row of step buttons and reports clicks by step id. It holds no
 * state: how a step looks follows from comparing its id with currentStep, so the parent decides
 * whether a click really moves the wizard.
 */
import { Check } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'

/**
 * Ids count up from 1 in display order. The circles show them as numbers, the comparisons rely on
 * their order, and the step with id 1 gets no connecting line.
 */
interface WizardStep {
  id: number
  title: string
  isOptional?: boolean
}

export interface SchedulerStepIndicatorProps {
  currentStep: number
  steps: readonly WizardStep[]
  /**
   * Called for later steps and the current one too, as no button is disabled; checks belong in the
   * callback.
   */
  onStepClick: (id: number) => void
}

/**
 * Has one entry for each place a step can take relative to the current one.
 */
const CIRCLE = {
  done: 'border-success/40 bg-success/15 text-success',
  current: 'border-transparent bg-primary text-primary-foreground ring-4 ring-primary/25',
  later: 'border-input text-muted-foreground',
}

/** The steps as numbered circles; on a narrow screen the current one is named below them. */
export function SchedulerStepIndicator({ currentStep, steps, onStepClick }: SchedulerStepIndicatorProps) {
  const t = useTranslation()
  // Found by id, not by position; without a match the line for narrow screens has no title to
  // show.
  const current = steps.find(({ id }) => id === currentStep)
  return (
    <nav aria-label={t('Steps')}>
      <ol className="flex items-center">
        {steps.map(({ id, title, isOptional }) => {
          // "Done" means only that the step comes before the current one, not that its fields were
          // checked. At step 3 of 5, steps 1 and 2 are done, 4 and 5 later.
          const otherPlace = id < currentStep ? 'done' : 'later'
          const place = id === currentStep ? 'current' : otherPlace
          // The connecting line belongs to the step it leads to: at step 3 the lines before 2 and
          // 3 are coloured, the one before 4 is not.
          return (
            <li key={id} className="flex items-center not-first:flex-auto">
              {id > 1 && (
                <span
                  className={cn(
                    'h-px min-w-2 flex-1 transition-colors md:mx-2',
                    place === 'later' ? 'bg-input' : 'bg-success/50',
                  )}
                />
              )}
              <button
                type="button"
                aria-label={t('Step {step}: {title}', { step: id, title: t(title) })}
                aria-current={place === 'current' ? 'step' : undefined}
                onClick={() => onStepClick(id)}
                className="focus-ring flex h-11 items-center gap-2.5 rounded-lg px-1.5 text-left transition-colors hover:bg-accent/50"
              >
                <span
                  className={cn(
                    'grid size-8 place-items-center rounded-full border text-sm font-semibold tabular-nums transition',
                    CIRCLE[place],
                  )}
                >
                  {place === 'done' ? <Check aria-hidden className="size-4 stroke-3" /> : id}
                </span>
                <span
                  className={cn(
                    'text-sm leading-tight font-medium max-md:hidden',
                    place === 'later' && 'text-muted-foreground',
                  )}
                >
                  {t(title)}
                  {isOptional && (
                    <span className="block text-xs font-normal text-muted-foreground">{t('Optional')}</span>
                  )}
                </span>
              </button>
            </li>
          )
        })}
      </ol>
      <p className="mt-1 text-center text-xs text-muted-foreground md:hidden">
        {[
          t('Step {currentStep} of {count}', { currentStep, count: steps.length }),
          t(current?.title ?? ''),
          current?.isOptional && t('Optional'),
        ]
          .filter(Boolean)
          .join(' · ')}
      </p>
    </nav>
  )
}
