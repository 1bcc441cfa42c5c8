import { type FormEvent, useState } from 'react'
import type { AffiliateRecord } from '@protocol/partners/affiliateAdmin'
import { percentOf } from '@protocol/partners/referrals'
import { Button } from '@/components/ui/Button'
import { TextField } from '@/components/ui/TextField'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { parseDecimal } from '@/lib/money'
import { AdminSection } from '../../kit/cards'
import { affiliatesApi } from '../affiliatesApi'
import { useAffiliateChange } from '../useAffiliateChange'

const OUT_OF_RANGE = text('Enter a commission percent from 0 to 100.')

/** The rate that a typed percent stands for: null for no override, undefined when it is no percent. */
function readRate(typed: string): number | null | undefined {
  if (!typed.trim()) return null
  const percent = parseDecimal(typed)
  return percent >= 0 && percent <= 100 ? Number((percent / 100).toFixed(4)) : undefined
}

/** Sets or clears an affiliate's own commission rate. */
export function CommissionOverride({
  affiliate: { _id, customCommissionRate: stored },
}: {
  affiliate: AffiliateRecord
}) {
  const t = useTranslation()
  const [typed, setTyped] = useState<string | null>(null)
  const [note, setNote] = useState('')
  const save = useAffiliateChange(affiliatesApi.updateAffiliate, {
    failed: t('Failed to save commission override.'),
  })
  const percent = typed ?? (typeof stored === 'number' ? String(percentOf(stored)) : '')

  async function submit(event: FormEvent<HTMLFormElement>) {
    event.preventDefault()
    const rate = readRate(percent)
    setNote(rate === undefined ? OUT_OF_RANGE : '')
    if (rate === undefined || !(await save.run(_id, { customCommissionRate: rate }))) return
    setTyped(null)
    setNote(rate === null ? text('Commission override cleared.') : text('Commission override saved.'))
  }

  return (
    <AdminSection title={t('Commission Override')}>
      <p className="-mt-2 text-sm text-muted-foreground">
        {t('Leave blank to use the default rate for this affiliate type.')}
      </p>
      <form noValidate onSubmit={(event) => void submit(event)} className="flex flex-wrap items-end gap-3">
        <TextField
          label={t('Percent override')}
          className="w-40"
          inputMode="decimal"
          placeholder={t('Default')}
          value={percent}
          onChange={setTyped}
        />
        <Button type="submit" disabled={save.isBusy}>
          {save.isBusy ? t('Saving...') : t('Save Override')}
        </Button>
        <output
          className={cn('py-2 text-sm', note && note !== OUT_OF_RANGE ? 'text-success' : 'text-destructive')}
        >
          {note ? t(note) : save.error}
        </output>
      </form>
    </AdminSection>
  )
}
