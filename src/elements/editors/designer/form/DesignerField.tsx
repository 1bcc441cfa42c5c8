/*
 * Draws the control for one field of a card's content, chosen by the field's kind. DesignerField
 * reads the value at the field's key, decides whether its error may show yet, and passes both on
 * with a change handler that adds the key again. The controls report a complete new value for
 * their field and never alter the content themselves. What they remember is only passing state,
 * such as the row just added or the seconds being typed.
 */
import { Plus, X } from 'lucide-react'
import { useId, useState, type ComponentProps } from 'react'
import { listOf, numberOf, recordOf, textOf, type AnyRecord } from '@protocol/fields'
import { Button } from '@/components/ui/Button'
import { Checkbox } from '@/components/ui/Checkbox'
import { FieldErrorText } from '@/components/ui/FieldErrorText'
import { Input } from '@/components/ui/Input'
import { TextField } from '@/components/ui/TextField'
import type { FieldError } from '@/lib/forms/fieldChecks'
import { useTranslation } from '@/lib/language/translate'
import { SelectField } from '../../shared/controls'
import { getAtPath } from '../rules/designerContent'
import type { DesignerFieldSpec, ListFieldSpec } from '../rules/designerFields'

/**
 * In seconds. Used when hiding is switched on, and when the typed text gives no number or 0.
 */
const USUAL_HIDE_AFTER_S = 5

/**
 * The value is unknown because content is a loose record; each control brings it into shape itself
 * with textOf, numberOf or listOf.
 */
interface ControlProps<Spec = DesignerFieldSpec> {
  field: Spec
  value: unknown
  error?: string
  onChange: (value: unknown) => void
}

/** Why no more can be typed; nothing while there is room. */
function useLimitNote(longest: number | undefined, ...texts: unknown[]): string | undefined {
  const t = useTranslation()
  // One full text is enough. With a longest of 80, a text of 80 characters brings the note and one
  // of 79 does not; without a longest there is never a note.
  const isFull = longest && texts.some((typed) => textOf(typed).length >= longest)
  return isFull ? t('That is as long as it can be: {count} characters.', { count: longest }) : undefined
}

/**
 * Edits a list of records through one text member of each. Every change hands a new array to
 * onChange, and a changed row is spread first so that its other members survive. Removing stops at
 * field.min and adding at field.max.
 */
function DesignerListField({ field, value, error, onChange }: ControlProps<ListFieldSpec>) {
  const t = useTranslation()
  const errorId = useId()
  const items = listOf(value).map(recordOf)
  const limitNote = useLimitNote(field.itemMax, ...items.map((item) => item[field.item]))
  // No row has place -1, so nothing takes the focus when the form opens.
  const [addedPlace, setAddedPlace] = useState(-1)
  const add = () => {
    // The length before adding is the index of the new row: with two rows it is 2, and the third
    // input mounts with autoFocus. As autoFocus acts on mounting only, later renders do not pull
    // the focus back.
    setAddedPlace(items.length)
    onChange([...items, { [field.item]: '' }])
  }
  // Rows are keyed by index, so removing one from the middle unmounts the last input while the
  // texts move up through their values. An error belongs to the whole list, but only the blank
  // rows are marked invalid by it.
  return (
    <fieldset className="flex min-w-0 flex-col gap-2" aria-describedby={error && errorId}>
      <legend className="mb-2 text-sm leading-none font-medium">{t(field.label)}</legend>
      {items.map((item, index) => (
        <div key={index} className="flex gap-1">
          <Input
            aria-label={t('{label} {number}', { label: t(field.label), number: index + 1 })}
            aria-invalid={Boolean(error) && !textOf(item[field.item]).trim()}
            // oxlint-disable-next-line jsx-a11y/no-autofocus -- only the row that was just added
            autoFocus={index === addedPlace}
            maxLength={field.itemMax}
            value={textOf(item[field.item])}
            onChange={({ target }) => onChange(items.with(index, { ...item, [field.item]: target.value }))}
          />
          <Button
            type="button"
            variant="ghost"
            size="icon"
            className="text-muted-foreground"
            aria-label={t(field.remove, { number: index + 1 })}
            disabled={items.length <= field.min}
            onClick={() => onChange(items.toSpliced(index, 1))}
          >
            <X aria-hidden />
          </Button>
        </div>
      ))}
      {items.length < field.max && (
        <Button type="button" variant="outline" size="sm" className="self-start" onClick={add}>
          <Plus aria-hidden />
          {t(field.add)}
        </Button>
      )}
      {limitNote && (
        <p role="status" className="text-xs text-muted-foreground">
          {limitNote}
        </p>
      )}
      {error && <FieldErrorText id={errorId}>{error}</FieldErrorText>}
    </fieldset>
  )
}

function ToggleField({
  label,
  isOn,
  onChange,
}: {
  label: string
  isOn: boolean
  onChange: (isOn: boolean) => void
}) {
  return (
    <label className="flex min-h-6 cursor-pointer items-center justify-between gap-3 text-sm font-medium">
      {label}
      <Checkbox checked={isOn} onCheckedChange={(checked) => onChange(checked === true)} />
    </label>
  )
}

/**
 * The content holds milliseconds and the field shows seconds, so 5000 appears as 5. Zero means
 * that the card stays, and the seconds input is then not drawn.
 */
function AutoHideField({ field, value, onChange }: ControlProps) {
  const t = useTranslation()
  const seconds = numberOf(value) / 1000
  // What is typed stays in the field until it is left, so that "5" can be replaced by "12".
  const [typed, setTyped] = useState<string | null>(null)
  // Each keystroke is saved at once, held between 1 and 60 seconds: "75" saves 60000, "-3" saves
  // 1000, and an empty field or "0" saves 5000. Since 0 is never saved from here, typing cannot
  // switch hiding off and make the input vanish. Leaving the field clears the typed text, and the
  // saved seconds show again.
  const type = (entered: string) => {
    setTyped(entered)
    onChange(Math.min(60, Math.max(1, Number.parseInt(entered, 10) || USUAL_HIDE_AFTER_S)) * 1000)
  }
  return (
    <div className="flex flex-col gap-1 rounded-xl border p-3">
      <ToggleField
        label={t(field.label)}
        isOn={seconds > 0}
        onChange={(isOn) => onChange(isOn ? USUAL_HIDE_AFTER_S * 1000 : 0)}
      />
      <p className="text-xs text-muted-foreground">{t('Automatically dismiss after a set time.')}</p>
      {seconds > 0 && (
        <label className="mt-2 flex items-center gap-2 text-sm">
          {t('Hide after')}
          <Input
            type="number"
            min={1}
            max={60}
            step={1}
            className="w-20"
            value={typed ?? seconds}
            onChange={({ target }) => type(target.value)}
            onBlur={() => setTyped(null)}
          />
          {t('seconds')}
        </label>
      )}
    </div>
  )
}

/**
 * Here max has two meanings: the largest value of a number field, but the number of characters in
 * a plain text field, which is the one without a kind. DesignerField has dealt with lists,
 * toggles, selects and auto-hide before this is reached.
 */
function inputLimits(field: DesignerFieldSpec): ComponentProps<'input'> {
  if (field.kind === 'number') return { type: 'number', min: field.min, max: field.max, step: field.step }
  if (field.kind === undefined) return { maxLength: field.max }
  return { type: 'url', inputMode: 'url', maxLength: 2048 }
}

function TypedField({ field, value, error, onChange }: ControlProps) {
  const t = useTranslation()
  const limits = inputLimits(field)
  // A number field has no maxLength and so never gets the note.
  const limitNote = useLimitNote(limits.maxLength, value)
  const label = (
    <span>
      {t(field.label)}
      {field.required && <span className="font-normal text-muted-foreground"> · {t('required')}</span>}
    </span>
  )
  // The limit note takes the place of the help text while the field is full. What is typed goes on
  // as it is reported, without being turned into a number here, so a half-typed number is not
  // rewritten under the cursor.
  return (
    <TextField
      label={label}
      help={limitNote ?? (field.help && t(field.help))}
      error={error}
      {...limits}
      placeholder={field.placeholder && t(field.placeholder)}
      value={typeof value === 'number' ? value : textOf(value)}
      onChange={onChange}
    />
  )
}

interface DesignerFieldProps {
  field: DesignerFieldSpec
  content: AnyRecord
  error?: FieldError
  /** Set after a refused save: errors then show also in fields that were never touched. */
  showError: boolean
  onChange: (key: string, value: unknown) => void
}

/** The control of one content field. */
export function DesignerField({ field, content, error, showError, onChange }: DesignerFieldProps) {
  const t = useTranslation()
  const [isTouched, setTouched] = useState(false)
  // Has to stay below the hooks, which React needs in the same order on every render. A hidden
  // field is still mounted, so it remembers that it was touched when it comes back.
  if (field.showIf?.(content) === false) return null
  const value = getAtPath(content, field.key)
  // Adding a row counts as touching the list while that row is still blank, so a list waits for a
  // refused save before it shows its error.
  const isErrorShown = showError || (isTouched && field.kind !== 'list')
  const change = (changed: unknown) => {
    setTouched(true)
    onChange(field.key, changed)
  }
  const control = {
    value,
    error: error && isErrorShown ? t(error.msg, error.vars) : undefined,
    onChange: change,
  }
  if (field.kind === 'list') return <DesignerListField field={field} {...control} />
  if (field.kind === 'autoHide') return <AutoHideField field={field} {...control} />
  if (field.kind === 'toggle')
    return <ToggleField label={t(field.label)} isOn={value === true} onChange={change} />
  if (field.kind !== 'select') return <TypedField field={field} {...control} />
  // Without a stored value the first option is shown, but it is not written to the content until
  // something is picked.
  const chosen = textOf(value) || (field.options[0] ?? '')
  // A stored value that is not among the options is added at the end, so the select can still show
  // it: options A and B with a stored C give A, B, C. The Set keeps a listed value from appearing
  // twice.
  const options = [...new Set([...field.options, chosen])].map((option) => ({ value: option, label: option }))
  return <SelectField label={t(field.label)} value={chosen} options={options} onChange={change} />
}
