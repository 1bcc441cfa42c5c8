/**
 * Renders a labelled group of toggle buttons from a list of options. The owner holds the chosen
 * value: a click only reports an option's value through `onChange`, and the pressed look follows
 * once `value` comes back changed.
 */
interface ChoiceButtonsProps<Value> {
  label: string
  /**
   * The values double as React keys, so no two options may share one.
   */
  options: readonly { value: Value; label: string }[]
  /**
   * A value that matches no option leaves the whole group unpressed.
   */
  value: Value
  onChange: (value: Value) => void
}

/** A few buttons side by side, of which one is pressed. */
export function ChoiceButtons<Value extends string>({
  label,
  options,
  value,
  onChange,
}: ChoiceButtonsProps<Value>) {
  return (
    <fieldset aria-label={label} className="flex w-fit max-w-full min-w-0 rounded-lg bg-secondary p-0.5">
      {options.map((option) => (
        <button
          key={option.value}
          type="button"
          aria-pressed={option.value === value}
          className="focus-ring min-h-8 rounded-md px-3.5 text-sm font-medium text-muted-foreground transition-colors hover:text-foreground disabled:opacity-60 aria-pressed:bg-primary aria-pressed:text-primary-foreground pointer-coarse:min-h-10"
          onClick={() => onChange(option.value)}
        >
          {option.label}
        </button>
      ))}
    </fieldset>
  )
}
