import { useState } from 'react'
import { Field, type FieldProps } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { currencySymbolOf } from '@/lib/money'

interface AmountFieldProps extends Omit<FieldProps, 'children'> {
  /** In major units; 0 and null show as an empty field. */
  value: number | null
  currency: string
  placeholder?: string
  disabled?: boolean
  /** Gets null for a text that is no amount. */
  onChange: (value: number | null) => void
}

/** A price behind the sign of its currency. What is typed stays as it is until the field is left. */
export function AmountField({
  value,
  currency,
  placeholder = '0.00',
  disabled,
  onChange,
  ...labelled
}: AmountFieldProps) {
  const [typed, setTyped] = useState<string | null>(null)
  const symbol = currencySymbolOf(currency)
  return (
    <Field {...labelled}>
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
            type="number"
            inputMode="decimal"
            min={0}
            step={0.01}
            placeholder={placeholder}
            disabled={disabled}
            className="tabular-nums"
            style={{ paddingLeft: `calc(1.125rem + ${symbol.length}ch)` }}
            value={typed ?? (value || '')}
            onBlur={() => setTyped(null)}
            onChange={({ target }) => {
              setTyped(target.value)
              onChange(Number.isFinite(target.valueAsNumber) ? Math.max(0, target.valueAsNumber) : null)
            }}
          />
        </div>
      )}
    </Field>
  )
}
