import type { ContractFieldValue, ContractHostSignView } from '@protocol/contracts/records'
import { useTranslation } from '@/lib/language/translate'
import { wordsBeyondName } from '../../core/signature/wordsBeyondName'

/** What somebody has entered, in words; nothing for a drawing, and for a typed mark that says no more than their name. */
function wordsOf(value: ContractFieldValue | undefined, name = ''): string {
  if (typeof value !== 'object') return value === true ? '☑' : value || ''
  return value?.method === 'typed' ? wordsBeyondName(value.text, name) : ''
}

/**
 * What other signers have written on these copies. Signers without entries are listed, too: they
 * may have written something into their name.
 */
export const listEntries = (copies: readonly ContractHostSignView[]) =>
  copies.flatMap(({ id, fields, signatures, recipientRoleId }) =>
    signatures
      .filter(({ roleId }) => roleId !== recipientRoleId)
      .flatMap(({ roleId, legalName: name, values }) => {
        const entries = fields
          .filter((field) => field.roleId === roleId && field.type !== 'date')
          .map((field) => ({
            key: `${id} ${field.id}`,
            name,
            label: field.label,
            text: wordsOf(values[field.id], name),
          }))
          .filter(({ text }) => text)
        return entries.length > 0 ? entries : [{ key: `${id} ${roleId}`, name, label: '', text: '' }]
      }),
  )

/** One signature goes on many copies, and their signers may have written something else on each. */
export function OthersEntries({ copies }: { copies: readonly ContractHostSignView[] }) {
  const t = useTranslation()
  const entries = listEntries(copies)
  if (entries.length === 0) return null
  return (
    <section className="grid gap-1 rounded-xl border p-4">
      <h3 className="text-base font-semibold">{t('Written on the other copies')}</h3>
      <dl className="max-h-60 overflow-y-auto">
        {entries.map(({ key, name, label, text }) => (
          <div key={key} className="py-1">
            <dt className="wrap-anywhere text-muted-foreground">
              {[name, label].filter(Boolean).join(' · ')}
            </dt>
            {text && <dd className="wrap-anywhere whitespace-pre-wrap">{text}</dd>}
          </div>
        ))}
      </dl>
    </section>
  )
}
