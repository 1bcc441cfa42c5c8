/*
 * Joins a Field, which gets the label, help, error and class name, with an Input that gets the
 * remaining props after those from Field.
 */
import { Field, type FieldProps } from './Field'
import { Input, type InputProps } from './Input'

export interface TextFieldProps
  extends Omit<FieldProps, 'children'>, Omit<InputProps, 'children' | 'className' | 'onChange'> {
  /**
   * Receives the text itself, not the event.
   */
  onChange?: (value: string) => void
}

/** A labeled line of text. */
export const TextField = ({ label, help, error, className, onChange, ...input }: TextFieldProps) => (
  <Field {...{ label, help, error, className }}>
    {(field) => <Input {...field} {...input} onChange={({ target }) => onChange?.(target.value)} />}
  </Field>
)
