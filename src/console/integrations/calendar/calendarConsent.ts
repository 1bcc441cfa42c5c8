/*
 * Takes a person through Google's consent in one of three ways and finds out whether it worked.
 * The desktop shell and the phone app hand over to a browser that cannot report back, so they poll
 * the status; the web popup sends a message, with one status request as a fallback. The starting
 * promise settles once the consent screen is on its way, and the outcome follows as a toast and a
 * refresh. The signal ends whatever waiting is still going on.
 */
import { CALENDAR_MESSAGE_SOURCE } from '@protocol/connections'
import { recordOf, textOf } from '@protocol/fields'
import { describeFailure } from '@/components/actions/useAction'
import { wait } from '@/lib/async/wait'
import { text, translate } from '@/lib/language/translate'
import { isNativeApp } from '@/lib/platform/device'
import { isDesktopShellHost } from '@/lib/platform/hostKind'
import { openExternalLink } from '@/lib/platform/openLinks'
import { NATIVE_BROWSER_FINISHED_EVENT } from '@/lib/platform/phone/nativeWindows'
import { safeLink } from '@/lib/safety/safeLink'
import { toast } from '@/lib/toasts/toast'
import { calendarApi } from '../connectionApis'

const POPUP = { width: 620, height: 740 }
const POPUP_WATCH_MS = 200
const DESKTOP_HEAD_START_MS = 3_000
/**
 * With one wait of 1 second and eleven of 2, polling lasts about 23 seconds plus the time of the
 * requests.
 */
const MAX_ATTEMPTS = 12

interface Consent {
  /** Ends with the dialog, or with the next attempt to connect. */
  signal: AbortSignal
  onRefresh: () => Promise<unknown>
}

const tellConnected = () => toast.success(translate('Google Calendar connected successfully!'))

async function readConsentAddress(): Promise<string> {
  const address = safeLink((await calendarApi.getConnectUrl('google')).authUrl)
  if (!address) throw new Error(text('No Google authorization URL returned.'))
  return address
}

/** A browser outside the page tells nothing, so the status is asked until it says "connected". */
export async function waitForCalendarConnection({ signal, onRefresh }: Consent) {
  // Keeps the latest known reason across attempts, to be shown if none of them finds a connection.
  let lastError = ''
  for (let attempt = 1; attempt <= MAX_ATTEMPTS; attempt += 1) {
    try {
      const google = (await calendarApi.getStatus()).providers?.google
      void onRefresh()
      if (google?.connected) return void tellConnected()
      if (google?.lastError) lastError = translate(google.lastError)
    } catch (error) {
      // A failed request is noted and the loop goes on, so a short loss of network does not end
      // the wait.
      lastError = describeFailure(
        translate,
        error,
        translate('Could not refresh Google Calendar connection.'),
      )
    }
    // An ended signal leaves here without a toast: nobody is waiting for this attempt any more.
    if (!(await wait(attempt === 1 ? 1_000 : 2_000, signal))) return
  }
  void onRefresh()
  toast.error(
    lastError ||
      translate(
        'Google Calendar connection was not confirmed. Complete the authorization in the browser, then click Check Status.',
      ),
  )
}

async function consentInSystemBrowser(consent: Consent) {
  window.open(await readConsentAddress(), '_blank', 'noopener,noreferrer')
  toast.info(
    translate('Google authorization opened in your browser. Complete the approval, then return here.'),
    { duration: 6_000 },
  )
  // Not awaited, so the button is free again while the person is still in the browser.
  void wait(DESKTOP_HEAD_START_MS, consent.signal).then((isOver) =>
    isOver ? waitForCalendarConnection(consent) : undefined,
  )
}

async function consentInPhoneBrowser(consent: Consent) {
  // If the link was not opened, no listener is left behind.
  if (!(await openExternalLink(await readConsentAddress()))) return
  toast(translate('Complete Google authorization, then return to Halvo Studio.'))
  const options = { signal: consent.signal, once: true }
  window.addEventListener(
    NATIVE_BROWSER_FINISHED_EVENT,
    () => void waitForCalendarConnection(consent),
    options,
  )
}

/** The popup tells its outcome in a message. One that is closed without it may have connected all the same. */
async function watchPopup(popup: Window, { signal, onRefresh }: Consent) {
  // Set once the popup has reported success or an error, so that closing it afterwards does not
  // announce the outcome a second time.
  let isTold = false
  const hear = ({ source, data }: MessageEvent) => {
    const { source: sender, status, message } = recordOf(data)
    // Other windows and scripts post messages too; both the sending window and the source label
    // must match.
    if (source !== popup || sender !== CALENDAR_MESSAGE_SOURCE) return
    if (status === 'connected') tellConnected()
    else if (status === 'error')
      toast.error(translate(textOf(message) || text('Google Calendar connection failed.')))
    else return
    isTold = true
    void onRefresh()
  }
  window.addEventListener('message', hear, { signal })
  // The page polls popup.closed, five times a second, to notice the closing.
  while (!popup.closed) if (!(await wait(POPUP_WATCH_MS, signal))) return
  const status = isTold ? null : await calendarApi.getStatus().catch(() => null)
  if (!status?.providers?.google?.connected) return
  tellConnected()
  await onRefresh()
}

async function consentInPopup(consent: Consent) {
  const { width, height } = POPUP
  // Centres the popup over the window: at an inner width of 1280 the offset is (1280 - 620) / 2 =
  // 330. A window narrower than the popup gives 0 and not a negative offset.
  const left = window.screenX + Math.max(0, (window.innerWidth - width) / 2)
  const top = window.screenY + Math.max(0, (window.innerHeight - height) / 2)
  // Before any request: browsers allow a popup only as the direct answer to a press.
  const popup = window.open(
    '',
    'google-calendar-auth',
    `width=${width},height=${height},left=${left},top=${top}`,
  )
  if (!popup) throw new Error(text('Allow pop-ups for this site, then try connecting Google Calendar again.'))
  try {
    popup.location.href = await readConsentAddress()
  } catch (error) {
    // Otherwise an empty window would stay open beside the error.
    popup.close()
    throw error
  }
  void watchPopup(popup, consent)
}

/** Shows Google's consent screen where this runtime can, and tells the outcome later. Rejects when it cannot be shown. */
export function startGoogleCalendarConnect(consent: Consent): Promise<void> {
  if (isDesktopShellHost()) return consentInSystemBrowser(consent)
  return isNativeApp() ? consentInPhoneBrowser(consent) : consentInPopup(consent)
}
