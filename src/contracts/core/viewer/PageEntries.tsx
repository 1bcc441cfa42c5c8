import type { ContractViewField } from '@protocol/contracts/records'
import { useTranslation } from '@/lib/language/translate'
import type { PageFieldProps } from './PageField'

interface PageEntriesProps extends Pick<PageFieldProps, 'signatures'> {
  fields?: readonly ContractViewField[]
}

/**
 * What signers have written and ticked on a page, as the record in the signed PDF names it: the next one signs that, too,
 * and in its field it may be cut off, tiny, or blue on dark paper.
 */
export function PageEntries({ fields = [], signatures = [] }: PageEntriesProps) {
  const t = useTranslation()
  const entries = fields.flatMap((field) => {
    const signature = signatures.find(({ roleId, isDraft }) => roleId === field.roleId && !isDraft)
    const value = signature?.values[field.id]
    const entry = value === true ? '☑' : value
    return typeof entry === 'string' && field.type !== 'date' ? [{ field, entry }] : []
  })
  if (entries.length === 0) return null
  return (
    <div className="mt-2 rounded-lg border bg-card p-4 text-sm">
      <p className="font-medium">{t('Entries in full')}</p>
      <dl>
        {entries.map(({ field, entry }) => (
          <div key={field.id} className="mt-2">
            <dt className="text-muted-foreground">{field.label || field.type}</dt>
            <dd className="wrap-anywhere whitespace-pre-wrap">{entry}</dd>
          </div>
        ))}
      </dl>
    </div>
  )
}
