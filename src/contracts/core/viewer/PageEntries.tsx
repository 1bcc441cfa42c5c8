import type { ContractViewField } from '@protocol/contracts/records'
import { isRecord, textOf } from '@protocol/fields'
import { useTranslation } from '@/lib/language/translate'
import { wordsBeyondName } from '../signature/wordsBeyondName'
import type { PageFieldProps } from './PageField'

interface PageEntriesProps extends Pick<PageFieldProps, 'signatures'> {
  fields?: readonly ContractViewField[]
}

/** The signed PDF's record lists these fields by the host's label, even when left empty. */
const isAskedFor = ({ type, label }: ContractViewField) =>
  ['text', 'email', 'checkbox'].includes(type) && label !== ''

/**
 * What signers have written, ticked and left empty on a page, as the record in the signed PDF lists
 * it. The next signer signs these entries too, and in its field an entry may be cut off, tiny, or
 * blue on dark paper. The legal names stand in no field at all.
 */
export function PageEntries({ fields = [], signatures = [] }: PageEntriesProps) {
  const t = useTranslation()
  const entries = signatures
    .filter(({ isDraft }) => !isDraft)
    .flatMap(({ roleId, legalName, values }) => {
      const own = fields.filter((field) => field.roleId === roleId && field.type !== 'date')
      const named = own.find(({ type }) => type === 'signature')
      return [
        ...(named
          ? [{ id: roleId, label: t('Legal name'), entry: legalName, isLeftEmpty: false, legalName }]
          : []),
        ...own.map((field) => ({
          id: field.id,
          label: field.label || field.type,
          entry: values[field.id],
          isLeftEmpty: !values[field.id] && isAskedFor(field),
          legalName,
        })),
      ]
    })
    .map(({ entry, legalName, ...one }) => {
      // The signed PDF doesn't use the host's labels for signatures.
      if (isRecord(entry))
        return { ...one, label: t('Signature'), written: wordsBeyondName(entry.text, legalName) }
      return { ...one, written: entry === true ? '☑' : textOf(entry) }
    })
    .filter(({ written, isLeftEmpty }) => written || isLeftEmpty)
  if (entries.length === 0) return null
  return (
    <div className="mt-2 rounded-lg border bg-card p-4 text-sm">
      <p className="font-medium">{t('Entries in full')}</p>
      <dl>
        {entries.map(({ id, label, written, isLeftEmpty }) => (
          <div key={id} className="mt-2">
            <dt className="text-muted-foreground">{label}</dt>
            <dd className="wrap-anywhere whitespace-pre-wrap">
              {isLeftEmpty ? <i>{t('Left empty')}</i> : written}
            </dd>
          </div>
        ))}
      </dl>
    </div>
  )
}
