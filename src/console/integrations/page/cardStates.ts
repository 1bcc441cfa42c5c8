/*
 * Turns the status of each service into what its card shows: badges, an optional line and a
 * button. The functions are pure, and the order of their checks is the rule, since one status can
 * carry several flags at once and the first match wins. Their results go to the card for drawing
 * and to its owner, which acts on button.does. Words are marked with text and stay English until
 * the card translates them.
 */
import type {
  CalendarConnectionStatus,
  GoHighLevelStatus,
  QuentaStatus,
  ZapierStatus,
} from '@protocol/connections'
import { isUsableDestination, type RtmpDestination } from '@/components/streaming/savedDestinations'
import type { StripeConnectStatus } from '@/elements/records/selling/commerce'
import { text } from '@/lib/language/text'

/** What a card shows besides its name. All its words are English sentences. */
export interface CardState {
  /**
   * Shown in this order; empty when there is nothing to say, as for a service that is not linked.
   */
  badges: readonly { label: string; tone: 'success' | 'warning' | 'outline' }[]
  line?: string
  /** "recheck" reads the status again, "connected" opens the dialog and offers to disconnect, "none" cannot be pressed. */
  button: { label: string; does: 'open' | 'connected' | 'recheck' | 'none' }
}

const warning = (label: string) => ({ label, tone: 'warning' }) as const
const opening = (label: string) => ({ label, does: 'open' }) as const

/**
 * Shown until the first answer arrives. The card recognizes this very object by identity, so pass
 * it on as it is.
 */
export const CHECKING: CardState = {
  badges: [{ label: text('Checking'), tone: 'outline' }],
  button: { label: text('Checking'), does: 'none' },
}
const DISCONNECTED: CardState = { badges: [], button: opening(text('Connect')) }

/**
 * The states that spread this one inherit does: "connected", and with it the card's Disconnect
 * button.
 */
const CONNECTED: CardState = {
  badges: [{ label: text('Connected'), tone: 'success' }],
  button: { label: text('Configure'), does: 'connected' },
}

/**
 * Paused replaces the "Connected" badge but keeps the button, so a paused link can be opened or
 * ended.
 */
const PAUSED: CardState = {
  ...CONNECTED,
  badges: [warning(text('Paused'))],
  line: text('We know of nobody here who set it up. Switch it on if it may learn who visits the clinic.'),
}

/**
 * Opens the dialog with "open" rather than "connected", so no Disconnect is offered for a link
 * that has lapsed.
 */
const reconnecting = (line: string): CardState => ({
  badges: [warning(text('Reconnect needed'))],
  line,
  button: opening(text('Reconnect')),
})

export function describeGoHighLevelCard({
  connected,
  needsReconnect,
  checkFailed,
  isPaused,
}: GoHighLevelStatus): CardState {
  // Checked first, so a paused link shows as paused even if connected is set too.
  if (isPaused) return PAUSED
  if (connected)
    return checkFailed ? { ...CONNECTED, badges: [warning(text('Status unavailable'))] } : CONNECTED
  if (needsReconnect)
    return reconnecting(text('Reconnect GoHighLevel to send new leads. Leads are still saved in Studio.'))
  // Here it is unknown whether a link exists, so the button reads the status again instead of
  // inviting a new connection.
  return checkFailed ? { badges: [], button: { label: text('Check status'), does: 'recheck' } } : DISCONNECTED
}

export function describeCalendarCard({
  success,
  providers,
  error,
}: CalendarConnectionStatus & { error?: string }): CardState {
  // A status that could not be read has no providers; the empty default leaves all three flags
  // undefined.
  const { configured, needsReauth, connected } = providers?.google ?? {}
  // Strictly false, and only in a successful answer: a missing member must not pass for "not
  // configured". A status of { error: 'No answer' } therefore falls through to the last line and
  // gives "Status unavailable" with "Connect".
  if (success && configured === false) {
    return {
      badges: [{ label: text('Coming Soon'), tone: 'outline' }],
      line: text('Google Calendar is coming back shortly.'),
      button: { label: text('Coming Soon'), does: 'none' },
    }
  }
  // Comes before connected, so an expired access is not shown as working.
  if (needsReauth)
    return reconnecting(
      text('Google access expired or was removed. Reconnect to keep your sessions in sync.'),
    )
  if (connected) return CONNECTED
  return error ? { ...DISCONNECTED, badges: [warning(text('Status unavailable'))] } : DISCONNECTED
}

export function describeQuentaCard({ connected, needsAttention, isPaused }: QuentaStatus): CardState {
  if (isPaused) return PAUSED
  if (!connected) return DISCONNECTED
  // Adds a second badge and keeps the first, because the link still stands.
  return needsAttention
    ? { ...CONNECTED, badges: [...CONNECTED.badges, warning(text('Needs attention'))] }
    : CONNECTED
}

export const describeZapierCard = ({ connected }: ZapierStatus): CardState =>
  connected ? CONNECTED : DISCONNECTED

export function describeStripeCard({ connected, status }: StripeConnectStatus): CardState {
  if (connected) return CONNECTED
  // An account that was begun but not completed gets "Finish Setup"; any other unconnected status
  // starts from "Connect".
  return status === 'pending'
    ? { badges: [warning(text('Finish setup'))], button: opening(text('Finish Setup')) }
    : DISCONNECTED
}

/** The card of a streaming platform, by that platform's destinations. */
export function describeStreamCard(
  destinations: readonly RtmpDestination[],
  { isRehearsal = false } = {},
): CardState {
  // Disabled and read-only destinations do not count, so a key missing there raises no warning.
  const needsKey = destinations.some((one) => one.enabled && !one.hasStreamKey && !one.isReadOnly)
  const badges = needsKey ? [warning(text('Needs key'))] : []
  // One usable destination is enough for "Destination saved". Any "Needs key" badge for another
  // one is added after it.
  if (destinations.some(isUsableDestination)) {
    return {
      badges: [{ label: text('Destination saved'), tone: 'success' }, ...badges],
      line: isRehearsal
        ? undefined
        : text('Start a stream in your room, then check the receiving platform to confirm it is arriving.'),
      button: opening(text('Manage')),
    }
  }
  if (needsKey) return { badges, button: opening(text('Finish Setup')) }
  // Reached when destinations exist but none is usable or waiting for a key, for example a single
  // one that is switched off. It can still be managed, without a badge.
  return destinations.length > 0 ? { badges, button: opening(text('Manage')) } : DISCONNECTED
}
