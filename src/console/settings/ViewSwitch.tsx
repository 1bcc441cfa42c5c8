/*
 * Draws a labelled group of buttons and marks the one whose id equals `value`. It keeps no state:
 * a click reports the id through `onChange`, and the pressed button changes once the parent passes
 * the new `value`.
 */
import type { ReactNode } from 'react'
import { Button } from '@/components/ui/Button'
import { cn } from '@/lib/look/classNames'

interface ViewSwitchProps<Id> {
  label: string
  value: Id
  /**
   * The ids also serve as React keys, so they must differ within one list.
   */
  choices: readonly (readonly [id: Id, label: ReactNode])[]
  onChange: (id: Id) => void
}

/** A few buttons of which one is pressed: a view, a range, a filter. */
export function ViewSwitch<Id extends string>({ label, value, choices, onChange }: ViewSwitchProps<Id>) {
  return (
    <div
      role="group"
      aria-label={label}
      className="flex w-fit max-w-full gap-0.5 overflow-x-auto rounded-lg border bg-card p-0.5"
    >
      {choices.map(([id, content]) => (
        <Button
          key={id}
          variant="ghost"
          size="sm"
          aria-pressed={id === value}
          className={cn('max-sm:px-1.5', id === value ? 'bg-accent' : 'text-muted-foreground')}
          onClick={() => onChange(id)}
        >
          {content}
        </Button>
      ))}
    </div>
  )
}
