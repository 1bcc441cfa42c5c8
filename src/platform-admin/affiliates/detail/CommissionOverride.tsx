/*
 * Lets an admin give one affiliate a commission rate of their own, typed as a percent and stored
 * as a fraction. The stored rate fills the draft, readRate turns the typed text back into a rate
 * on saving, and a blank field removes the override. Errors go through the form, while success is
 * reported in a note beside the button.
 */
import { useState } from 'react'
import type { AffiliateRecord } from '@protocol/partners/affiliateAdmin'
import { percentOf } from '@protocol/partners/referrals'
import { Form } from '@/components/forms/Form'
import { useDraft } from '@/components/forms/useDraft'
import { useForm } from '@/components/forms/useForm'
import { Button } from '@/components/ui/Button'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { text, useTranslation } from '@/lib/language/translate'
import { parseDecimal } from '@/lib/money'
import { AdminSection } from '../../kit/cards'
import { affiliatesApi } from '../affiliatesApi'
import { useAffiliateRequest } from '../useAffiliateChange'

/** The rate that a typed percent stands for: null for no override, undefined when it is no percent. */
function readRate(typed: string): number | null | undefined {
  // Blank differs from 0: blank clears the override, whereas 0 is a valid rate that pays nothing.
  if (!typed.trim()) return null
  const percent = parseDecimal(typed)
  // Four decimals of the fraction keep two of the percent: 12.5 becomes 0.125, and 33.333 becomes
  // 0.3333. NaN fails both comparisons and so ends as undefined, like a number out of range.
  return percent >= 0 && percent <= 100 ? Number((percent / 100).toFixed(4)) : undefined
}

/** Sets or clears an affiliate's own commission rate. */
export function CommissionOverride({
  affiliate: { _id, customCommissionRate: stored },
}: {
  affiliate: AffiliateRecord
}) {
  const t = useTranslation()
  const form = useForm()
  // Tests for the type and not for truth, so that a stored rate of 0 is filled in as a number and
  // not mistaken for no override.
  const draft = useDraft({ percent: typeof stored === 'number' ? String(percentOf(stored)) : '' })
  const [note, setNote] = useState('')
  const update = useAffiliateRequest(affiliatesApi.updateAffiliate)

  async function save() {
    // Removes the last success note first, so that it can't stand beside an error from this
    // attempt.
    setNote('')
    const rate = readRate(draft.values.percent)
    // Only undefined stops here, with a message at the field and nothing sent. Null must pass, as
    // it is the value that clears the override.
    if (rate === undefined)
      return form.report({ field: 'percent', message: text('Enter a commission percent from 0 to 100.') })
    // The steps after this run only if the update succeeds. If it throws, the draft isn't settled
    // and no success note appears.
    await update(_id, { customCommissionRate: rate })
    draft.settle(draft.values)
    setNote(rate === null ? text('Commission override cleared.') : text('Commission override saved.'))
  }

  // The note is kept untranslated in state and translated here, so it follows a change of
  // language.
  return (
    <AdminSection title={t('Commission Override')}>
      <p className="-mt-2 text-sm text-muted-foreground">
        {t('Leave blank to use the default rate for this affiliate type.')}
      </p>
      <Form form={form} onSubmit={() => void form.run(save, text('Failed to save commission override.'))}>
        <Field label={t('Percent override')} error={form.errorOf('percent')}>
          {(field) => (
            <div className="flex flex-wrap items-center gap-3">
              <Input
                {...field}
                name="percent"
                className="w-40"
                inputMode="decimal"
                placeholder={t('Default')}
                value={draft.values.percent}
                onChange={({ target }) => draft.edit({ percent: target.value })}
              />
              <Button type="submit" disabled={form.isBusy}>
                {form.isBusy ? t('Saving...') : t('Save Override')}
              </Button>
              <output className="text-sm text-success">{t(note)}</output>
            </div>
          )}
        </Field>
      </Form>
    </AdminSection>
  )
}
