import { readStoredRecord } from '@/lib/platform/storage'
import { requestJson } from '../api/requestJson'
import { parseUrl } from '../links/parseUrl'
import { writeStorageItem } from '../platform/storage'
import { BUILD_ENV } from '../settings/buildEnv'

const STORAGE_KEY = 'halvo.referral'

export interface ReferralAttribution {
  readonly refCode: string
  readonly clickId: string
}

/**
 * Whether a host shows the page on a stage, to people who have followed no link. It must not make them a partner's
 * customers. Its own links still name the partner.
 */
export const isReferralOnStage = (): boolean => window.parent !== window

/** Keeps who sent this visitor, for a sign-up or purchase later on. */
export function saveReferralAttribution(attribution: ReferralAttribution): void {
  writeStorageItem('localStorage', STORAGE_KEY, JSON.stringify(attribution))
}

/** Who sent this visitor; null when nobody did. */
export function readReferralAttribution(): ReferralAttribution | null {
  const { refCode, clickId } = readStoredRecord('localStorage', STORAGE_KEY)
  return typeof refCode === 'string' && typeof clickId === 'string' ? { refCode, clickId } : null
}

const AS_STRANGER = { token: null, credentials: 'omit', failsOn: 'status' } as const

/** Counts a press on a referral link, unless it is the visitor's own; the answer names the recorded click. */
export async function trackReferralClick(
  slug: string,
  { dest }: { readonly dest?: string } = {},
): Promise<{ click_id?: unknown }> {
  const query = new URLSearchParams({ slug, track_only: '1', ...(dest ? { dest } : {}) })
  return requestJson(`/affiliate/redirect?${query}`, { credentials: 'omit', failsOn: 'status' })
}

/** Tells the platform that somebody is about to sign up through a referral, before there is an account. */
export async function recordReferralIntent(email: string, refCode: string): Promise<void> {
  const body = { email, refCode }
  await requestJson('/affiliate/intent', { ...AS_STRANGER, method: 'POST', body, timeoutMs: 4_000 })
}

/** The page of the white-label program, credited to a referral code and its click. */
export function buildWhiteLabelProgramUrl(slug: string, clickId: string | null): string {
  const page = typeof window === 'undefined' ? undefined : window.location.origin
  const url = parseUrl(BUILD_ENV.WHITE_LABEL_PROGRAM_URL ?? '', page)
  if (!url) return '/'
  if (slug) url.searchParams.set('ref', slug)
  if (slug && clickId) url.searchParams.set('rc', clickId)
  return url.href
}
