/*
 * Draws the wizard's steps as buttons and reports which one was pressed. It keeps no state: the
 * current step comes in as a number, and each step's look and icon follow from comparing its id
 * with that number. Both layouts share these results and the same button props. The wizard mounts
 * the two side by side and lets the screen width hide one.
 */
import { Check } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { CAMPAIGN_SETUP_STEPS } from './steps'

interface CampaignStepIndicatorProps {
  currentStep: number
  /**
   * Called for every step, later ones and the current one included; whether the move is allowed is
   * for the caller to decide.
   */
  onStepClick: (id: number) => void
  compact?: boolean
  className?: string
}

const LOOKS = {
  done: 'border-success/40 bg-success/12 text-success',
  current: 'border-primary-edge bg-primary text-primary-foreground',
  later: 'border-input text-muted-foreground',
}

/** The wizard's steps: round icons on a thin line, or small pills where there is little room. */
export function CampaignStepIndicator({
  currentStep,
  onStepClick,
  compact,
  className,
}: CampaignStepIndicatorProps) {
  const t = useTranslation()
  return (
    <ol className={cn('flex', compact ? 'flex-wrap gap-1.5' : 'gap-3', className)}>
      {CAMPAIGN_SETUP_STEPS.map(({ id, title, description, icon }) => {
        // At step 3, steps 1 and 2 are done, 3 is current and the rest are later. "Done" speaks of
        // position only, not of whether the fields are right.
        const [isDone, isCurrent] = [id < currentStep, id === currentStep]
        const look = isCurrent ? LOOKS.current : LOOKS[isDone ? 'done' : 'later']
        const Icon = isDone ? Check : icon
        // For the other steps aria-current is false, which React writes out as "false", the value
        // for an item that is not current.
        const press = { 'aria-current': isCurrent && ('step' as const), onClick: () => onStepClick(id) }
        return compact ? (
          <li key={id}>
            <button
              type="button"
              {...press}
              className={cn('focus-ring h-9 rounded-full border px-3 text-xs font-medium', look)}
            >
              {id}. {t(title)}
            </button>
          </li>
        ) : (
          <li key={id} className="min-w-0 flex-1">
            <button type="button" {...press} className="focus-ring w-full rounded-lg text-left">
              <span className="mb-2 flex items-center gap-3">
                <span
                  className={cn(
                    'grid size-9 place-items-center rounded-full border',
                    look,
                    isCurrent && 'ring-4 ring-primary/25',
                  )}
                >
                  <Icon aria-hidden className="size-4" />
                </span>
                {id < CAMPAIGN_SETUP_STEPS.length && (
                  <span className={cn('h-px flex-1', isDone ? 'bg-success/60' : 'bg-input')} />
                )}
              </span>
              <span className="block text-sm font-semibold">{t(title)}</span>
              <span className="block text-xs text-muted-foreground">{t(description)}</span>
            </button>
          </li>
        )
      })}
    </ol>
  )
}
