import { useId } from 'react'
import { cn } from '@/lib/look/classNames'
import { Switch } from './Switch'

export interface SwitchRowProps {
  label: string
  hint?: string
  checked: boolean
  disabled?: boolean
  onChange: (isOn: boolean) => void
  className?: string
}

/** A switch at the end of its name and of what it does. */
export function SwitchRow({ label, hint, onChange, className, ...control }: SwitchRowProps) {
  const id = useId()
  return (
    <div className={cn('flex items-center justify-between gap-4', className)}>
      <div className="min-w-0">
        <label htmlFor={id} className="block text-sm font-medium">
          {label}
        </label>
        {hint && (
          <p id={`${id}-hint`} className="text-xs text-pretty text-muted-foreground">
            {hint}
          </p>
        )}
      </div>
      <Switch id={id} aria-describedby={hint && `${id}-hint`} onCheckedChange={onChange} {...control} />
    </div>
  )
}
