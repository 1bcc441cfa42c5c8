import type { ContractPageSize, ContractViewField } from '@protocol/contracts/records'
import { useTranslation } from '@/lib/language/translate'
import type { PageFieldProps } from './PageField'

/** In points, of the letters in a field. */
const LETTER = { width: 6, height: 12.65 }

const widthOf = (letter: string) => (letter > '\u2E7F' ? 2 : 1)

/** Whether a field surely shows all of a text. */
function holds({ width, height }: ContractViewField, page: ContractPageSize, text: string): boolean {
  const lines = Math.max(1, Math.floor((height * page.height) / LETTER.height))
  const letters = Array.from(text).reduce((sum, letter) => sum + widthOf(letter), 0)
  return letters <= lines * Math.floor((width * page.width) / LETTER.width)
}

interface LongEntriesProps extends Pick<PageFieldProps, 'signatures'> {
  fields?: readonly ContractViewField[]
  geometry: ContractPageSize
}

/** What signers have entered on a page and its fields are too small for: the next one signs that, too. */
export function LongEntries({ fields = [], geometry, signatures = [] }: LongEntriesProps) {
  const t = useTranslation()
  const entries = fields.flatMap((field) => {
    const signature = signatures.find(({ roleId, isDraft }) => roleId === field.roleId && !isDraft)
    const text = signature?.values[field.id]
    return typeof text === 'string' && !holds(field, geometry, text) ? [{ field, text }] : []
  })
  if (entries.length === 0) return null
  return (
    <div className="mt-2 rounded-lg border bg-card p-4 text-sm">
      <p className="font-medium">{t('Entries in full')}</p>
      <dl>
        {entries.map(({ field, text }) => (
          <div key={field.id} className="mt-2">
            <dt className="text-muted-foreground">{field.label || field.type}</dt>
            <dd className="wrap-anywhere whitespace-pre-wrap">{text}</dd>
          </div>
        ))}
      </dl>
    </div>
  )
}
