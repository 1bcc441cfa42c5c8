import { useEffect, useState } from 'react'
import { useTranslation } from '@/lib/language/translate'
import type { HostSignCopy } from '../hostSignAttempt'
import type { HostSignApi } from '../signCopies'

type ViewReader = Pick<HostSignApi, 'getHostSignView'>

/** What signers have written on these copies. One that cannot be read is left out; it cannot be signed either. */
export async function readEntries(api: ViewReader, copies: readonly HostSignCopy[], signal?: AbortSignal) {
  const views = await Promise.allSettled(copies.map(({ id }) => api.getHostSignView(id, { signal })))
  return views
    .flatMap((view) => (view.status === 'fulfilled' ? view.value : []))
    .flatMap(({ id, fields, signatures, recipientRoleId }) =>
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
}

interface OthersEntriesProps {
  api: ViewReader
  /** Those that are signed along with the one that is shown. */
  copies: readonly HostSignCopy[]
}

/** One signature goes on many copies, and their signers may have written something else on each. */
export function OthersEntries(props: OthersEntriesProps) {
  const t = useTranslation()
  const [{ api, copies }] = useState(props)
  const [entries, setEntries] = useState<Awaited<ReturnType<typeof readEntries>>>([])
  useEffect(() => {
    const life = new AbortController()
    void readEntries(api, copies, life.signal).then((read) => life.signal.aborted || setEntries(read))
    return () => life.abort()
  }, [api, copies])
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
