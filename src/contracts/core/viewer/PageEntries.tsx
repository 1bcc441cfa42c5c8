import type { ContractViewField } from '@protocol/contracts/records'
import { isRecord, textOf } from '@protocol/fields'
import { useTranslation } from '@/lib/language/translate'
import { wordsBeyondName } from '../signature/wordsBeyondName'
import type { PageFieldProps } from './PageField'

interface PageEntriesProps extends Pick<PageFieldProps, 'signatures'> {
  fields?: readonly ContractViewField[]
}

/**
 * What signers have written and ticked on a page, as the record in the signed PDF names it: the next one signs that, too,
 * and in its field it may be cut off, tiny, or blue on dark paper. The name that they gave stands in no field at all.
 */
export function PageEntries({ fields = [], signatures = [] }: PageEntriesProps) {
  const t = useTranslation()
  const entries = signatures
    .filter(({ isDraft }) => !isDraft)
    .flatMap(({ roleId, legalName, values }) => {
      const own = fields.filter((field) => field.roleId === roleId && field.type !== 'date')
      const named = own.find(({ type }) => type === 'signature')
      return [
        ...(named ? [{ id: roleId, label: t('Legal name'), entry: legalName, legalName }] : []),
        ...own.map(({ id, label, type }) => ({ id, label: label || type, entry: values[id], legalName })),
      ]
    })
    .flatMap(({ entry, legalName, ...one }) => {
      // The signed PDF has the host's label of no signature.
      if (isRecord(entry))
        return [{ ...one, label: t('Signature'), written: wordsBeyondName(entry.text, legalName) }]
      return [{ ...one, written: entry === true ? '☑' : textOf(entry) }]
    })
    .filter(({ written }) => written)
  if (entries.length === 0) return null
  return (
    <div className="mt-2 rounded-lg border bg-card p-4 text-sm">
      <p className="font-medium">{t('Entries in full')}</p>
      <dl>
        {entries.map(({ id, label, written }) => (
          <div key={id} className="mt-2">
            <dt className="text-muted-foreground">{label}</dt>
            <dd className="wrap-anywhere whitespace-pre-wrap">{written}</dd>
          </div>
        ))}
      </dl>
    </div>
  )
}
