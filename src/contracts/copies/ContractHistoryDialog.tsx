/*
 * Shows the superseded revisions of a contract copy page by page and downloads the PDF of a chosen
 * one. Two requests feed the dialog: the paged read of the history and the download. They share
 * one alert, one waiting line and one busy flag, which disables the loading and download buttons
 * while either runs. A failure that ends the flow takes the list away and leaves only closing.
 */
import { Download } from 'lucide-react'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { contractPdfFileName } from '@protocol/contracts/contractPdfFileName'
import type { ContractHistoryItem } from '@protocol/contracts/records'
import { capitalize } from '@protocol/fields'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { text, useTranslation } from '@/lib/language/translate'
import { downloadBlob } from '@/lib/platform/downloadBlob'
import { ContractDialog } from '../core/dialog/ContractDialog'
import { describeContractFailure } from '../core/messages/describeContractFailure'
import { fullDate } from '../library/list/LibraryDate'
import { WaitingLine, Wording } from './dialogParts'
import type { CopyDialogProps } from './sentCopy'
import { useDialogRequest } from './useDialogRequest'
import { usePagedRead } from './usePagedRead'

/**
 * `children` is the download button. It appears only if at least one signature was collected
 * before the revision closed.
 */
function ClosedRevision(props: { item: ContractHistoryItem; takesFocus: boolean; children: ReactNode }) {
  const { revision, closedAt, change, order, amendments, signed } = props.item
  const t = useTranslation()
  // The heading has `tabIndex={-1}`, so code can focus it without adding a stop to the tab order.
  const heading = useRef<HTMLHeadingElement>(null)
  // Runs when the section mounts, so loading a further page moves the focus to that page's first
  // revision. The button that asked for the page cannot be relied on to keep the focus: it is
  // disabled during loading and disappears after the last page. Revisions of the first page take
  // no focus.
  useEffect(() => {
    if (props.takesFocus) heading.current?.focus()
  }, [props.takesFocus])
  return (
    <section aria-label={t('Revision {revision}', { revision })} className="grid gap-3 rounded-xl border p-4">
      <div className="grid gap-0.5 text-muted-foreground">
        <h3 ref={heading} tabIndex={-1} className="font-semibold text-foreground outline-none">
          {t('Revision {revision}, superseded', { revision })}
        </h3>
        <p>
          {t('Closed {date}.', { date: fullDate(closedAt) })} {t(capitalize(change))}.
        </p>
        <p>{t('Signing order: {value}', { value: order.join(', ') })}</p>
      </div>
      <Wording heading={t('Amendments')}>{amendments || t('No amendments.')}</Wording>
      <div className="grid gap-1">
        <h4 className="text-xs font-medium text-muted-foreground">
          {t('Signatures collected before this revision closed')}
        </h4>
        {signed.length === 0 && <p>{t('No signatures were collected.')}</p>}
        {signed.map(({ roleId, name, legalName, signedAt }) => (
          <p key={roleId} className="wrap-anywhere">
            {t('{name}, signed as {legalName}, {date}', { name, legalName, date: fullDate(signedAt) })}
          </p>
        ))}
      </div>
      {signed.length > 0 && props.children}
    </section>
  )
}

/** The revisions that edits and amendments have closed, each with what had been signed by then. */
export function ContractHistoryDialog({ copy: { id, revision, title }, api, onClose }: CopyDialogProps) {
  const t = useTranslation()
  // The key repeats the id and current revision that the request sends, so the two have to be
  // changed together.
  const history = usePagedRead(['contract-history', id, revision], (cursor: number | undefined, signal) =>
    api.getCopyHistory(id, revision, { cursor }, { signal }),
  )
  const download = useDialogRequest(text('The PDF could not be downloaded. Try again.'))
  // The superseded revision whose PDF was asked for last. It is not reset when the download ends,
  // so it means something only together with `isDownloading`.
  const [wanted, setWanted] = useState(0)
  // There is room for one alert: a failed read hides the failure of a download.
  const failure = history.errorCode
    ? describeContractFailure(history.errorCode, text('The history could not be loaded. Try again.'))
    : download.failure
  const isDownloading = download.state.at === 'running'
  const isBusy = isDownloading || history.isLoading
  // This applies to a failed download as well: if its failure ends the flow, revisions that were
  // read without trouble are hidden too.
  const pages = failure?.endsFlow ? [] : history.pages

  // `closed` is the superseded revision, `revision` the current one, and the request needs both.
  // For a copy now at revision 4, saving revision 2 asks with 4 and 2 and puts "SUPERSEDED
  // REVISION 2" into the file name.
  function save(closed: number) {
    setWanted(closed)
    download.send(async (signal) => {
      const pdf = await api.downloadHistoryCopyPdf(id, revision, closed, { signal })
      // A PDF that arrives after the request was aborted is dropped instead of being saved.
      if (!signal.aborted) downloadBlob(pdf, contractPdfFileName(title, `SUPERSEDED REVISION ${closed}`))
    })
  }
  const loadButton = (label: string, load: () => void) => (
    <Button
      variant="outline"
      disabled={isBusy}
      onClick={() => {
        // Without this, the alert of an earlier download would still stand there after the list
        // has loaded well.
        download.clearFailure()
        load()
      }}
    >
      {label}
    </Button>
  )
  const footer = (
    <>
      {!failure?.endsFlow && history.hasMore && loadButton(t('Load more history'), history.loadMore)}
      {!failure?.endsFlow && loadButton(t('Refresh history'), history.reload)}
      <Button onClick={onClose}>{t('Close')}</Button>
    </>
  )
  // "No earlier revisions." needs a first page that was read and is empty. While there is no page
  // at all, as after a failure that ends the flow, the dialog makes no such claim.
  return (
    <ContractDialog
      title={t('Contract history')}
      description={t(
        '{title}. Current revision {revision}. These earlier revisions are superseded and cannot be signed.',
        { title, revision },
      )}
      className="max-w-2xl"
      footer={footer}
      onDismiss={onClose}
    >
      <div className="grid grid-cols-1 gap-4">
        {pages.flatMap(({ items }, page) =>
          items.map((item, index) => (
            <ClosedRevision key={item.revision} item={item} takesFocus={page > 0 && index === 0}>
              <Button
                variant="outline"
                size="sm"
                wrap
                className="justify-self-start"
                disabled={isBusy}
                onClick={() => save(item.revision)}
              >
                <Download aria-hidden />
                {isDownloading && wanted === item.revision
                  ? t('Preparing PDF...')
                  : t('Download superseded revision {revision} PDF', { revision: item.revision })}
              </Button>
            </ClosedRevision>
          )),
        )}
        {isBusy && (
          <WaitingLine>
            {isDownloading
              ? t('Preparing superseded revision {revision} PDF...', { revision: wanted })
              : t('Loading history...')}
          </WaitingLine>
        )}
        {failure && <Alert>{t(failure.sentence)}</Alert>}
        {pages[0]?.items.length === 0 && (
          <p className="text-muted-foreground">{t('No earlier revisions.')}</p>
        )}
      </div>
    </ContractDialog>
  )
}
