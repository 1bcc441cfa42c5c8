/*
 * Hands the label, help, error and class name to Field and everything else to the Textarea, where
 * a caller's attribute wins over the same one from Field because it is spread later.
 */
import type { ComponentProps } from 'react'
import { Field, type FieldProps } from './Field'
import { Textarea } from './Textarea'

export interface TextAreaFieldProps
  extends
    Omit<FieldProps, 'children'>,
    Omit<ComponentProps<'textarea'>, 'children' | 'className' | 'onChange'> {
  /**
   * Receives the new text itself, not the event.
   */
  onChange?: (value: string) => void
}

/** Several labeled lines of text. */
export const TextAreaField = ({
  label,
  help,
  error,
  className,
  rows = 3,
  onChange,
  ...area
}: TextAreaFieldProps) => (
  <Field {...{ label, help, error, className }}>
    {(field) => (
      <Textarea {...field} {...area} rows={rows} onChange={({ target }) => onChange?.(target.value)} />
    )}
  </Field>
)
