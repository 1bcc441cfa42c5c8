/*
 * Offers the saved templates in a dialog, with a search by title, and hands the chosen row to the
 * parent. It sends nothing and does not close itself: choosing, starting a new contract and
 * dismissing are all callbacks, and the parent decides what follows. The search text is its own
 * and has no link to that of the library list.
 */
import { ChevronRight } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/components/ui/Button'
import { SearchField } from '@/components/ui/SearchField'
import { type Translate, useTranslation } from '@/lib/language/translate'
import { matchesSearch } from '@/lib/matchesSearch'
import { ContractDialog } from '../../core/dialog/ContractDialog'
import { isSignerRole } from '../../core/document/roles'
import type { LibraryRow } from '../rows/libraryRows'
import { shortDate } from './LibraryDate'

interface SendPickerProps {
  rows: readonly LibraryRow[]
  /** Missing while the list is busy. */
  onChoose?: (template: LibraryRow) => void
  onNew: () => void
  onClose: () => void
}

/**
 * Counts signing roles only: three recipients of whom two sign give "2 signer roles". None at all
 * takes the plural sentence, with a count of 0.
 */
function describeTemplate(t: Translate, { recipients, updatedAt }: LibraryRow): string {
  const values = { count: recipients.filter(isSignerRole).length, date: shortDate(updatedAt) }
  return values.count === 1
    ? t('1 signer role · Updated {date}', values)
    : t('{count} signer roles · Updated {date}', values)
}

/** Asks which saved contract is to be sent. */
export function SendPicker({ rows, onChoose, onNew, onClose }: SendPickerProps) {
  const t = useTranslation()
  const [search, setSearch] = useState('')
  // All three conditions must hold, so other kinds of rows and templates that are not actionable
  // stay out. The parent passes its full list, which keeps the library's own filter from hiding a
  // template here.
  const saved = rows.filter(
    ({ kind, status, actionable }) => kind === 'template' && status === 'draft' && actionable,
  )
  // Matches the title alone; the names of signers are not searched.
  const shown = saved.filter(({ title }) => matchesSearch(search, title))
  // "New contract" depends on saved and not on shown: a search without a match does not bring it
  // up, only the lack of any template to send.
  const footer = (
    <>
      <Button variant="outline" onClick={onClose}>
        {t('Cancel')}
      </Button>
      {saved.length === 0 && <Button onClick={onNew}>{t('New contract')}</Button>}
    </>
  )
  // While onChoose is missing the entries stay in view but are disabled, and the dialog can still
  // be searched and dismissed. The empty message follows the same split as the footer, between no
  // match and nothing saved.
  return (
    <ContractDialog
      title={t('Send contract')}
      description={t('Choose a saved contract, then add recipients and send settings.')}
      footer={footer}
      onDismiss={onClose}
    >
      <SearchField placeholder={t('Find a saved contract')} value={search} onChange={setSearch} />
      <ul className="mt-4 grid grid-cols-1 gap-2 empty:hidden">
        {shown.map((row) => (
          <li key={row.uiKey}>
            <button
              type="button"
              disabled={!onChoose}
              className="focus-ring flex w-full items-center gap-3 rounded-xl border px-3.5 py-3 text-left transition-colors hover:bg-accent disabled:opacity-50"
              onClick={() => onChoose?.(row)}
            >
              <span className="grid min-w-0 flex-1">
                <span className="font-medium wrap-anywhere">{row.title}</span>
                <span className="text-xs text-muted-foreground">{describeTemplate(t, row)}</span>
              </span>
              <ChevronRight aria-hidden className="size-4 text-muted-foreground" />
            </button>
          </li>
        ))}
      </ul>
      {shown.length === 0 && (
        <p role="status" className="pt-8 pb-4 text-center text-muted-foreground">
          {saved.length > 0
            ? t('No contracts match your search.')
            : t('No saved contracts yet. Create and save a contract first.')}
        </p>
      )}
    </ContractDialog>
  )
}
