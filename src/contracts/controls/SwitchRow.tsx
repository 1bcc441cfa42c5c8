/*
 * Lays out a label and an optional hint beside a switch whose on/off state the owner holds, and
 * ties both texts to the switch by id.
 */
import { useId } from 'react'
import { Switch } from '@/components/ui/Switch'

interface SwitchRowProps {
  label: string
  hint?: string
  checked: boolean
  disabled?: boolean
  onChange: (isOn: boolean) => void
}

/** A switch with what it means. */
export function SwitchRow({ label, hint, checked, disabled, onChange }: SwitchRowProps) {
  // Generated per row, so that several rows on a page do not clash; the hint's id is derived from
  // it.
  const id = useId()
  return (
    <div className="flex items-start justify-between gap-4">
      <div className="grid min-w-0 gap-1">
        <label htmlFor={id} className="text-sm font-medium">
          {label}
        </label>
        {hint && (
          <p id={`${id}-hint`} className="text-xs text-muted-foreground">
            {hint}
          </p>
        )}
      </div>
      <Switch
        id={id}
        aria-describedby={hint && `${id}-hint`}
        checked={checked}
        disabled={disabled}
        onCheckedChange={onChange}
      />
    </div>
  )
}
