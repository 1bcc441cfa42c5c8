/*
 * Lets the user pick a tax form type and attach the signed file. The picker keeps no state: the
 * choice comes in as a prop, and each change goes out through onChange as a whole new choice. It
 * passes on whatever file was picked, so the caller has to run isBadTaxFile before sending it.
 */
import { FileCheck, Upload } from 'lucide-react'
import { TAX_FORM_LIMIT_BYTES, type TaxFormType } from '@protocol/partners/payouts'
import type { TaxFormOnFile } from '@protocol/partners/referrals'
import { useTranslation } from '@/lib/language/translate'
import { ChoiceCards } from '../controls'
import { PAYOUT_TAX_FORMS } from '../program'

export interface TaxFormChoice {
  form: TaxFormType
  /**
   * Absent until a file is picked, and again after the form type changes.
   */
  file?: File
}

/**
 * A file of exactly the limit already counts as too large. The type is the one the browser
 * reports, so a file with an empty type is refused.
 */
export const isBadTaxFile = ({ size, type }: File): boolean =>
  size >= TAX_FORM_LIMIT_BYTES || !['application/pdf', 'image/jpeg', 'image/png'].includes(type)

export interface TaxFormPickerProps {
  choice: TaxFormChoice
  onChange: (choice: TaxFormChoice) => void
  tax?: TaxFormOnFile
}

/** Which tax form applies, and its signed file. */
export function TaxFormPicker({ choice: { form, file }, onChange, tax }: TaxFormPickerProps) {
  const t = useTranslation()
  const nameOf = (type: TaxFormType) => PAYOUT_TAX_FORMS.find(({ id }) => id === type)?.form
  // Picking the current type again is ignored, as it would send a choice without the file. A new
  // type does drop the file, and the key gives it a fresh input, because React cannot reset a file
  // input's selection. The file is required only if another type is on record: 'w9' on file and
  // 'w8ben' chosen gives true, no form on file gives false.
  return (
    <section className="flex flex-col gap-3">
      <h3 className="text-sm font-semibold">{t('2. Tax form for PayPal payouts')}</h3>
      <ChoiceCards
        label={t('Tax form type')}
        choices={PAYOUT_TAX_FORMS.map(({ id, who }) => ({ id, content: t(who) }))}
        chosen={form}
        onChoose={(id) => id !== form && onChange({ form: id })}
      />
      {tax?.uploadedAt && (
        <p className="flex items-center gap-2 text-sm">
          <FileCheck aria-hidden className="size-4 text-success" />
          {t('Tax form on file')} · {nameOf(tax.type)} · {tax.checkedAt ? t('Checked') : t('Awaiting review')}
        </p>
      )}
      <label className="relative flex cursor-pointer items-center gap-3 rounded-lg border border-dashed border-input p-3 text-sm outline-ring focus-within:outline-2 hover:bg-accent">
        <Upload aria-hidden className="size-4 shrink-0 text-muted-foreground" />
        {t('Upload your signed {form} (PDF, JPG or PNG under 10 MB)', { form: nameOf(form) })}
        <input
          key={form}
          type="file"
          required={!!tax && tax.type !== form}
          accept=".pdf,.jpg,.jpeg,.png"
          className="sr-only"
          onChange={({ target }) => onChange({ form, file: target.files?.[0] })}
        />
      </label>
      {file && <p className="text-sm font-medium wrap-anywhere">{file.name}</p>}
      {!tax?.uploadedAt && (
        <p className="text-xs text-muted-foreground">
          {t('We need this before we can send a PayPal payout.')}
        </p>
      )}
    </section>
  )
}
