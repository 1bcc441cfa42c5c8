import { isRecorderMode } from '@/lib/live/recorderMode'
import { isPhoneThermalGovernorEnabled } from '@/lib/platform/device'

/** How much a device receives at once. Profiles are constants, so a change of profile is a change of identity. */
export interface SubscriptionBudget {
  /** Cameras on screen. */
  readonly VISIBLE_VIDEO_MAX: number
  /** Cameras off screen that are kept ready. */
  readonly WARM_VIDEO_MAX: number
  /** Speakers off screen. */
  readonly ACTIVE_SPEAKER_VIDEO_MAX: number
  readonly ACTIVE_SPEAKER_AUDIO_MAX: number
  /** Remote uids with any subscription, translation voices included. */
  readonly HARD_CEILING: number
  /** Up to this many pictures all come in full size. */
  readonly LARGE_TILE_MAX: number
}

export const DESKTOP_SUBSCRIPTION_BUDGET: SubscriptionBudget = Object.freeze({
  VISIBLE_VIDEO_MAX: 36,
  WARM_VIDEO_MAX: 6,
  ACTIVE_SPEAKER_VIDEO_MAX: 2,
  ACTIVE_SPEAKER_AUDIO_MAX: 12,
  HARD_CEILING: 45,
  LARGE_TILE_MAX: 4,
})

const profile = (changes: Partial<SubscriptionBudget>): SubscriptionBudget =>
  Object.freeze({ ...DESKTOP_SUBSCRIPTION_BUDGET, ...changes })
const PHONE = { VISIBLE_VIDEO_MAX: 6, WARM_VIDEO_MAX: 0, ACTIVE_SPEAKER_VIDEO_MAX: 1, LARGE_TILE_MAX: 1 }

/** A strong computer spends its warm cameras on a larger gallery. */
const DESKTOP_BOOSTED_SUBSCRIPTION_BUDGET = profile({ VISIBLE_VIDEO_MAX: 42, WARM_VIDEO_MAX: 0 })
const RECORDER_SUBSCRIPTION_BUDGET = profile({ VISIBLE_VIDEO_MAX: 25, WARM_VIDEO_MAX: 0 })
export const PHONE_SUBSCRIPTION_BUDGET = profile(PHONE)
const PHONE_REDUCED_SUBSCRIPTION_BUDGET = profile(PHONE)
const PHONE_MINIMAL_SUBSCRIPTION_BUDGET = profile({ ...PHONE, LARGE_TILE_MAX: 0 })

const PHONE_BUDGETS = {
  normal: PHONE_SUBSCRIPTION_BUDGET,
  reduced: PHONE_REDUCED_SUBSCRIPTION_BUDGET,
  minimal: PHONE_MINIMAL_SUBSCRIPTION_BUDGET,
}
const STRONG_HARDWARE = { processors: 8, memoryGb: 8 }
/** Room for screen shares that may still come. */
const BOOST_HEADROOM = 2

let thermalLevel: keyof typeof PHONE_BUDGETS = 'normal'

/** Stores the phone's thermal level (0 normal, 1 reduced, 2 minimal); returns whether it changed. */
export function setSubscriptionThermalLevel(level = 0): boolean {
  const before = thermalLevel
  thermalLevel = level >= 1 ? 'reduced' : 'normal'
  if (level >= 2) thermalLevel = 'minimal'
  return thermalLevel !== before
}

/** The level that a phone's profile follows. */
export const getSubscriptionThermalLevel = () => thermalLevel

/** Whether a hot phone should receive as little as it can. */
export const isSubscriptionBudgetReduced = () => isPhoneThermalGovernorEnabled() && thermalLevel !== 'normal'

function hasStrongHardware(): boolean {
  const { hardwareConcurrency = 0, deviceMemory = 0 } = (globalThis.navigator ?? {}) as {
    hardwareConcurrency?: number
    deviceMemory?: number
  }
  return hardwareConcurrency >= STRONG_HARDWARE.processors && deviceMemory >= STRONG_HARDWARE.memoryGb
}

/** The profile of this device. Only with the number of remote uids can it be the boosted one. */
export function getSubscriptionBudget(remoteCount = Infinity): SubscriptionBudget {
  if (isPhoneThermalGovernorEnabled()) return PHONE_BUDGETS[thermalLevel]
  if (isRecorderMode()) return RECORDER_SUBSCRIPTION_BUDGET
  const fits = remoteCount >= 0 && remoteCount + BOOST_HEADROOM <= DESKTOP_SUBSCRIPTION_BUDGET.HARD_CEILING
  return fits && hasStrongHardware() ? DESKTOP_BOOSTED_SUBSCRIPTION_BUDGET : DESKTOP_SUBSCRIPTION_BUDGET
}
