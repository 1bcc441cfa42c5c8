/*
 * Takes a CSV file from the user and shows how far its import has come. The chosen file is read as
 * text and handed to importMembers, which sends its rows in batches and calls back with the
 * members added and a running report. Those members go to the list through add, and the report
 * replaces the one on screen. While that runs, closing and both buttons are blocked.
 */
import { Upload } from 'lucide-react'
import { useRef, useState } from 'react'
import { useAction } from '@/components/actions/useAction'
import { useSendOnce } from '@/components/actions/useSendOnce'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { DialogFooter } from '@/components/ui/Dialog'
import { Spinner } from '@/components/ui/Spinner'
import { TitledDialog } from '@/components/ui/TitledDialog'
import { BarRow } from '@/dashboard/webinars/analytics/figures'
import { readTextFile } from '@/lib/csv/readCsv'
import { translateErrorMessage } from '@/lib/language/errorText'
import { useTranslation } from '@/lib/language/translate'
import { importMembers, type ImportReport } from './importMembers'
import { importClientMembers } from './membersApi'
import type { AddingProps } from './useMembers'

/**
 * Dividing by at least 1 keeps a file with a header and no rows at 0 percent instead of NaN. With
 * 3 of 4 rows imported the bar stands at 75.
 */
function Report({ report: { total, imported, faults } }: { report: ImportReport }) {
  const t = useTranslation()
  return (
    <>
      <div role="status">
        <BarRow
          label={t('{done} of {count} member(s) imported.', { done: imported, count: total })}
          value=""
          color="bg-success"
          percent={(100 * imported) / Math.max(1, total)}
        />
      </div>
      {faults.length > 0 && (
        <ul
          aria-label={t('Rows that were left out')}
          className="max-h-56 divide-y overflow-y-auto rounded-lg border text-sm"
        >
          {faults.map(({ line, label, message }) => (
            <li key={line} className="px-3 py-2 wrap-anywhere">
              <span className="font-medium">{t('Row {line}', { line })}</span>{' '}
              <span className="text-muted-foreground">{label}</span>
              <p className="text-xs text-warning">{translateErrorMessage(t, message)}</p>
            </li>
          ))}
        </ul>
      )}
    </>
  )
}

/** Makes members of the rows of a CSV file, and names the rows that it could not use. */
export default function ImportMembersDialog({ add, readAgain, onClose }: AddingProps) {
  const t = useTranslation()
  const sendBatch = useSendOnce('client-members', importClientMembers, readAgain)
  const chooser = useRef<HTMLInputElement>(null)
  const [report, setReport] = useState<ImportReport | null>(null)
  const { run, isBusy, error } = useAction(
    async (file: File) => {
      // Clears the report of the file before, so that a new file that fails at its header shows
      // the error alone.
      setReport(null)
      // The first callback comes before any batch is sent, with nobody added and 0 imported, so
      // the bar appears at once. If a later batch fails, the report of the batches before it stays
      // beside the error.
      await importMembers(await readTextFile(file), sendBatch, (added, progress) => {
        add(added)
        setReport(progress)
      })
    },
    { showsErrorInPlace: true },
  )
  return (
    <TitledDialog
      title={t('Import members')}
      description={t(
        'Choose a CSV file with the columns Name and Email; Phone and Notes are optional. Nobody is emailed.',
      )}
      onClose={() => !isBusy && onClose()}
    >
      {error && <Alert>{error}</Alert>}
      {report && <Report report={report} />}
      <input
        ref={chooser}
        hidden
        type="file"
        accept=".csv,text/csv"
        onChange={({ target }) => {
          // The list of files can be empty, and then nothing is run.
          const file = target.files?.[0]
          if (file) void run(file)
          // Emptied after the file is taken, because a browser fires no change event when the same
          // file is chosen twice in a row. Without this, a corrected file of the same name could
          // not be tried again.
          target.value = ''
        }}
      />
      <DialogFooter>
        <Button variant="outline" disabled={isBusy} onClick={onClose}>
          {report ? t('Done') : t('Cancel')}
        </Button>
        <Button disabled={isBusy} onClick={() => chooser.current?.click()}>
          {isBusy ? <Spinner /> : <Upload aria-hidden />}
          {t('Choose file')}
        </Button>
      </DialogFooter>
    </TitledDialog>
  )
}
