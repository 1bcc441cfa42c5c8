import { listOf, recordOf } from '@protocol/fields'
import { requestJson } from '@/lib/api/requestJson'
import { getAnalyticsSessionId } from '@/lib/platform/analyticsSession'
import { readStorageItem, writeStorageItem } from '@/lib/platform/storage'
import { firstText } from '../model/eventFields'

/** Whom a registration is credited to. */
export interface LandingAttribution {
  type: 'cohost' | 'tier1' | 'tier2' | 'affiliate' | 'organic'
  token: string | null
  src?: string
}

const WEEK_MINUTES = 10_080
const WINDOW_MINUTES = new Map([
  ['24h', 1440],
  ['48h', 2880],
  ['live_only', 480],
])

const referralKey = (eventId: string) => `halvo_ref_${encodeURIComponent(eventId)}`

/** The value of the first cookie whose name fits; none where cookies are refused, as in some frames. */
function readCookie(fits: (name: string) => boolean): string {
  try {
    const cookies = document.cookie.split(';').map((cookie) => cookie.trim().split('='))
    const [, ...value] = cookies.find(([name = '']) => fits(name)) ?? []
    return decodeURIComponent(value.join('='))
  } catch {
    return ''
  }
}

/** Read when the form is sent: a co-host comes first, then a share link, then an affiliate. */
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

/** Remembers the first share link by which a visitor came, for as long as the event credits it, and counts its click. */
export async function captureReferral(eventId: string, token: string, src: string | null): Promise<void> {
  const key = referralKey(eventId)
  if (readCookie((name) => name === key)) return
  writeStorageItem('sessionStorage', key, token)
  if (src) writeStorageItem('sessionStorage', `${key}_src`, src)
  const body = {
    event_id: eventId,
    token,
    src,
    referrer: document.referrer || null,
    screen_resolution: `${screen.width}x${screen.height}`,
    analytics_session_id: getAnalyticsSessionId(),
  }
  requestJson('/functions/event-share-link-click', { method: 'POST', body, token: null }).catch(() => {})
  const path = `/entities/event-attribution-settings?event_id=${encodeURIComponent(eventId)}`
  const [settings] = listOf(await requestJson<unknown>(path, { token: null }).catch(() => []))
  const minutes =
    WINDOW_MINUTES.get(firstText(recordOf(settings), 'attribution_window', 'attributionWindow')) ??
    WEEK_MINUTES
  const expires = new Date(Date.now() + minutes * 60_000).toUTCString()
  document.cookie = `${key}=${encodeURIComponent(token)}; expires=${expires}; path=/; SameSite=Lax`
}
