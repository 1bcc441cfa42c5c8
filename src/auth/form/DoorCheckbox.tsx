import { useId, type ReactNode } from 'react'
import { Checkbox } from '@/components/ui/Checkbox'
import { Label } from '@/components/ui/Label'

export interface DoorCheckboxProps {
  isChecked: boolean
  onChange: (isChecked: boolean) => void
  isDisabled?: boolean
  isInvalid?: boolean
  children: ReactNode
}

/** A box to tick, with its sentence beside it. */
export function DoorCheckbox({ isChecked, onChange, isDisabled, isInvalid, children }: DoorCheckboxProps) {
  const id = useId()
  return (
    <div className="flex items-start gap-2.5">
      <Checkbox
        id={id}
        className="mt-px"
        checked={isChecked}
        disabled={isDisabled}
        aria-invalid={isInvalid || undefined}
        onCheckedChange={(checked) => onChange(checked === true)}
      />
      <Label htmlFor={id} className="leading-snug font-normal text-foreground/90">
        {children}
      </Label>
    </div>
  )
}
