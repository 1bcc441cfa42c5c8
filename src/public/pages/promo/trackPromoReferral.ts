import { idText } from '@protocol/fields'
import { readStorageItem, writeStorageItem } from '@/lib/platform/storage'
import {
  isReferralOnStage,
  saveReferralAttribution,
  trackReferralClick,
} from '@/lib/referrals/referralAttribution'

const PROMO_TRACK_WINDOW_MS = 15_000

/** Credits a visit to an affiliate's code. `countedClick` is the id of a click that the link's redirect has counted. */
export async function trackPromoReferral(refCode: string, countedClick: string): Promise<void> {
  if (!refCode || isReferralOnStage()) return
  if (/^[0-9a-f]{24}$/i.test(countedClick)) return saveReferralAttribution({ refCode, clickId: countedClick })
  const key = `halvo_ref_last_tracked_${refCode}`
  if (Date.now() - Number(readStorageItem('localStorage', key)) < PROMO_TRACK_WINDOW_MS) return
  const answer = await trackReferralClick(refCode).catch(() => null)
  const clickId = idText(answer?.click_id)
  if (!clickId) return
  saveReferralAttribution({ refCode, clickId })
  writeStorageItem('localStorage', key, String(Date.now()))
}
