import { readStorageItem, writeStorageItem } from '@/lib/platform/storage'
import {
  buildWhiteLabelProgramUrl,
  isReferralOnStage,
  saveReferralAttribution,
  trackReferralClick,
} from '@/lib/referrals/referralAttribution'

const TRACKING_WINDOW_MS = 15_000
const FALLBACK_DELAY_MS = 2_500
const LAST_TRACKED_PREFIX = 'halvo_ref_last_tracked_whitelabel_'

/** The referral code of an address; empty when it cannot be one. */
export function readReferralSlug(value: string | undefined): string {
  const slug = (value ?? '').trim().toLowerCase()
  return /^[a-z\d-]{1,50}$/.test(slug) ? slug : ''
}

function wasJustTracked(slug: string): boolean {
  const lastTracked = Number(readStorageItem('localStorage', LAST_TRACKED_PREFIX + slug)) || 0
  return Date.now() - lastTracked < TRACKING_WINDOW_MS
}

/** Records the click and returns its id; null when the platform recorded none. */
async function recordClick(slug: string): Promise<string | null> {
  const { click_id: id } = await trackReferralClick(slug, { dest: 'whitelabel' })
  if (typeof id !== 'string' && typeof id !== 'number') return null
  const clickId = String(id)
  if (!clickId) return null
  saveReferralAttribution({ refCode: slug, clickId })
  writeStorageItem('localStorage', LAST_TRACKED_PREFIX + slug, String(Date.now()))
  return clickId
}

/**
 * Opens the program's page once: with the click's id as soon as it is known, or without it if
 * counting fails or takes too long. The returned function cancels that.
 */
export function followReferral(slug: string, leave: (address: string) => void): () => void {
  let hasLeft = false
  const leaveOnce = (clickId: string | null) => {
    clearTimeout(timer)
    if (hasLeft) return
    hasLeft = true
    leave(buildWhiteLabelProgramUrl(slug, clickId))
  }
  const timer = setTimeout(leaveOnce, FALLBACK_DELAY_MS, null)
  if (!slug || isReferralOnStage() || wasJustTracked(slug)) leaveOnce(null)
  else recordClick(slug).then(leaveOnce, () => leaveOnce(null))
  return () => {
    hasLeft = true
    clearTimeout(timer)
  }
}
