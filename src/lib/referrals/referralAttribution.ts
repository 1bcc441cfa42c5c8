import { parseUrl } from '../links/parseUrl'
import { BUILD_ENV } from '../settings/buildEnv'
import { API_BASE_URL } from '../settings/appParams'
import { readStorageItem, writeStorageItem } from '../platform/storage'

const STORAGE_KEY = 'halvo.referral'

export interface ReferralAttribution {
  readonly refCode: string
  readonly clickId: string
}

/** Keeps who sent this visitor, for a sign-up or purchase later on. */
export function saveReferralAttribution(attribution: ReferralAttribution): void {
  writeStorageItem('localStorage', STORAGE_KEY, JSON.stringify(attribution))
}

/** Who sent this visitor; null when nobody did. */
export function readReferralAttribution(): ReferralAttribution | null {
  try {
    const stored = JSON.parse(readStorageItem('localStorage', STORAGE_KEY) ?? 'null') as {
      refCode?: unknown
      clickId?: unknown
    } | null
    return typeof stored?.refCode === 'string' && typeof stored.clickId === 'string'
      ? { refCode: stored.refCode, clickId: stored.clickId }
      : null
  } catch {
    return null
  }
}

/** Counts a press on a referral link; the answer names the recorded click. */
export async function trackReferralClick(
  slug: string,
  { dest }: { readonly dest?: string } = {},
): Promise<{ click_id?: unknown }> {
  const query = new URLSearchParams({ slug, track_only: '1', ...(dest ? { dest } : {}) })
  const response = await fetch(`${API_BASE_URL}/affiliate/redirect?${query}`, { credentials: 'omit' })
  if (!response.ok) throw new Error(`The click was not recorded (${response.status}).`)
  return ((await response.json()) ?? {}) as { click_id?: unknown }
}

/** Tells the platform that somebody is about to sign up through a referral, before there is an account. */
export async function recordReferralIntent(email: string, refCode: string): Promise<void> {
  const response = await fetch(`${API_BASE_URL}/affiliate/intent`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    credentials: 'omit',
    body: JSON.stringify({ email, refCode }),
    signal: AbortSignal.timeout(4_000),
  })
  if (!response.ok) throw new Error(`The referral was not recorded (${response.status}).`)
}

/** The page of the white-label programme, credited to a referral code and its click. */
export function buildWhiteLabelProgramUrl(slug: string, clickId: string | null): string {
  const page = typeof window === 'undefined' ? undefined : window.location.origin
  const url = parseUrl(BUILD_ENV.WHITE_LABEL_PROGRAM_URL ?? '', page)
  if (!url) return '/'
  if (slug) url.searchParams.set('ref', slug)
  if (slug && clickId) url.searchParams.set('rc', clickId)
  return url.href
}
