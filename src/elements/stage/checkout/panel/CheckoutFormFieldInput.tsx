/*
 * Turns one configured field of the buyer's form into a labelled control and reports each change
 * through onAnswer. The answer is held by the parent: checkboxes report booleans, and the other
 * controls report strings.
 */
import { textOf } from '@protocol/fields'
import { Checkbox } from '@/components/ui/Checkbox'
import { Field, type FieldAttributes } from '@/components/ui/Field'
import { FIELD_CLASSES } from '@/components/ui/fieldClasses'
import { Input } from '@/components/ui/Input'
import { Textarea } from '@/components/ui/Textarea'
import { askedInputType } from '@/lib/forms/askedInputType'
import { passwordNote } from '@/lib/forms/passwordNote'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import type { CheckoutFormField } from '../../../records/selling/checkout'

/**
 * Looked up by the field's name, not its type. Names not listed here get no autocomplete hint.
 */
const AUTOFILLED = new Map([
  ['name', 'name'],
  ['email', 'email'],
  ['phone', 'tel'],
])

interface CheckoutFormFieldInputProps {
  field: CheckoutFormField
  answer: string | boolean | undefined
  /** What is wrong with the answer, for the translator. */
  fault: string | null
  onAnswer: (answer: string | boolean) => void
}

/** One field of the buyer's form. */
export function CheckoutFormFieldInput({ field, answer, fault, onAnswer }: CheckoutFormFieldInputProps) {
  const t = useTranslation()
  const { name, label, type, required, options = [] } = field
  const placeholder = field.placeholder && t(field.placeholder)

  // Handed to Field as its child, so that Field can supply the attributes that the control has to
  // carry.
  function control(attributes: FieldAttributes) {
    // Only a true answer ticks the box, so a missing answer shows as unticked. In return, any
    // state other than true is reported as false.
    if (type === 'checkbox') {
      return (
        <label className="flex items-start gap-2.5 text-sm text-muted-foreground">
          <Checkbox
            {...attributes}
            required={required}
            checked={answer === true}
            onCheckedChange={(checked) => onAnswer(checked === true)}
          />
          {placeholder}
        </label>
      )
    }
    const onChange = ({ target }: { target: { value: string } }) => onAnswer(target.value)
    // The value goes through textOf because the answer may still be undefined or a boolean, while
    // these controls need a string.
    const typed = { ...attributes, required, value: textOf(answer), onChange }
    if (type === 'textarea') return <Textarea {...typed} placeholder={placeholder} maxLength={2000} />
    if (type !== 'select')
      return (
        <Input
          {...typed}
          type={askedInputType(type)}
          placeholder={placeholder}
          autoComplete={AUTOFILLED.get(name)}
        />
      )
    // The options have no value attribute, so the answer is the option's own text. The first entry
    // answers with an empty string, which the browser treats as unfilled in a required field.
    return (
      <select {...typed} className={cn(FIELD_CLASSES, 'h-9 px-2 *:bg-popover pointer-coarse:min-h-11')}>
        <option value="">{t('Select...')}</option>
        {options.map((option) => (
          <option key={option}>{option}</option>
        ))}
      </select>
    )
  }

  return (
    <Field
      label={required ? `${t(label)} *` : t(label)}
      help={t(passwordNote(label))}
      error={fault && t(fault)}
    >
      {control}
    </Field>
  )
}
