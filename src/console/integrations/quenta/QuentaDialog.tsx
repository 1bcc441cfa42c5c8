/*
 * Lets a user link Quenta with an API token, then test, sync, adjust or disconnect that link. The
 * status from the page picks the body: health, switches and deliveries when connected, otherwise a
 * way to resume a paused link or a form for a new one. One hook holds the form, the deliveries
 * query and the actions, so the footer buttons and the body work on the same state. Connecting
 * asks the page for a new status, and that moves the dialog to its next body. Each read of the
 * deliveries asks for the status too, so the timer, Test and Sync now also keep the health
 * current.
 */
import { useQuery } from '@tanstack/react-query'
import { BrainCircuit } from 'lucide-react'
import type { ReactNode } from 'react'
import { QUENTA_TOKEN_PREFIX, type QuentaStatus } from '@protocol/connections'
import { useAction } from '@/components/actions/useAction'
import { Form } from '@/components/forms/Form'
import { type FormState, useForm } from '@/components/forms/useForm'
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

/**
 * Ties the "Connect Quenta" button in the dialog's footer to the form in its body. The button lies
 * outside the form element, so it submits only through this id.
 */
const FORM_ID = 'quenta-link'
/**
 * Shows the shape of a token: the prefix and 32 times "x". The length is only a hint, as
 * validateQuentaToken does not check it.
 */
const TOKEN_PLACEHOLDER = QUENTA_TOKEN_PREFIX + 'x'.repeat(32)

interface ConnectProps {
  form: FormState
  connect: () => void
}

/**
 * Used for a first link and for replacing a refused token; the children add what differs, an
 * address field or a submit button. The field name "token" must match what `connect` reads and
 * reports on.
 */
function TokenForm({
  form,
  connect,
  label,
  children,
}: ConnectProps & { label: string; children: ReactNode }) {
  return (
    <Form form={form} id={FORM_ID} className="gap-4" onSubmit={connect}>
      <TextField
        label={label}
        error={form.errorOf('token')}
        name="token"
        type="password"
        autoComplete="off"
        placeholder={TOKEN_PLACEHOLDER}
      />
      {children}
    </Form>
  )
}

function NewLink({ status, ...connection }: ConnectProps & { status: QuentaStatus }) {
  const t = useTranslation()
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
      <TokenForm {...connection} label={t('Quenta API Token')}>
        <TextField
          label={t('Quenta API Base URL')}
          help={t('Leave as default for production. Use your staging URL for testing.')}
          name="base-url"
          inputMode="url"
          defaultValue={status.baseUrl}
        />
      </TokenForm>
    </>
  )
}

function LinkHealth({ status, ...connection }: ConnectProps & { status: QuentaStatus }) {
  const t = useTranslation()
  // Missing health, or health without a state, counts as 'ok'. A link with no health yet therefore
  // shows the green box, with the line that it was not checked.
  const { health: { state = 'ok', detail, checkedAt } = {}, tokenName: name, baseUrl } = status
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
  // A new token is asked for only in the two states that a token can cure. Any other state shows
  // just its detail and the address. This submit button sits inside the form, so it needs no form
  // id.
  return (
    <StatusBox isWell={false} title={t('Quenta is not accepting deliveries')}>
      {detail && <p>{t(detail)}</p>}
      <p className="mb-2">{baseUrl}</p>
      {(state === 'token-rejected' || state === 'missing-access') && (
        <TokenForm {...connection} label={t('New Quenta API Token')}>
          <div className="flex items-center gap-3">
            <BusyButton type="submit" isBusy={connection.form.isBusy}>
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
  // Nothing is read until the status says connected. A failed read refreshes the status as well,
  // and the read does not wait for that. The empty list replaces a missing one because React Query
  // does not accept undefined as data.
  const deliveries = useQuery({
    queryKey: ['quentaDeliveries'],
    // A delivery can change the link's health, so the status follows each answer.
    queryFn: async () => (await quentaApi.getDeliveries().finally(() => void onRefresh())).deliveries ?? [],
    enabled: status?.connected === true,
    // Waits 15 seconds while a delivery is pending, otherwise 60. Before the first answer there is
    // no data, which counts as an empty list and gives 60.
    refetchInterval: ({ state }) => refreshWaitOf(state.data),
    staleTime: 0,
    retry: false,
  })
  // Returns nothing, so a `finally` that calls it does not wait for the list. In React Query,
  // refetch works even while `enabled` is false, so `connect` can call it without depending on the
  // new status having been rendered.
  const readAgain = () => void deliveries.refetch()
  const form = useForm()
  // The token is checked before any request is made. A rejected request skips the toast and both
  // refreshes and reaches form.run, which was given the sentence for the failure. Waiting for
  // onRefresh keeps the run going until the page has asked for the new status.
  async function connect() {
    const token = form.read('token').trim()
    const fault = validateQuentaToken(token)
    if (fault) return form.report({ field: 'token', message: fault })
    // Once linked, only the token can be changed.
    const baseUrl = (status?.connected && status.baseUrl) || form.read('base-url').trim()
    await quentaApi.connect(token, baseUrl)
    toast.success(t('Quenta connected.'))
    await onRefresh()
    readAgain()
  }
  const test = useAction(
    async () => {
      // A missing quota becomes -1, so that a real 0 still reads "Daily quota: 0% used." and only
      // an absent figure gives the plain message. The deliveries are read again after a failure
      // too, which also updates the health on show.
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
      // Only the 'recording.completed' event is synced by hand. The fallback sentence below is
      // used when the attempt brings no message of its own.
      const attempt = await quentaApi.syncNow('recording.completed').finally(readAgain)
      announceQuentaDeliveryResult(attempt, text('Sync attempted but nothing was written to Quenta.'))
    },
    { failed: t('Sync-now failed.') },
  )
  return {
    deliveries,
    connection: { form, connect: () => void form.run(connect, text('Failed to connect Quenta.')) },
    test,
    sync,
    disconnect: useDisconnect('quenta', onRefresh),
  }
}

export default function QuentaDialog(props: ConnectionDialogProps<QuentaStatus>) {
  const t = useTranslation()
  // Until a status has been read, the empty object makes the dialog look unlinked, with the form
  // and its Connect button. The hook gets the original props and copes with an undefined status
  // itself.
  const { status = {}, onRefresh, onClose } = props
  const { deliveries, connection, test, sync, disconnect } = useQuenta(props)
  // A run of any of the four switches off Test and Sync now, while the spinner appears only on the
  // button whose own action runs. Disconnect is held back by its own run alone.
  const isBusy = [connection.form, test, sync, disconnect].some((action) => action.isBusy)
  const disconnectButton = (
    <BusyButton variant="outline" isBusy={disconnect.isBusy} onClick={disconnect.ask}>
      {t('Disconnect')}
    </BusyButton>
  )
  // Counts only when the link is not connected. For a paused link the footer offers Disconnect,
  // since the button that resumes it is in PausedLink.
  const onlyAction = status.isPaused ? (
    disconnectButton
  ) : (
    <BusyButton type="submit" form={FORM_ID} isBusy={connection.form.isBusy}>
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
    <NewLink {...connection} status={status} />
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
          <LinkHealth {...connection} status={status} />
          <QuentaSyncSwitches settings={status.syncSettings} onRefresh={onRefresh} />
          <QuentaDeliveries query={deliveries} />
        </>
      ) : (
        wayToConnect
      )}
    </IntegrationDialog>
  )
}
