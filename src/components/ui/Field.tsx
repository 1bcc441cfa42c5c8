import { useId, type ReactNode } from 'react'
import { cn } from '@/lib/look/classNames'
import { FieldErrorText } from './FieldErrorText'
import { Label } from './Label'

/** What ties a control to its label, help and error. */
export interface FieldAttributes {
  id: string
  'aria-describedby': string | undefined
  'aria-invalid': boolean
}

export interface FieldProps {
  label: ReactNode
  /** Stands under the control until there is an error. */
  help?: ReactNode
  /** What is wrong, in words; it also gives the control the looks of a wrong one. */
  error?: ReactNode
  className?: string
  children: (attributes: FieldAttributes) => ReactNode
}

/** A control in a form: its label above, help or the error under it. */
export function Field({ label, help, error, className, children }: FieldProps) {
  const id = useId()
  const noteId = `${id}-note`
  return (
    <div className={cn('flex min-w-0 flex-col gap-2', className)}>
      <Label htmlFor={id}>{label}</Label>
      {children({
        id,
        'aria-describedby': error || help ? noteId : undefined,
        'aria-invalid': Boolean(error),
      })}
      {error ? (
        <FieldErrorText id={noteId}>{error}</FieldErrorText>
      ) : (
        help && (
          <p id={noteId} className="text-xs text-muted-foreground">
            {help}
          </p>
        )
      )}
    </div>
  )
}
