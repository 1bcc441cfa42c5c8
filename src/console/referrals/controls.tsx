import type { ReactNode } from 'react'
import { Badge, type BadgeProps } from '@/components/ui/Badge'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'

const STATE_LOOKS: Partial<Record<string, BadgeProps['variant']>> = {
  Available: 'success',
  Paid: 'success',
  'Paid by Orvane': 'success',
  Maturing: 'warning',
  'Awaiting Orvane': 'warning',
  'In review': 'warning',
  'Being reviewed': 'warning',
  Refunded: 'destructive',
  Rejected: 'destructive',
  Failed: 'destructive',
  'Not earned': 'outline',
}

/** The state of a payment or a payout request, given as its English text. */
export function StateChip({ state }: { state: string }) {
  const t = useTranslation()
  return (
    <Badge variant={STATE_LOOKS[state] ?? 'secondary'} data-state={state}>
      {t(state)}
    </Badge>
  )
}

interface ChoiceButtonsProps<Id> {
  label: string
  choices: readonly { id: Id; content: ReactNode }[]
  chosen: Id
  onChoose: (id: Id) => void
  className?: string
}

/** A few buttons of which one is pressed. */
export function ChoiceCards<Id extends string>({
  label,
  choices,
  chosen,
  onChoose,
  className,
}: ChoiceButtonsProps<Id>) {
  return (
    <fieldset
      aria-label={label}
      className={cn('grid min-w-0 gap-2 sm:auto-cols-fr sm:grid-flow-col', className)}
    >
      {choices.map(({ id, content }) => (
        <button
          key={id}
          type="button"
          aria-pressed={id === chosen}
          className={cn(
            'focus-ring rounded-lg border px-3 py-2 text-sm font-medium transition-colors pointer-coarse:min-h-11',
            id === chosen ? 'border-primary bg-primary/12' : 'border-input bg-field hover:bg-accent',
          )}
          onClick={() => onChoose(id)}
        >
          {content}
        </button>
      ))}
    </fieldset>
  )
}

/** A sentence in the second color, under or between cards. */
export const Note = ({ children }: { children: ReactNode }) => (
  <p className="text-sm text-pretty text-muted-foreground">{children}</p>
)

/** Stands above a table whose last columns lie beyond the edge of a phone. */
export function SwipeNote() {
  const t = useTranslation()
  return <p className="text-xs text-muted-foreground md:hidden">{t('Swipe to see all columns.')}</p>
}

/** What a list says while it has no rows. */
export const NoRows = ({ children }: { children: ReactNode }) => (
  <p className="py-8 text-center text-sm text-muted-foreground">{children}</p>
)
