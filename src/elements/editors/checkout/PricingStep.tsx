/*
 * Edits what is taken off a checkout's price and what is added to it: discount codes, tax and
 * shipping, plus whether the subtotal shows. No state is held here; values are read from the
 * editor's draft and changes go back through `patch` or `patchGroup`. The codes sit at the top of
 * the draft while their switch sits in `pricing`, so the two are written by different calls. A
 * section is drawn only while its switch is on, but switching it off leaves its entries in the
 * draft, and they return when it is switched on again.
 */
import { Plus } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { TextField } from '@/components/ui/TextField'
import { useTranslation } from '@/lib/language/translate'
import { askingWhereTo, type CheckoutDiscountCode, type ShippingOption } from '../../records/selling/checkout'
import { AmountField } from '../../selling/AmountField'
import { NumberField, SelectField, SettingToggleRow } from '../shared/controls'
import { EntryCard } from '../shared/EntryCard'
import { currencyOf, patchEntry, type StepProps } from './checkoutDraft'

/**
 * Starting values for an added code. The same object is appended each time, which works because
 * `patchEntry` copies an entry before changing it. The empty `code` makes `findCheckoutFault`
 * report the pricing step until something is typed, as long as discount codes are switched on.
 */
const NEW_CODE: CheckoutDiscountCode = { code: '', enabled: true, type: 'percent', value: 10, minPurchase: 0 }

/**
 * Lists the codes with their fields. Choosing another type keeps the number but caps it at 100, so
 * an amount of 250 becomes 100 percent, while 10 percent becomes an amount of 10. An emptied
 * amount is stored as 0, which `findCheckoutFault` refuses for the discount itself but not for the
 * minimum purchase. `?? 0` replaces only null and undefined, so a NaN stays in the draft for that
 * check to find.
 */
function DiscountCodes({ editor: { draft, patch } }: StepProps) {
  const t = useTranslation()
  const { discountCodes: codes } = draft
  const currency = currencyOf(draft)
  // `as const` keeps the values as the literals 'percent' and 'fixed' instead of plain strings, so
  // that the chosen one fits the `type` of a code.
  const types = [
    { value: 'percent', label: t('Percent off') },
    { value: 'fixed', label: t('Amount off') },
  ] as const
  return (
    <>
      {codes.map(({ code, enabled, type, value, minPurchase }, index) => {
        // Builds the new list from the `codes` of this render. Two calls in one handler would both
        // start from the same list and the later would undo the earlier, so fields that change
        // together, such as type and value, must go into one call.
        const set = (fields: Partial<CheckoutDiscountCode>) =>
          patch({ discountCodes: patchEntry(codes, index, fields) })
        // The position is the key because the code can't be: it changes with each keystroke, which
        // would remount the card and take the focus out of the field, and two new codes are both
        // empty.
        return (
          <EntryCard
            key={index}
            entries={codes}
            index={index}
            title={code || t('Discount code')}
            onChange={(discountCodes) => patch({ discountCodes })}
          >
            <div className="grid grid-cols-2 gap-4">
              <TextField
                label={t('Code')}
                placeholder="LIVE20"
                maxLength={40}
                value={code}
                onChange={(typed) => set({ code: typed.toUpperCase() })}
              />
              <AmountField
                label={t('Minimum purchase')}
                currency={currency}
                value={minPurchase}
                onChange={(least) => set({ minPurchase: least ?? 0 })}
              />
              <SelectField
                label={t('Type')}
                options={types}
                value={type}
                onChange={(chosen) => set({ type: chosen, value: Math.min(value, 100) })}
              />
              {type === 'percent' ? (
                <NumberField
                  label={t('Discount')}
                  unit="%"
                  min={0}
                  max={100}
                  step={0.01}
                  value={value}
                  onChange={(percent) => set({ value: percent })}
                />
              ) : (
                <AmountField
                  label={t('Discount')}
                  currency={currency}
                  value={value}
                  onChange={(amount) => set({ value: amount ?? 0 })}
                />
              )}
            </div>
            <SettingToggleRow
              label={t('Active')}
              checked={enabled}
              onCheckedChange={(isOn) => set({ enabled: isOn })}
            />
          </EntryCard>
        )
      })}
      <Button
        variant="outline"
        className="mb-2 self-start"
        onClick={() => patch({ discountCodes: [...codes, NEW_CODE] })}
      >
        <Plus aria-hidden /> {t('Add code')}
      </Button>
    </>
  )
}

/**
 * Lists the shipping options, which unlike the discount codes are part of the `pricing` group. A
 * new option has an empty name, which `findCheckoutFault` refuses while shipping is charged; a
 * price of 0 is accepted.
 */
function ShippingOptions({ editor: { draft, patchGroup } }: StepProps) {
  const t = useTranslation()
  const { shippingOptions: options } = draft.pricing
  // Takes the complete list, so `EntryCard` can use it directly as its `onChange`, while a change
  // to one field has to go through `patchEntry` first.
  const setAll = (shippingOptions: ShippingOption[]) => patchGroup('pricing', { shippingOptions })
  // The generated `id` is the key, so a card keeps its identity while its name is edited or its
  // place in the list changes.
  return (
    <>
      {options.map(({ id, name, price }, index) => (
        <EntryCard key={id} entries={options} index={index} title={name || t('Shipping')} onChange={setAll}>
          <div className="grid grid-cols-2 gap-4">
            <TextField
              label={t('Name')}
              placeholder={t('Standard')}
              value={name}
              onChange={(typed) => setAll(patchEntry(options, index, { name: typed }))}
            />
            <AmountField
              label={t('Price')}
              currency={currencyOf(draft)}
              value={price}
              onChange={(amount) => setAll(patchEntry(options, index, { price: amount ?? 0 }))}
            />
          </div>
        </EntryCard>
      ))}
      <Button
        variant="outline"
        className="mb-2 self-start"
        onClick={() => setAll([...options, { id: `shipping_${Date.now()}`, name: '', price: 0 }])}
      >
        <Plus aria-hidden /> {t('Add shipping option')}
      </Button>
    </>
  )
}

/** What is taken off the price, and what is added to it. */
export function PricingStep({ editor }: StepProps) {
  const t = useTranslation()
  // `patchGroup` changes fields within `pricing`; `patch` is needed where a change reaches other
  // parts of the draft.
  const { draft, patch, patchGroup } = editor
  const { pricing } = draft
  // The shipping switch is the one that goes through `askingWhereTo`, with a draft that already
  // holds the new setting. Charging for shipping can add an address field to the buyer's form, and
  // switching it off can take that field away again, so `formFields` has to change together with
  // `pricing`. Writing `shippingEnabled` with `patchGroup` would leave the form as it was.
  return (
    <div className="flex flex-col gap-3">
      <SettingToggleRow
        label={t('Discount codes')}
        description={t('Buyers never see your codes until you share them.')}
        checked={pricing.discountCodesEnabled}
        onCheckedChange={(discountCodesEnabled) => patchGroup('pricing', { discountCodesEnabled })}
      />
      {pricing.discountCodesEnabled && <DiscountCodes editor={editor} />}
      <SettingToggleRow
        label={t('Charge tax')}
        description={t('Added to the products after the discount.')}
        checked={pricing.taxEnabled}
        onCheckedChange={(taxEnabled) => patchGroup('pricing', { taxEnabled })}
      />
      {pricing.taxEnabled && (
        <div className="mb-2 grid grid-cols-2 gap-4">
          <TextField
            label={t('Tax label')}
            value={pricing.taxLabel}
            onChange={(taxLabel) => patchGroup('pricing', { taxLabel })}
          />
          <NumberField
            label={t('Tax rate')}
            unit="%"
            min={0}
            max={100}
            step={0.01}
            value={pricing.taxRate}
            onChange={(taxRate) => patchGroup('pricing', { taxRate })}
          />
        </div>
      )}
      <SettingToggleRow
        label={t('Charge shipping')}
        checked={pricing.shippingEnabled}
        onCheckedChange={(shippingEnabled) =>
          patch(askingWhereTo({ ...draft, pricing: { ...pricing, shippingEnabled } }))
        }
      />
      {pricing.shippingEnabled && <ShippingOptions editor={editor} />}
      <SettingToggleRow
        label={t('Show the subtotal')}
        checked={pricing.subtotalEnabled}
        onCheckedChange={(subtotalEnabled) => patchGroup('pricing', { subtotalEnabled })}
      />
    </div>
  )
}
