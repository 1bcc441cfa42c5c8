import { HOUR_MS } from '@protocol/durations'
import { listOf } from '@protocol/fields'
import { requestJson } from '@/lib/api/requestJson'
import { getAnalyticsSessionId } from '@/lib/platform/analyticsSession'
import { readStorageItem, removeStorageItem, writeStorageItem } from '@/lib/platform/storage'
import { ATTRIBUTION_WINDOW_HOURS, normalizeAttributionSettings } from '../model/landing/attributionSettings'

/** Whom a registration is credited to. */
export interface LandingAttribution {
  type: 'cohost' | 'tier1' | 'tier2' | 'affiliate' | 'organic'
  token: string | null
  src?: string
}

const referralKey = (eventId: string) => `halvo_ref_${encodeURIComponent(eventId)}`

/** The value of the first matching cookie; empty if the browser refuses cookies. */
function readCookie(fits: (name: string) => boolean): string {
  try {
    const cookies = document.cookie.split(';').map((cookie) => cookie.trim().split('='))
    const [, ...value] = cookies.find(([name = '']) => fits(name)) ?? []
    return decodeURIComponent(value.join('='))
  } catch {
    return ''
  }
}

/** Says whom to credit when the form is sent: co-host first, then share link, then affiliate. */
export function readEventAttribution(eventId: string): LandingAttribution {
  const key = referralKey(eventId)
  const cohost = readCookie((name) => name === `halvo_cohost_${eventId}`)
  if (cohost) return { type: 'cohost', token: cohost }
  const token = readCookie((name) => name === key) || readStorageItem('sessionStorage', key)
  const src = readStorageItem('sessionStorage', `${key}_src`)
  if (token) return src ? { type: 'tier2', token, src } : { type: 'tier1', token }
  const affiliate = readCookie((name) => name.startsWith('halvo_aff_'))
  return affiliate ? { type: 'affiliate', token: affiliate } : { type: 'organic', token: null }
}

function reportClick(eventId: string, token: string, src: string | null) {
  const body = {
    event_id: eventId,
    token,
    src,
    referrer: document.referrer || null,
    screen_resolution: `${screen.width}x${screen.height}`,
    analytics_session_id: getAnalyticsSessionId(),
  }
  requestJson('/functions/event-share-link-click', { method: 'POST', body }).catch(() => {})
}

/** The event's rules; the defaults when they cannot be read. */
async function readRules(eventId: string) {
  const path = `/entities/event-attribution-settings?event_id=${encodeURIComponent(eventId)}`
  const [settings] = listOf(await requestJson<unknown>(path, { token: null }).catch(() => []))
  return normalizeAttributionSettings(settings)
}

/** Keeps a referral for this tab; null forgets it. */
function keepInTab(key: string, token: string | null, src: string | null) {
  for (const [name, value] of Object.entries({ [key]: token, [`${key}_src`]: src })) {
    if (value) writeStorageItem('sessionStorage', name, value)
    else removeStorageItem('sessionStorage', name)
  }
}

/** Keeps a referral for the browser; 0 hours delete it. */
function keepInCookie(key: string, token: string, hours: number) {
  const expires = new Date(hours > 0 ? Date.now() + hours * HOUR_MS : 0).toUTCString()
  document.cookie = `${key}=${encodeURIComponent(token)}; expires=${expires}; path=/; SameSite=Lax`
}

/**
 * Settles which share link a visit is credited to, and counts its click. By the event's model that is the first link
 * within the window, the latest one, or only the one in the address of this visit.
 */
export async function captureReferral(
  eventId: string,
  token: string | null,
  src: string | null,
): Promise<void> {
  const key = referralKey(eventId)
  const kept = readCookie((name) => name === key)
  if (!token && !kept && !readStorageItem('sessionStorage', key)) return
  // The form may be sent before the event's rules have loaded.
  if (token && !kept) keepInTab(key, token, src)
  const { attribution_model: model, attribution_window: span } = await readRules(eventId)
  const isDirectOnly = model === 'direct_only'
  const replaces = token && (!kept || model === 'last_touch')
  if (!isDirectOnly && !replaces) return
  keepInTab(key, token, token && src)
  if (token) reportClick(eventId, token, src)
  // A host can show this page on a stage, to people who have followed no link.
  const isShownByOthers = window.parent !== window
  if (isDirectOnly || !isShownByOthers)
    keepInCookie(key, token ?? '', isDirectOnly ? 0 : ATTRIBUTION_WINDOW_HOURS[span])
}
