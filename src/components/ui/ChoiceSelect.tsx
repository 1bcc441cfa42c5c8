import type { ReactNode } from 'react'
import {
  Select,
  SELECT_EMPTY_VALUE,
  SelectContent,
  SelectItem,
  SelectTrigger,
  type SelectTriggerProps,
  SelectValue,
} from './Select'

export interface ChoiceSelectProps<Value extends string> extends Omit<
  SelectTriggerProps,
  'value' | 'onChange'
> {
  /** If it is not among the choices, the placeholder shows. */
  value: Value
  /** An empty value may be one of them. */
  choices: readonly (readonly [value: Value, label: ReactNode])[]
  /**
   * Not called when the select itself reports an empty string; picking the empty choice arrives
   * here as one.
   */
  onChange: (value: Value) => void
  placeholder?: string
}

/** One choice out of a list. */
export function ChoiceSelect<Value extends string>({
  value,
  choices,
  onChange,
  placeholder,
  disabled,
  ...trigger
}: ChoiceSelectProps<Value>) {
  // Without this check an unlisted value would reach `Select` as if it could be chosen.
  const isListed = choices.some(([choice]) => choice === value)
  return (
    <Select
      value={isListed ? value || SELECT_EMPTY_VALUE : ''}
      disabled={disabled}
      onValueChange={(chosen) => chosen && onChange((chosen === SELECT_EMPTY_VALUE ? '' : chosen) as Value)}
    >
      <SelectTrigger {...trigger}>
        <SelectValue placeholder={placeholder} />
      </SelectTrigger>
      <SelectContent>
        {choices.map(([choice, label]) => (
          <SelectItem key={choice} value={choice || SELECT_EMPTY_VALUE}>
            {label}
          </SelectItem>
        ))}
      </SelectContent>
    </Select>
  )
}
