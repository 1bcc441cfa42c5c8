/*
 * Supplies the labeled controls from which the element editors build their forms. The values come
 * from the parent and go back through a change handler, so a control shows a new value once the
 * parent passes it down. The one exception is the number field, which also holds the raw text
 * while someone types. Simple controls adapt shared UI parts to one common set of props, and the
 * larger ones here are built from the smaller: a card group from option cards, a color field from
 * the swatch and a text input.
 */
import type { LucideIcon } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { ChoiceField } from '@/components/ui/ChoiceField'
import { Field, type FieldProps } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { Slider } from '@/components/ui/Slider'
import { SwitchRow } from '@/components/ui/SwitchRow'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'

type Labeled = Omit<FieldProps, 'children'>

/** A group of controls under a heading. */
export function EditorSection({
  title,
  description,
  action,
  children,
}: {
  title: string
  description?: string
  action?: ReactNode
  children: ReactNode
}) {
  return (
    <section className="flex min-w-0 flex-col gap-4">
      <header className="flex items-center justify-between gap-3">
        <div>
          <h3 className="text-sm font-semibold">{title}</h3>
          {description && <p className="mt-0.5 text-xs text-muted-foreground">{description}</p>}
        </div>
        {action}
      </header>
      {children}
    </section>
  )
}

/**
 * Shared by the number field and the slider. Missing bounds leave the number field unlimited on
 * that side.
 */
interface Range {
  value: number
  min?: number
  max?: number
  step?: number
  unit?: string
  disabled?: boolean
  onChange: (value: number) => void
}

/** A labeled number. What is typed stays in the field until it is left; the caller only gets numbers within the bounds. */
export function NumberField({
  label,
  help,
  error,
  className,
  value,
  unit,
  onChange,
  ...input
}: Labeled & Range) {
  // Null means that nobody is typing and `value` is shown. Without this text, a half-typed "8,"
  // would at once be redrawn as 8 and the decimals could not be entered.
  const [typed, setTyped] = useState<string | null>(null)
  // Many browsers drop the comma of "8,1" in a number field, and the tax is ten times as high.
  const hasDecimals = (input.step ?? 1) < 1
  // Runs on each keystroke. "8,1" becomes 8.1 and "19 %" becomes 19; an empty field or text that
  // makes no number counts as 0.
  const take = (entry: string) => {
    setTyped(entry)
    // People type the unit too ("19 %"), since it stands beside the field.
    const number = Number(entry.replace(/[^\d.,-]/g, '').replace(',', '.')) || 0
    // With a `max` of 100, typing 150 reports 100 while the field still shows 150 until it is
    // left. With a `min` of 1, an emptied field reports 1. Nothing is rounded to `step`.
    onChange(Math.min(input.max ?? Infinity, Math.max(input.min ?? -Infinity, number)))
  }
  return (
    <Field {...{ label, help, error, className }}>
      {(field) => (
        <div className="flex items-center gap-2">
          <Input
            {...field}
            {...input}
            type={hasDecimals ? 'text' : 'number'}
            inputMode="decimal"
            className="tabular-nums"
            value={typed ?? value}
            onChange={(event) => take(event.target.value)}
            onBlur={() => setTyped(null)}
          />
          {unit && <span className="shrink-0 text-sm text-muted-foreground">{unit}</span>}
        </div>
      )}
    </Field>
  )
}

/** One of the values that a list or a group of cards offers. */
export interface EditorOption<Value> {
  value: Value
  label: string
  description?: string
  icon?: LucideIcon
  disabled?: boolean
}

interface Choice<Value> {
  value: Value
  options: readonly EditorOption<Value>[]
  onChange: (value: Value) => void
}

/** A labeled list box. */
export const SelectField = <Value extends string>({
  options,
  ...field
}: Labeled & Choice<Value> & { disabled?: boolean }) => (
  <ChoiceField {...field} choices={options.map((option) => [option.value, option.label])} />
)

/**
 * The value is left out because a card only reports that it was clicked; the group knows which
 * value it stands for.
 */
interface OptionCardProps extends Omit<EditorOption<unknown>, 'value'> {
  active: boolean
  testId?: string
  onClick: () => void
}

/** A choice as a card; the chosen one is highlighted. */
export function ElementOptionCard({
  active,
  icon: Icon,
  label,
  description,
  testId,
  disabled,
  onClick,
}: OptionCardProps) {
  // `aria-pressed` tells screen readers which card is chosen and also drives the highlight, so
  // both change together.
  return (
    <button
      type="button"
      aria-pressed={active}
      data-testid={testId}
      disabled={disabled}
      onClick={onClick}
      className="group focus-ring flex min-h-11 min-w-0 items-center gap-3 rounded-xl border bg-field px-3 py-2.5 text-left transition-colors hover:bg-accent/60 disabled:pointer-events-none disabled:opacity-50 aria-pressed:border-highlight/70 aria-pressed:bg-primary/15"
    >
      {Icon && (
        <span className="grid size-9 shrink-0 place-items-center rounded-lg bg-muted text-muted-foreground transition-colors group-aria-pressed:bg-primary group-aria-pressed:text-primary-foreground">
          <Icon aria-hidden className="size-4.5" />
        </span>
      )}
      <span className="min-w-0">
        <span className="block text-sm font-semibold">{label}</span>
        {description && <span className="block text-xs text-muted-foreground">{description}</span>}
      </span>
    </button>
  )
}

/**
 * The class names are written out in full because Tailwind finds them by scanning the source;
 * names put together at run time would get no styles. Four columns start as two on a narrow
 * screen, the others as one.
 */
const CARD_COLUMNS = {
  1: '',
  2: 'sm:grid-cols-2',
  3: 'sm:grid-cols-3',
  4: 'grid-cols-2 sm:grid-cols-4',
} as const

/** Cards of which one is chosen. */
export function OptionCardGroup<Value extends string | number>({
  label,
  value,
  options,
  columns = 2,
  onChange,
}: Choice<Value> & { label: string; columns?: keyof typeof CARD_COLUMNS }) {
  // The value serves as the React key, so it must be unique within a group.
  return (
    <fieldset className="min-w-0">
      <legend className="mb-2 text-sm leading-none font-medium">{label}</legend>
      <div className={cn('grid gap-2', CARD_COLUMNS[columns])}>
        {options.map(({ value: own, ...card }) => (
          <ElementOptionCard key={own} {...card} active={own === value} onClick={() => onChange(own)} />
        ))}
      </div>
    </fieldset>
  )
}

/** The browser's picker takes only colors of six digits. */
function pickerColorOf(color: string): string {
  // Doubles each digit: "#abc" becomes "#aabbcc".
  if (/^#[\da-f]{3}$/i.test(color)) return color.replace(/[\da-f]/gi, '$&$&')
  // Cuts off what follows six digits, so "#11223380" gives "#112233". Any other text, such as
  // "red" or an unfinished "#12", starts the picker at black.
  return /^#[\da-f]{6}/i.exec(color)?.[0] ?? '#000000'
}

/** The browser's color picker as a small square. */
export function ColorSwatchInput({
  label,
  value,
  onChange,
}: {
  label: string
  value: string
  onChange: (value: string) => void
}) {
  // The real input lies invisibly over the square and takes the clicks. The square is painted with
  // the value as given, so "red" shows red although the picker opens at black.
  return (
    <label
      className="relative size-9 shrink-0 cursor-pointer rounded-lg border border-input has-focus-visible:ring-2 has-focus-visible:ring-ring pointer-coarse:size-11"
      style={{ backgroundColor: value }}
    >
      <input
        type="color"
        aria-label={label}
        value={pickerColorOf(value)}
        onChange={(event) => onChange(event.target.value)}
        className="absolute inset-0 size-full cursor-pointer opacity-0"
      />
    </label>
  )
}

/** A color, picked or typed; `onChange` gets the text as it is. */
export function ColorInputField({
  label,
  pickerLabel,
  value,
  onChange,
}: {
  label: string
  pickerLabel?: string
  value: string
  /**
   * Also called with unfinished text such as "#12" while someone types, so the parent has to
   * accept values that are not yet colors.
   */
  onChange: (value: string) => void
}) {
  const t = useTranslation()
  return (
    <Field label={label}>
      {(field) => (
        <div className="flex gap-2">
          <ColorSwatchInput
            label={pickerLabel ?? t('Pick a color: {label}', { label })}
            value={value}
            onChange={onChange}
          />
          <Input
            {...field}
            value={value}
            spellCheck={false}
            className="font-mono"
            onChange={(event) => onChange(event.target.value)}
          />
        </div>
      )}
    </Field>
  )
}

/**
 * Names its props like the other controls here; the row below passes them to `SwitchRow` as `hint`
 * and `onChange`.
 */
interface ToggleRowProps {
  label: string
  description?: string
  checked: boolean
  disabled?: boolean
  onCheckedChange: (checked: boolean) => void
}

/** A setting that is on or off. */
export const SettingToggleRow = ({ description, onCheckedChange, ...row }: ToggleRowProps) => (
  <SwitchRow
    {...row}
    hint={description}
    onChange={onCheckedChange}
    className={cn('min-h-11 rounded-xl border px-3.5 py-2.5', row.disabled && 'text-muted-foreground')}
  />
)

/** A number between two bounds, shown beside its label. */
export function SettingSliderRow({
  label,
  value,
  step = 1,
  unit = '',
  onChange,
  ...bounds
}: Range & { label: string }) {
  // The slider works with a list of values, one for each thumb, so the single number is wrapped
  // and unwrapped here. An empty list would report the present value again. `aria-valuetext` makes
  // a screen reader read the unit along with the number.
  return (
    <div className="flex flex-col gap-2">
      <div className="flex items-baseline justify-between gap-3 text-sm">
        <span className="font-medium">{label}</span>
        <span className="text-muted-foreground tabular-nums">{`${value}${unit}`}</span>
      </div>
      <Slider
        {...bounds}
        aria-label={label}
        aria-valuetext={`${value}${unit}`}
        step={step}
        value={[value]}
        onValueChange={([moved = value]) => onChange(moved)}
      />
    </div>
  )
}
