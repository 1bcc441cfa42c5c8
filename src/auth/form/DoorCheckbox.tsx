import { useId, type ReactNode } from 'react'
import { Checkbox } from '@/components/ui/Checkbox'
import { Label } from '@/components/ui/Label'

export interface DoorCheckboxProps {
  /** By which the form finds the box to focus it. */
  id?: string
  isChecked: boolean
  onChange: (isChecked: boolean) => void
  isDisabled?: boolean
  /** Names the text that says what is wrong with it. */
  errorId?: string
  children: ReactNode
}

/** A box to tick, with its sentence beside it. */
export function DoorCheckbox(props: DoorCheckboxProps) {
  const { isChecked, onChange, isDisabled, errorId, children } = props
  const ownId = useId()
  const id = props.id ?? ownId
  return (
    <div className="flex items-start gap-2.5">
      <Checkbox
        id={id}
        className="mt-px"
        checked={isChecked}
        disabled={isDisabled}
        aria-invalid={!!errorId || undefined}
        aria-describedby={errorId}
        onCheckedChange={(checked) => onChange(checked === true)}
      />
      <Label htmlFor={id} className="leading-snug font-normal text-foreground/90">
        {children}
      </Label>
    </div>
  )
}
