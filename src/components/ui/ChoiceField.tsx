/*
 * Joins a `Field` with a `ChoiceSelect`: the four named props go to the field, the rest to the
 * select, after what the field passes down.
 */
import { ChoiceSelect, type ChoiceSelectProps } from './ChoiceSelect'
import { Field, type FieldProps } from './Field'

export type ChoiceFieldProps<Value extends string> = Omit<FieldProps, 'children'> & ChoiceSelectProps<Value>

/** A labeled list to choose from. */
export const ChoiceField = <Value extends string>({
  label,
  help,
  error,
  className,
  ...select
}: ChoiceFieldProps<Value>) => (
  <Field {...{ label, help, error, className }}>{(field) => <ChoiceSelect {...field} {...select} />}</Field>
)
