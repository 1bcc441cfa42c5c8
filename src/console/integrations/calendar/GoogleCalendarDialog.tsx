/*
 * Shows the state of the Google Calendar connection and offers the one step that fits it: connect,
 * reconnect, disconnect or check again. Everything shown derives from the status the parent passes
 * in; actions change the server and then call onRefresh, which brings a new status down through
 * the props. The consent itself runs in calendarConsent and outlasts the press that starts it, so
 * it is tied to a signal from useStillWanted.
 */
import { useQuery } from '@tanstack/react-query'
import { CalendarDays } from 'lucide-react'
import { useEffect, useEffectEvent } from 'react'
import {
  CALENDAR_RECONSENT_REQUIRED,
  type CalendarConnectionStatus,
  type GoogleCalendar,
} from '@protocol/connections'
import { describeFailure, useAction } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { ChoiceField } from '@/components/ui/ChoiceField'
import { ApiError } from '@/lib/api/ApiError'
import { useStillWanted } from '@/lib/async/useStillWanted'
import { type Translate, useTranslation } from '@/lib/language/translate'
import { isDesktopShellHost } from '@/lib/platform/hostKind'
import { toast } from '@/lib/toasts/toast'
import { calendarApi } from '../connectionApis'
import { useDisconnect } from '../disconnecting'
import {
  BusyButton,
  type ConnectionDialogProps,
  IntegrationDialog,
  StatusBox,
} from '../pieces/IntegrationDialog'
import { startGoogleCalendarConnect } from './calendarConsent'

type Props = ConnectionDialogProps<CalendarConnectionStatus>

/**
 * Tells "known to be false" from "not known yet". Without a status, google is an empty object and
 * all three flags are false, so the dialog claims neither a missing setup nor a connection. A
 * status with success true, configured false and connected true gives isUnconfigured true and
 * isWorking false.
 */
function readStatus({ status, loading = false }: Props) {
  const google = status?.providers?.google ?? {}
  const isUnconfigured = status?.success === true && google.configured === false
  return {
    google,
    isUnconfigured,
    isWorking: google.connected === true && !isUnconfigured,
    canConnect: !loading && !status?.error && google.configured === true,
  }
}

/**
 * The first match wins. A working connection comes before loading, so a refresh in the background
 * does not replace the account name with "Checking...". The error comes before the reauthorization
 * hint, because a failed read says nothing reliable about access.
 */
function describeStatus(t: Translate, props: Props): string {
  const { google, isUnconfigured, isWorking, canConnect } = readStatus(props)
  if (isWorking) return t('Connected as {account}', { account: google.accountEmail || 'Google Calendar' })
  if (props.loading) return t('Checking Google Calendar setup...')
  if (props.status?.error) return t('Could not load calendar status: {error}', { error: props.status.error })
  // Asking for a reconnect makes no sense while the platform has no Google setup, as the button is
  // disabled then; that case falls through to "coming back shortly".
  if (!isUnconfigured && google.needsReauth)
    return t('Google access expired or was removed. Reconnect to keep your sessions in sync.')
  return canConnect
    ? t('Google Calendar is configured and ready to connect.')
    : t('Google Calendar is coming back shortly.')
}

function CalendarDestination({
  calendarId,
  onRefresh,
}: {
  calendarId: string
  onRefresh: Props['onRefresh']
}) {
  const t = useTranslation()
  async function loadGoogleCalendars(): Promise<GoogleCalendar[]> {
    try {
      return (await calendarApi.listCalendars('google')).calendars ?? []
    } catch (error) {
      // The toast is raised inside the query function, so a retry by the query would repeat it;
      // hence retry is false below.
      toast.error(describeFailure(t, error, t('Could not load Google calendars.')))
      // Lost consent changes the connection itself, so the parent's status is read again and the
      // dialog can offer to reconnect.
      if (error instanceof ApiError && error.code === CALENDAR_RECONSENT_REQUIRED) await onRefresh()
      // Rethrown so that the query counts as failed and does not take undefined for a list.
      throw error
    }
  }
  // With gcTime 0 the list is dropped once the field unmounts, so reopening the dialog does not
  // start from an old one.
  const { data = [], isPending } = useQuery({
    queryKey: ['googleCalendars'],
    queryFn: loadGoogleCalendars,
    retry: false,
    gcTime: 0,
  })
  // The field shows the calendarId prop and keeps no choice of its own, so a new choice becomes
  // visible through onRefresh.
  const change = useAction(
    async (id: string) => {
      await calendarApi.setCalendarId('google', id)
      await onRefresh()
    },
    { done: t('Calendar destination updated.'), failed: t('Failed to update calendar destination.') },
  )
  // Stands in when the list failed to load or came back empty, so the default "primary" still has
  // an entry to match.
  const calendars = data.length > 0 ? data : [{ id: 'primary', summary: t('Primary calendar') }]
  return (
    <ChoiceField
      label={t('Calendar destination')}
      help={t('New and updated scheduled sessions sync here automatically.')}

      disabled={isPending || change.isBusy}
      placeholder={isPending ? t('Loading calendars...') : t('Choose a calendar')}
      value={isPending ? '' : calendarId}
      choices={calendars.map(({ id, summary = id, primary }: GoogleCalendar) => [
        id,
        primary ? t('{name} (Primary)', { name: summary }) : summary,
      ])}
      onChange={(id) => void change.run(id)}
    />
  )
}

/** In the desktop shell people come back from their own browser: the status is read whenever they do. */
function useRefreshOnReturn(onRefresh: Props['onRefresh']) {
  // An effect event sees the latest onRefresh, which lets the listeners below be attached once.
  // The visibility test is needed because visibilitychange also fires when the page is hidden.
  const refresh = useEffectEvent(() => void (document.visibilityState === 'visible' && onRefresh()))
  useEffect(() => {
    if (!isDesktopShellHost()) return
    // The controller itself serves as the listener options: its signal property is the one
    // addEventListener reads, so one abort removes both listeners.
    const life = new AbortController()
    window.addEventListener('focus', () => refresh(), life)
    document.addEventListener('visibilitychange', () => refresh(), life)
    return () => life.abort()
  }, [])
}

export default function GoogleCalendarDialog(props: Props) {
  const t = useTranslation()
  const { status, onRefresh, onClose } = props
  const { google, isUnconfigured, isWorking, canConnect } = readStatus(props)
  const consents = useStillWanted()
  useRefreshOnReturn(onRefresh)
  const disconnect = useDisconnect('google_calendar', onRefresh)
  // begin() is called per press and gives that attempt its own signal.
  const connect = useAction(() => startGoogleCalendarConnect({ signal: consents.begin(), onRefresh }), {
    failed: t('Failed to start Google Calendar connection.'),
  })
  // The choice follows google.connected and not isWorking, so a connection on a platform without
  // Google setup can still be disconnected.
  const actions = (
    <>
      {(status?.error || (isDesktopShellHost() && !google.connected)) && (
        <Button variant="outline" onClick={() => void onRefresh()}>
          {status?.error ? t('Retry') : t('Check Status')}
        </Button>
      )}
      {google.connected ? (
        <BusyButton variant="outline" isBusy={disconnect.isBusy} onClick={disconnect.ask}>
          {t('Disconnect')}
        </BusyButton>
      ) : (
        <BusyButton isBusy={connect.isBusy} disabled={!canConnect} onClick={() => void connect.run()}>
          {google.needsReauth ? t('Reconnect Google Calendar') : t('Connect Google Calendar')}
        </BusyButton>
      )}
    </>
  )
  // lastError is held back when the title already explains the trouble, as with a missing setup or
  // expired access.
  return (
    <IntegrationDialog
      {...{ actions, onClose }}
      icon={CalendarDays}
      title={t('Google Calendar Integration')}
      description={t('Push scheduled meetings and webinars into your connected Google Calendar.')}
      standInUrl={status?.standInUrl}
    >
      <StatusBox isWell={isWorking} title={describeStatus(t, props)}>
        {!isUnconfigured && !google.needsReauth && google.lastError && t(google.lastError)}
      </StatusBox>
      {isWorking && <CalendarDestination calendarId={google.calendarId || 'primary'} onRefresh={onRefresh} />}
    </IntegrationDialog>
  )
}
