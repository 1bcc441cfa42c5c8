/*
 * Turns rows of data into form controls for a brand kit. A row gives a key, a label and a kind;
 * the key is joined to the group's path, the value is read from the kit there, and a change goes
 * back through setValue with the same path. The kind picks the control and the conversion between
 * the stored value and the one shown. Colors have a field of their own, which can also be used
 * without a row.
 */
import { TriangleAlert } from 'lucide-react'
import { useId, useState } from 'react'
import { numberOf, textOf } from '@protocol/fields'
import { Badge } from '@/components/ui/Badge'
import { Input } from '@/components/ui/Input'
import { Popover, PopoverContent, PopoverTrigger } from '@/components/ui/Popover'
import { TextField } from '@/components/ui/TextField'
import {
  ColorSwatchInput,
  SelectField,
  SettingSliderRow,
  SettingToggleRow,
} from '@/elements/editors/shared/controls'
import { useTranslation } from '@/lib/language/translate'
import { type Choices, optionsOf } from '../brandChoices'
import { readTypedColor, paintable, valueAt } from './kitRules'
import type { KitForm } from './useKitForm'

/**
 * Written in lower case with six digits because the pressed state compares texts exactly: a typed
 * "#EF4444" would not mark the preset "#ef4444".
 */
const BRAND_COLOR_PRESETS =
  '#6a1fbf #a64dff #00c853 #001233 #ffffff #9ca3af #ef4444 #f59e0b #3b82f6 #10b981 #ec4899 #000000'.split(' ')

interface BrandColorFieldProps {
  label: string
  value: string
  onChange: (color: string) => void
  /**
   * Shown only while the color can be read or is still being typed; the message about an
   * unreadable color takes its place.
   */
  warning?: string
  badge?: string
}

/** A color: typed, taken from the presets, or picked freely. */
export function BrandColorField({ label, value, onChange, warning, badge }: BrandColorFieldProps) {
  const t = useTranslation()
  const id = useId()
  // True while the text field has the focus. A half-typed "#6a1f" is not a color yet, and the
  // error waits until the field is left.
  const [isTyping, setIsTyping] = useState(false)
  const isWrong = !isTyping && !readTypedColor(value)
  const note = isWrong ? t('Enter a color such as #6a1fbf.') : warning
  // Completes the text on leaving, so "ff0000" becomes "#ff0000". onChange is called only if that
  // alters the value: merely passing through the field must not count as an edit, since setting a
  // system color by hand ends its automatic mode.
  function leave() {
    setIsTyping(false)
    if (paintable(value) !== value) onChange(paintable(value))
  }
  return (
    <div className="flex min-w-0 flex-col gap-2">
      <div className="flex h-4 items-center gap-2">
        <label htmlFor={id} className="text-sm font-medium">
          {label}
        </label>
        {badge && <Badge variant="secondary">{badge}</Badge>}
      </div>
      <div className="flex gap-2">
        <Popover>
          <PopoverTrigger
            aria-label={t('Pick a color: {label}', { label })}
            className="focus-ring size-9 shrink-0 rounded-lg border border-input pointer-coarse:size-11"
            style={{ backgroundColor: paintable(value) }}
          />
          <PopoverContent align="start" className="grid w-auto grid-cols-6 gap-2 p-3">
            {BRAND_COLOR_PRESETS.map((color) => (
              <button
                key={color}
                type="button"
                aria-label={color}
                aria-pressed={color === value}
                className="focus-ring size-9 rounded-lg border border-input aria-pressed:ring-2 aria-pressed:ring-ring"
                style={{ backgroundColor: color }}
                onClick={() => onChange(color)}
              />
            ))}
            <div className="col-span-full flex items-center gap-2 border-t pt-2 text-sm">
              <ColorSwatchInput label={t('Custom color')} value={paintable(value)} onChange={onChange} />
              {t('Custom color')}
            </div>
          </PopoverContent>
        </Popover>
        <Input
          id={id}
          value={value}
          spellCheck={false}
          aria-invalid={isWrong}
          className="font-mono"
          onFocus={() => setIsTyping(true)}
          onBlur={leave}
          onChange={({ target }) => onChange(target.value)}
        />
      </div>
      {note && (
        <p role="status" className="flex gap-1.5 text-xs text-warning">
          <TriangleAlert aria-hidden className="mt-px size-3.5 shrink-0" />
          {note}
        </p>
      )}
    </div>
  )
}

/** One control of the form: the key of its value within its group, its label, and what it is. */
export type ControlRow = readonly [
  key: string,
  label: string,
  kind: 'color' | 'text' | 'switch' | 'width' | 'opacity' | Choices,
]

function Control({
  form: { kit, setValue },
  group,
  row: [key, words, kind],
}: {
  form: KitForm
  group: string
  row: ControlRow
}) {
  const t = useTranslation()
  const [label, value] = [t(words), valueAt(kit, `${group}.${key}`)]
  // The path is the same one that was read, so a row cannot show one value and change another.
  const onChange = (changed: unknown) => setValue(`${group}.${key}`, changed)
  if (kind === 'switch')
    return <SettingToggleRow label={label} checked={value === true} onCheckedChange={onChange} />
  if (kind === 'width')
    return (
      <SettingSliderRow
        label={label}
        value={numberOf(value)}
        min={1}
        max={10}
        unit=" px"
        onChange={onChange}
      />
    )
  // Stored as a fraction and shown in percent. Rounding hides floating-point remainders: 0.55
  // times 100 is slightly more than 55, and the slider gets 55. Moving it to 60 stores 0.6. The
  // lower end of 10 keeps the slider from making something invisible.
  if (kind === 'opacity')
    return (
      <SettingSliderRow
        label={label}
        value={Math.round(100 * numberOf(value))}
        min={10}
        max={100}
        step={5}
        unit=" %"
        onChange={(percent) => onChange(percent / 100)}
      />
    )
  // The kinds that are left all edit text, so they share these props, with the stored value turned
  // into text first.
  const field = { label, value: textOf(value), onChange }
  if (kind === 'color') return <BrandColorField {...field} />
  // Whatever is neither a color nor text by now is a set of choices, which is why kind can be
  // passed on as options.
  return kind === 'text' ? (
    <TextField {...field} maxLength={120} />
  ) : (
    <SelectField {...field} options={optionsOf(t, kind)} />
  )
}

export const TWO_COLUMNS = 'grid items-start gap-x-4 gap-y-5 sm:grid-cols-2'

/** The controls of one group of the kit. */
export const Controls = ({
  rows,
  ...props
}: {
  form: KitForm
  group: string
  /**
   * A key may occur only once in a list, as it also identifies the control to React.
   */
  rows: readonly ControlRow[]
}) => (
  <div className={TWO_COLUMNS}>
    {rows.map((row) => (
      <Control key={row[0]} row={row} {...props} />
    ))}
  </div>
)
