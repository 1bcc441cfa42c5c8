import { type FormEvent, useState } from 'react'
import { type AffiliateRecord, LONGEST_REASON } from '@protocol/partners/affiliateAdmin'
import { Button } from '@/components/ui/Button'
import { ErrorText } from '@/components/ui/ErrorText'
import { Field } from '@/components/ui/Field'
import { TextField } from '@/components/ui/TextField'
import { useTranslation } from '@/lib/language/translate'
import { AdminSelect } from '../../kit/controls'
import { affiliatesApi } from '../affiliatesApi'
import { useAffiliateChange } from '../useAffiliateChange'
import { AFFILIATE_TYPE_OPTIONS } from './affiliateColumns'

/** Gives an affiliate another type; the reason goes into their history. */
export function TypeChangeForm({ affiliate, onClose }: { affiliate: AffiliateRecord; onClose: () => void }) {
  const t = useTranslation()
  const others = [...AFFILIATE_TYPE_OPTIONS].filter(([type]) => type !== affiliate.affiliateType)
  const [chosen, setChosen] = useState('')
  const [newType = ''] = others.find(([type]) => type === chosen) ?? others[0] ?? []
  const [reason, setReason] = useState('')
  const [isIncomplete, setIsIncomplete] = useState(false)
  const change = useAffiliateChange(affiliatesApi.changeAffiliateType, {
    failed: t('Failed to update affiliate type.'),
    onDone: onClose,
  })
  const message = isIncomplete ? t('Choose a type and enter an audit reason.') : change.error

  function submit(event: FormEvent) {
    event.preventDefault()
    setIsIncomplete(!reason.trim())
    if (reason.trim()) void change.run(affiliate._id, { newType, reason: reason.trim() })
  }

  return (
    <form onSubmit={submit} className="sticky left-4 flex max-w-2xl flex-wrap items-end gap-3">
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
        maxLength={LONGEST_REASON}
        value={reason}
        onChange={setReason}
      />
      <Button type="submit" disabled={change.isBusy}>
        {t('Save')}
      </Button>
      <Button type="button" variant="ghost" onClick={onClose}>
        {t('Cancel')}
      </Button>
      <ErrorText role="alert" className="w-full empty:hidden">
        {message}
      </ErrorText>
    </form>
  )
}
