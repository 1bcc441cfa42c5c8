import type { ContractHostSignView } from '@protocol/contracts/records'
import { useTranslation } from '@/lib/language/translate'

/** What signers have written on these copies. */
export const listEntries = (copies: readonly ContractHostSignView[]) =>
  copies.flatMap(({ id, fields, signatures, recipientRoleId }) =>
    signatures
      .filter(({ roleId }) => roleId !== recipientRoleId)
      .flatMap(({ legalName: name, values }) =>
        fields
          .filter(({ type }) => type === 'text')
          .flatMap((field) => {
            const text = values[field.id]
            const key = `${id} ${field.id}`
            return typeof text === 'string' && text ? [{ key, name, label: field.label, text }] : []
          }),
      ),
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
            <dt className="text-muted-foreground">{[name, label].filter(Boolean).join(' · ')}</dt>
            <dd className="wrap-anywhere whitespace-pre-wrap">{text}</dd>
          </div>
        ))}
      </dl>
    </section>
  )
}
