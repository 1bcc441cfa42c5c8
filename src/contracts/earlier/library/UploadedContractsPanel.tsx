/*
 * Lists the uploaded contracts with a search, status filters and the dialogs to add, edit, view or
 * delete them. Records come from one hook and are converted on each render; the changes come from
 * another, which also holds the latest signer link. A single state, `opened`, decides which dialog
 * is mounted: nothing, the form, or the read-only view for a locked contract. When the filtered
 * list is empty, one component explains why.
 */
import { FileSignature, SearchX, TriangleAlert, Upload } from 'lucide-react'
import { useState } from 'react'
import { CopyButton } from '@/components/clipboard/CopyButton'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { PageHeader } from '@/components/ui/PageHeader'
import { SearchField } from '@/components/ui/SearchField'
import { translate, useTranslation } from '@/lib/language/translate'
import { openExternalLink } from '@/lib/platform/openLinks'
import { safeLink } from '@/lib/safety/safeLink'
import { toast } from '@/lib/toasts/toast'
import { ContractDetailDialog } from './ContractDetailDialog'
import { ContractFormDialog } from './ContractFormDialog'
import {
  isLocked,
  isContractFound,
  readUploadedContract,
  UPLOADED_STATUSES,
  type UploadedContract,
} from './uploadedContract'
import { UploadedContractCard } from './UploadedContractCard'
import { useContractChanges, useContractRecords } from './useUploadedContracts'

function openAddress(stored: string): void {
  // The stored address passes through `safeLink` first; one that it rejects is answered like a
  // missing file. Uses `translate`, since this is no component and cannot call the hook.
  const address = safeLink(stored)
  if (address) void openExternalLink(address)
  else toast.error(translate('No file attached to this contract.'))
}

function StatusChips({
  contracts,
  chosen,
  onChoose,
}: {
  contracts: UploadedContract[]
  chosen: string
  onChoose: (status: string) => void
}) {
  const t = useTranslation()
  // The counts come from all contracts, not from the searched ones, so they stay put while the
  // user types. A contract with an unknown status is counted under "All" alone.
  const chips = [
    { status: 'all', label: t('All · {all}', { all: contracts.length }) },
    ...[...UPLOADED_STATUSES].map(([status, { label }]) => ({
      status,
      label: `${t(label)} · ${contracts.filter((contract) => contract.status === status).length}`,
    })),
  ]
  return (
    <div className="flex flex-wrap gap-1.5">
      {chips.map(({ status, label }) => (
        <Button
          key={status}
          size="sm"
          variant="outline"
          aria-pressed={status === chosen}
          className="rounded-full tabular-nums aria-pressed:border-highlight/70 aria-pressed:bg-primary/15"
          onClick={() => onChoose(status)}
        >
          {label}
        </Button>
      ))}
    </div>
  )
}

/**
 * The link is shown for copying by hand. The text warns that a signer who arrives this way has not
 * proved the email address.
 */
function LatestLink({ link }: { link: string }) {
  const t = useTranslation()
  return (
    <div className="flex flex-wrap items-center gap-2 rounded-xl border border-highlight/30 bg-primary/10 px-4 py-3">
      <div className="min-w-40 flex-1 text-xs">
        <p className="font-semibold">{t('Latest signer link')}</p>
        <p className="truncate font-mono text-muted-foreground">{link}</p>
        <p className="text-muted-foreground">
          {t('Only the link in the email confirms the signer’s address. This copy does not.')}
        </p>
      </div>
      <CopyButton
        size="sm"
        value={link}
        label={t('Copy')}
        onOutcome={(wasCopied) => wasCopied && toast.success(t('Signer link copied.'))}
      />
      <Button size="sm" variant="outline" onClick={() => openAddress(link)}>
        {t('Open')}
      </Button>
    </div>
  )
}

function NothingToShow({
  records,
  onUpload,
}: {
  /**
   * The whole query result is passed, because the cases below need its pending state, its data and
   * its retry.
   */
  records: ReturnType<typeof useContractRecords>
  onUpload: () => void
}) {
  const t = useTranslation()
  // The order of the cases matters: while loading there is no data either, so testing for data
  // first would announce a failure too early.
  if (records.isPending) return <LoaderScene variant="panel" label={t('Loading contracts…')} />
  if (!records.data)
    return (
      <EmptyState icon={TriangleAlert} title={t('Could not load contracts.')}>
        <Button variant="outline" onClick={() => void records.refetch()}>
          {t('Try again')}
        </Button>
      </EmptyState>
    )
  // Records exist but none is visible, so the filter or the search hides them. Only a truly empty
  // list gets the invitation to upload below.
  if (records.data.length > 0)
    return (
      <EmptyState
        icon={SearchX}
        title={t('Nothing in this view')}
        message={t('Try a different filter or search term.')}
      />
    )
  return (
    <EmptyState
      icon={FileSignature}
      title={t('No contracts yet')}
      message={t(
        'Upload your first contract (PDF, JPG, or PNG) to start a searchable archive of agreements.',
      )}
    >
      <Button onClick={onUpload}>{t('Upload contract')}</Button>
    </EmptyState>
  )
}

/** The earlier kind of contract: an uploaded document with one signer, who signs by a link. */
export function UploadedContractsPanel() {
  const t = useTranslation()
  const records = useContractRecords()
  const { latestLink, sending, saving, askToDelete } = useContractChanges()
  const [search, setSearch] = useState('')
  const [status, setStatus] = useState('all')
  // Three states: null for no dialog, an empty object for a new contract, and an object with a
  // contract for an existing one.
  const [opened, setOpened] = useState<{ contract?: UploadedContract } | null>(null)
  // No data yet, or a failed read, counts as an empty list here; `NothingToShow` tells these cases
  // apart.
  const contracts = (records.data ?? []).map(readUploadedContract)
  // Both conditions must hold. The chip "all" matches since the list always contains that word,
  // while another chip matches only a contract with the same status.
  const visible = contracts.filter(
    (contract) => ['all', contract.status].includes(status) && isContractFound(contract, search),
  )
  // Yields the contract itself if it is locked, and otherwise something falsy. An opened form for
  // a new contract has no contract to test and so falls through to the form dialog.
  const locked = opened?.contract && isLocked(opened.contract) && opened.contract
  const close = () => setOpened(null)
  // While a link is being sent, every card loses its `onSendLink`, so a second one cannot be
  // started from another card. The two dialogs at the end exclude each other, and closing either
  // resets `opened`, which unmounts it and drops its form state.
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        icon={FileSignature}
        title={t('Contracts')}
        subtitle={t('Upload, send for signature, and archive contracts and agreements against your account.')}
        actions={
          <Button variant="outline" onClick={() => setOpened({})}>
            <Upload aria-hidden />
            {t('Upload contract')}
          </Button>
        }
      />
      <div>
        <h3 className="text-base font-semibold">{t('Uploaded contracts')}</h3>
        <p className="text-sm text-muted-foreground">
          {t('Contracts added with Upload contract appear here.')}
        </p>
      </div>
      <div className="flex flex-wrap items-center justify-between gap-3">
        {records.data && <StatusChips contracts={contracts} chosen={status} onChoose={setStatus} />}
        <SearchField
          className="w-full sm:w-72"
          placeholder={t('Search contracts or signers…')}
          value={search}
          onChange={setSearch}
        />
      </div>
      {latestLink && <LatestLink link={latestLink} />}
      {visible.length === 0 && <NothingToShow records={records} onUpload={() => setOpened({})} />}
      <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,18rem),1fr))] gap-3 empty:hidden">
        {visible.map((contract) => (
          <UploadedContractCard
            key={contract.id}
            contract={contract}
            onSendLink={sending.isBusy ? undefined : () => void sending.run(contract)}
            onOpenDocument={() => openAddress(contract.fileUrl)}
            onShow={() => setOpened({ contract })}
            onDelete={() => void askToDelete(contract)}
          />
        ))}
      </ul>
      {locked && (
        <ContractDetailDialog
          contract={locked}
          onOpenDocument={() => openAddress(locked.fileUrl)}
          onClose={close}
        />
      )}
      {opened && !locked && <ContractFormDialog contract={opened.contract} saving={saving} onClose={close} />}
    </div>
  )
}
