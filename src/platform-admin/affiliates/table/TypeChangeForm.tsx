/*
 * Shows a small form under an affiliate's row, where staff pick another type and give a reason.
 * The offered types leave out the present one, and the first of them is preselected. Saving checks
 * the reason, sends the request, waits until the console's data is marked stale and read again,
 * and then closes the form.
 */
import { useState } from 'react'
import { type AffiliateRecord, LONGEST_REASON } from '@protocol/partners/affiliateAdmin'
import { Form } from '@/components/forms/Form'
import { useForm } from '@/components/forms/useForm'
import { Button } from '@/components/ui/Button'
import { Field } from '@/components/ui/Field'
import { TextField } from '@/components/ui/TextField'
import { text, useTranslation } from '@/lib/language/translate'
import { AdminSelect } from '../../kit/controls'
import { affiliatesApi } from '../affiliatesApi'
import { useAffiliateRequest } from '../useAffiliateChange'
import { AFFILIATE_TYPE_OPTIONS } from './affiliateColumns'

/** Gives an affiliate another type; the reason goes into their history. */
export function TypeChangeForm({ affiliate, onClose }: { affiliate: AffiliateRecord; onClose: () => void }) {
  const t = useTranslation()
  const others = [...AFFILIATE_TYPE_OPTIONS].filter(([type]) => type !== affiliate.affiliateType)
  const [chosen, setChosen] = useState('')
  // Works out the selected type on each render instead of storing it. Before any choice, or when
  // the choice has become the affiliate's own type after a reload, the first remaining type
  // applies; with none left it is an empty string.
  const [newType = ''] = others.find(([type]) => type === chosen) ?? others[0] ?? []
  const form = useForm()
  const change = useAffiliateRequest(affiliatesApi.changeAffiliateType)
  async function save() {
    // Trimmed first, so a reason of spaces counts as missing and no request is sent.
    const reason = form.read('reason').trim()
    if (!reason) return form.report({ message: text('Choose a type and enter an audit reason.') })
    // A failure throws here and skips onClose, so the form stays open with what was typed, and
    // form.run receives the error.
    await change(affiliate._id, { newType, reason })
    onClose()
  }

  return (
    <Form
      form={form}
      className="sticky left-4 max-w-2xl gap-3"
      onSubmit={() => void form.run(save, text('Failed to update affiliate type.'))}
    >
      <div className="flex flex-wrap items-end gap-3">
        <Field label={t('New type')} className="grow basis-36 sm:grow-0">
          {(field) => (
            <AdminSelect
              {...field}
              value={newType}
              onChange={setChosen}
              options={others.map(([type, label]) => [type, t(label)])}
            />
          )}
        </Field>
        <TextField
          label={t('Audit reason')}
          className="grow basis-56"
          name="reason"
          maxLength={LONGEST_REASON}
        />
        <Button type="submit" disabled={form.isBusy}>
          {t('Save')}
        </Button>
        <Button type="button" variant="ghost" onClick={onClose}>
          {t('Cancel')}
        </Button>
      </div>
    </Form>
  )
}
