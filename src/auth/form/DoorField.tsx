import { useId, type ReactNode } from 'react'
import { FieldErrorText } from '@/components/ui/FieldErrorText'
import { Input, type InputProps } from '@/components/ui/Input'
import { Label } from '@/components/ui/Label'
import { cn } from '@/lib/look/classNames'

export interface DoorFieldProps extends InputProps {
  label: string
  name: string
  /** What is wrong with the field, in words. */
  error?: string
  hint?: ReactNode
  /** A control inside the field, at its end. */
  end?: ReactNode
}

/** A field of a door: its name above, what is wrong or worth knowing below. */
export function DoorField({ label, error, hint, end, className, id, ...props }: DoorFieldProps) {
  const ownId = useId()
  const fieldId = id ?? ownId
  const noteId = `${fieldId}-note`
  return (
    <div className="flex flex-col gap-2">
      <Label htmlFor={fieldId}>{label}</Label>
      <div className="relative">
        <Input
          id={fieldId}
          aria-invalid={!!error || undefined}
          aria-describedby={error || hint ? noteId : undefined}
          className={cn('h-11 px-3.5', end && 'pr-12', className)}
          {...props}
        />
        {end && <div className="absolute inset-y-0 right-0 flex items-center">{end}</div>}
      </div>
      {error ? (
        <FieldErrorText id={noteId} role="alert">
          {error}
        </FieldErrorText>
      ) : (
        hint && (
          <p id={noteId} className="text-xs text-muted-foreground">
            {hint}
          </p>
        )
      )}
    </div>
  )
}
