import { useEffect, useMemo, useRef } from 'react'
import { PartBoundary } from '@/components/parts/PartBoundary'
import { Alert } from '@/components/ui/Alert'
import { apiClient } from '@/lib/api/apiClient'
import { type Translate, useTranslation } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { useLive } from '@/lib/live/useLive'
import { useAuth } from '@/lib/session/AuthProvider'
import { DoneLine, WaitingLine } from '../copies/dialogParts'
import { createContractSendApi, type ContractSendApi } from '../core/api/createContractSendApi'
import { ContractsWorkspace } from '../library/ContractsWorkspace'
import type { LiveContractsClient } from '../live/client/createLiveContractsClient'
import type { LiveLaunch } from '../live/launch/LiveContractLaunch'
import { contractHostOf } from './contractHost'
import type { ManagerPanel, SendReceipt, Work } from './ManagerPanel'
import type { CreateAssetFolder } from './openContracts'
import type { ContractsAccount } from './useContractsAccount'

const LiveContractLaunch = lazyPage(async () => ({
  default: (await import('../live/launch/LiveContractLaunch')).LiveContractLaunch,
}))
const ContractBatchSendPanel = lazyPage(async () => ({
  default: (await import('../sending/ContractBatchSendPanel')).ContractBatchSendPanel,
}))

const NO_CONTRACTS: readonly unknown[] = []
const createElementFolder: CreateAssetFolder = (folder) => apiClient.entities.ElementFolder.create(folder)

function createLockedSendApi({ session, manager }: ContractsAccount, panel: ManagerPanel) {
  const api = createContractSendApi(session)
  const locked: Partial<ContractSendApi> = {
    sendEmailDraft: (...values) => panel.whileSending(() => api.sendEmailDraft(...values)),
    sendContract: (...values) => panel.whileSending(() => api.sendContract(...values)),
    sendContractGroup: (...values) => panel.whileSending(() => api.sendContractGroup(...values)),
  }
  return { ...api, ...locked, listFolders: manager.listFolders }
}

function describeReceipt(
  { created, failed, sharedCopy, items = [] }: SendReceipt,
  isLive: boolean,
  t: Translate,
): string {
  if (isLive)
    return t("{created} participant copies created. {failed} couldn't be created.", { created, failed })
  if (sharedCopy && failed === 0) return t('Shared copy sent.')
  const sent = created === 1 && failed === 0 && items.find(({ ok }) => ok)
  if (sent)
    return t('Contract sent. Copy {copy}, revision {revision}.', {
      copy: sent.copyId?.slice(-6),
      revision: sent.revision,
    })
  return t('{created} copies sent. {failed} could not be sent.', { created, failed })
}

interface WorkAreaProps {
  panel: ManagerPanel
  account: ContractsAccount
  accountId: string
  liveApi: LiveContractsClient | null
  inline: boolean
  legacyContracts?: readonly unknown[]
  onLaunched: (launch: LiveLaunch) => void
}

function useHost({ userId }: ContractsAccount) {
  const { user } = useAuth()
  return useMemo(() => contractHostOf(user, userId), [user, userId])
}

function SendForm({ work, ...props }: WorkAreaProps & { work: Extract<Work, { at: 'send' }> }) {
  const { panel, account, liveApi } = props
  const host = useHost(account)
  const sendApi = useMemo(() => createLockedSendApi(account, panel), [account, panel])
  if (liveApi && work.templateId)
    return (
      <LiveContractLaunch
        templateId={work.templateId}
        adapters={account.manager}
        liveApi={liveApi}
        onBusy={(isSending) => panel.state.patch({ isSending })}
        onChanged={() => panel.state.patch({ isDirty: true })}
        onClose={panel.backToLibrary}
        onSent={(launch) => panel.finish(work, launch.receipt) && props.onLaunched(launch)}
      />
    )
  return (
    <ContractBatchSendPanel
      templateId={work.templateId}
      initialDraftId={work.draftId}
      accountId={props.accountId}
      adapters={sendApi}
      host={host}
      onClose={panel.backToLibrary}
      onSent={(result) => panel.finish(work, result)}
    />
  )
}

/** The library, or the form that sends or launches one of its templates. */
export default function WorkArea(props: WorkAreaProps) {
  const { panel, account, inline, legacyContracts = NO_CONTRACTS } = props
  const t = useTranslation()
  const host = useHost(account)
  const { work, receipt, editorRequest, createAssetFolder = createElementFolder } = useLive(panel.state)
  const region = useRef<HTMLElement>(null)
  // The button that was pressed is gone: keyboards go on from the top of what came in its place.
  useEffect(() => {
    if (work.at === 'send' || receipt) region.current?.focus()
  }, [work, receipt])
  const ReceiptLine = receipt?.failed ? Alert : DoneLine
  return (
    <section
      ref={region}
      tabIndex={-1}
      aria-label={t('Contract work')}
      className="h-full scroll-mt-40 outline-none"
    >
      {receipt && (
        <div className="mb-4">
          <ReceiptLine>{describeReceipt(receipt, props.liveApi !== null, t)}</ReceiptLine>
        </div>
      )}
      <PartBoundary
        key={work.at === 'send' ? work.key : work.at}
        id="contract-work"
        pending={<WaitingLine>{t('Loading contracts…')}</WaitingLine>}
        failed={
          <Alert>{t('This part of Contracts could not be shown. Reload the page and try again.')}</Alert>
        }
      >
        {work.at === 'send' ? (
          <SendForm {...props} work={work} />
        ) : (
          <ContractsWorkspace
            {...{ host, inline, legacyContracts, editorRequest, createAssetFolder }}
            adapters={account.manager}
            onEditorRequestStarted={() => panel.state.patch({ editorRequest: null })}
            onDirtyChange={(isDirty) => panel.state.patch({ isDirty, ...(isDirty && { receipt: null }) })}
            onSend={panel.prepareSend}
            onResumeEmailDraft={(draftId) => panel.prepareSend(null, draftId)}
          />
        )}
      </PartBoundary>
    </section>
  )
}
