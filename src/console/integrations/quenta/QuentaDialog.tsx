import { useQuery } from '@tanstack/react-query'
import { BrainCircuit } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { QUENTA_TOKEN_PREFIX, type QuentaStatus } from '@protocol/connections'
import { type Action, useAction } from '@/components/actions/useAction'
import { Alert } from '@/components/ui/Alert'
import { TextField } from '@/components/ui/TextField'
import { text, useTranslation } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { quentaApi } from '../connectionApis'
import { useDisconnect } from '../disconnecting'
import {
  BusyButton,
  type ConnectionDialogProps,
  IntegrationDialog,
  StatusBox,
} from '../pieces/IntegrationDialog'
import { fillIn } from '../pieces/literals'
import { PausedLink } from '../pieces/PausedLink'
import { QuentaDeliveries } from './QuentaDeliveries'
import {
  announceQuentaDeliveryResult,
  formatIntegrationTime,
  refreshWaitOf,
  validateQuentaToken,
} from './quentaRules'
import { QuentaSyncSwitches } from './QuentaSyncSwitches'

const FORM_ID = 'quenta-link'
const TOKEN_PLACEHOLDER = QUENTA_TOKEN_PREFIX + 'x'.repeat(32)

type Connect = Action<[token: string, baseUrl: string]>

interface TokenFormProps {
  connect: Connect
  label: string
  baseUrl: string
  children: ReactNode
}

/** The token lives in this form alone, and goes with it. */
function TokenForm({ connect, label, baseUrl, children }: TokenFormProps) {
  const [token, setToken] = useState('')
  return (
    <form
      id={FORM_ID}
      className="flex flex-col gap-4"
      onSubmit={(event) => {
        event.preventDefault()
        void connect.run(token.trim(), baseUrl.trim())
      }}
    >
      <TextField
        label={label}
        error={connect.error}
        type="password"
        autoComplete="off"
        placeholder={TOKEN_PLACEHOLDER}
        value={token}
        onChange={setToken}
      />
      {children}
    </form>
  )
}

function NewLink({ status, connect }: { status: QuentaStatus; connect: Connect }) {
  const t = useTranslation()
  const [typedBaseUrl, setTypedBaseUrl] = useState<string | null>(null)
  const baseUrl = typedBaseUrl ?? status.baseUrl ?? ''
  return (
    <>
      <Alert severity="info" role="note">
        {fillIn(
          t(
            "Create an API token in Quenta's settings (needs {read}, {write}, and {chat} scopes), then paste it here. Halvo validates it before saving it encrypted on the server.",
          ),
          { read: <b>read</b>, write: <b>write</b>, chat: <b>chat</b> },
        )}
      </Alert>
      <TokenForm {...{ connect, baseUrl }} label={t('Quenta API Token')}>
        <TextField
          label={t('Quenta API Base URL')}
          help={t('Leave as default for production. Use your staging URL for testing.')}
          inputMode="url"
          value={baseUrl}
          onChange={setTypedBaseUrl}
        />
      </TokenForm>
    </>
  )
}

function LinkHealth({ status, connect }: { status: QuentaStatus; connect: Connect }) {
  const t = useTranslation()
  const { health: { state = 'ok', detail, checkedAt } = {}, tokenName: name, baseUrl = '' } = status
  if (state === 'ok') {
    return (
      <StatusBox isWell title={t('Connected to your Quenta workspace')}>
        {name && <p>{t('Token: {name}', { name })}</p>}
        <p>{baseUrl}</p>
        <p>
          {checkedAt
            ? t('Quenta accepted the token {when}.', { when: formatIntegrationTime(checkedAt) })
            : t('Not checked with Quenta yet. Use Test to check it now.')}
        </p>
      </StatusBox>
    )
  }
  return (
    <StatusBox isWell={false} title={t('Quenta is not accepting deliveries')}>
      {detail && <p>{t(detail)}</p>}
      <p className="mb-2">{baseUrl}</p>
      {(state === 'token-rejected' || state === 'missing-access') && (
        <TokenForm {...{ connect, baseUrl }} label={t('New Quenta API Token')}>
          <div className="flex items-center gap-3">
            <BusyButton type="submit" isBusy={connect.isBusy}>
              {t('Reconnect')}
            </BusyButton>
            <p className="text-xs">
              {t('Anything Studio is holding for Quenta is sent once the new token works.')}
            </p>
          </div>
        </TokenForm>
      )}
    </StatusBox>
  )
}

function useQuenta({ status, onRefresh }: ConnectionDialogProps<QuentaStatus>) {
  const t = useTranslation()
  const deliveries = useQuery({
    queryKey: ['quentaDeliveries'],
    // A delivery can change the link's health, so the status follows each answer.
    queryFn: async () => (await quentaApi.getDeliveries().finally(() => void onRefresh())).deliveries ?? [],
    enabled: status?.connected === true,
    refetchInterval: ({ state }) => refreshWaitOf(state.data),
    staleTime: 0,
    retry: false,
  })
  const readAgain = () => void deliveries.refetch()
  const connect = useAction(
    async (token: string, baseUrl: string) => {
      const fault = validateQuentaToken(token)
      if (fault) throw new Error(fault)
      await quentaApi.connect(token, baseUrl)
      await onRefresh()
      readAgain()
    },
    { done: t('Quenta connected.'), failed: t('Failed to connect Quenta.'), showsErrorInPlace: true },
  )
  const test = useAction(
    async () => {
      const percent = (await quentaApi.test().finally(readAgain)).usage?.quota?.percentUsed ?? -1
      toast.success(
        percent >= 0
          ? t('Quenta reachable. Daily quota: {percent}% used.', { percent })
          : t('Quenta connection is valid.'),
      )
    },
    { failed: t('Quenta test failed.') },
  )
  const sync = useAction(
    async () => {
      const attempt = await quentaApi.syncNow('recording.completed').finally(readAgain)
      announceQuentaDeliveryResult(attempt, text('Sync attempted but nothing was written to Quenta.'))
    },
    { failed: t('Sync-now failed.') },
  )
  return { deliveries, connect, test, sync, disconnect: useDisconnect('quenta', onRefresh) }
}

export default function QuentaDialog(props: ConnectionDialogProps<QuentaStatus>) {
  const t = useTranslation()
  const { status = {}, onRefresh, onClose } = props
  const { deliveries, connect, test, sync, disconnect } = useQuenta(props)
  const isBusy = [connect, test, sync, disconnect].some((action) => action.isBusy)
  const disconnectButton = (
    <BusyButton variant="outline" isBusy={disconnect.isBusy} onClick={disconnect.ask}>
      {t('Disconnect')}
    </BusyButton>
  )
  const onlyAction = status.isPaused ? (
    disconnectButton
  ) : (
    <BusyButton type="submit" form={FORM_ID} isBusy={connect.isBusy}>
      {t('Connect Quenta')}
    </BusyButton>
  )
  const actions = status.connected ? (
    <>
      <BusyButton variant="outline" isBusy={test.isBusy} disabled={isBusy} onClick={() => void test.run()}>
        {t('Test')}
      </BusyButton>
      <BusyButton variant="outline" isBusy={sync.isBusy} disabled={isBusy} onClick={() => void sync.run()}>
        {t('Sync now')}
      </BusyButton>
      {disconnectButton}
    </>
  ) : (
    onlyAction
  )
  const wayToConnect = status.isPaused ? (
    <PausedLink target={status.baseUrl} resume={quentaApi.resume} onRefresh={onRefresh} />
  ) : (
    <NewLink {...{ status, connect }} />
  )
  return (
    <IntegrationDialog
      {...{ actions, onClose }}
      icon={BrainCircuit}
      title={t('Quenta Integration')}
      description={t(
        "Send meeting recordings, transcripts, leads, and registrations into your Quenta workspace so Quenta's AI can organize them into tasks, notes, and reminders.",
      )}
      standInUrl={status.standInUrl}
    >
      {status.connected ? (
        <>
          <LinkHealth {...{ status, connect }} />
          <QuentaSyncSwitches settings={status.syncSettings} onRefresh={onRefresh} />
          <QuentaDeliveries query={deliveries} />
        </>
      ) : (
        wayToConnect
      )}
    </IntegrationDialog>
  )
}
