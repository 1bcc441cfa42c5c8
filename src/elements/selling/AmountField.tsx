import { useState } from 'react'
import { Field, type FieldProps } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { text, useTranslation } from '@/lib/language/translate'
import { currencySymbolOf, formatAmountForInput, parsePrice } from '@/lib/money'

/** Why a form with such a field can't be saved. */
export const UNREADABLE_AMOUNT = text('Correct the amount that is marked.')

interface AmountFieldProps extends Omit<FieldProps, 'children'> {
  /** In major units; 0 and null show as an empty field, NaN as one with an amount that nobody can read. */
  value: number | null
  currency: string
  placeholder?: string
  disabled?: boolean
  /** Gets null for an empty field, and NaN for a text that is no amount: a form must not be saved with one. */
  onChange: (value: number | null) => void
}

/**
 * A price behind the sign of its currency. The typed text stays until the field is left or gets
 * another amount: nobody may bid more than they read. It isn't a number field, since many browsers
 * drop the comma of "150,50" there, which makes a bid a hundred times as high.
 */
export function AmountField({
  value,
  currency,
  placeholder = '0.00',
  disabled,
  onChange,
  error,
  ...labeled
}: AmountFieldProps) {
  const t = useTranslation()
  const [typed, setTyped] = useState<string | null>(null)
  const symbol = currencySymbolOf(currency)
  const typedAmount = parsePrice(typed ?? '', currency)
  const isNoAmount = Number.isNaN(typed === null ? value : typedAmount)
  const isCurrent = isNoAmount || (typedAmount ?? 0) === (value ?? 0)
  const fault =
    isNoAmount && t('Enter an amount like {example}.', { example: formatAmountForInput(1250, currency) })
  return (
    <Field {...labeled} error={fault || error}>
      {(field) => (
        <div className="relative">
          <span
            aria-hidden
            className="pointer-events-none absolute inset-y-0 left-3 flex items-center text-sm text-muted-foreground"
          >
            {symbol}
          </span>
          <Input
            {...field}
            inputMode="decimal"
            autoComplete="off"
            placeholder={placeholder}
            disabled={disabled}
            className="tabular-nums"
            style={{ paddingLeft: `calc(1.125rem + ${symbol.length}ch)` }}
            value={typed !== null && isCurrent ? typed : value || ''}
            onBlur={() => !isNoAmount && setTyped(null)}
            onChange={({ target }) => {
              setTyped(target.value)
              onChange(parsePrice(target.value, currency))
            }}
          />
        </div>
      )}
    </Field>
  )
}
