import { THERMAL_LEVEL, type ThermalLevel } from '@/realtime/local-media/camera/thermalCaps'

/** The device's own scale. */
export const THERMAL_STATE = { NOMINAL: 0, FAIR: 1, SERIOUS: 2, CRITICAL: 3 } as const

const THERMAL_MIN_CHANGE_GAP_MS = 15_000
const STEP_UP_COOLDOWN_MS = 90_000
const THERMAL_COOLDOWN_MAX_MULTIPLIER = 4

function thermalLevelForState(state: number): ThermalLevel {
  if (state >= THERMAL_STATE.CRITICAL) return THERMAL_LEVEL.MINIMAL
  return state >= THERMAL_STATE.SERIOUS ? THERMAL_LEVEL.REDUCED : THERMAL_LEVEL.NORMAL
}

/** How long the device must stay cool before a step up; longer after each step up that it could not hold. */
export const getThermalStepUpCooldownMs = (failedRecoveries: number): number =>
  STEP_UP_COOLDOWN_MS * Math.min(THERMAL_COOLDOWN_MAX_MULTIPLIER, 2 ** failedRecoveries)

export interface ThermalMove {
  action: 'step-down' | 'step-up'
  level: ThermalLevel
}

interface ThermalFacts {
  currentLevel: ThermalLevel
  state: number
  now: number
  lastChangeAt: number
  /** 0 while the device is not cool. */
  nominalSince: number
  cooldownMs: number
}

/** Down at once and as far as needed, up slowly and one level at a time; null to stay. */
export function decideThermalStep({
  currentLevel,
  state,
  now,
  lastChangeAt,
  nominalSince,
  cooldownMs,
}: ThermalFacts): ThermalMove | null {
  const target = thermalLevelForState(state)
  if (target === currentLevel || now - lastChangeAt < THERMAL_MIN_CHANGE_GAP_MS) return null
  if (target > currentLevel) return { action: 'step-down', level: target }
  const hasCooled = nominalSince > 0 && now - nominalSince >= cooldownMs
  return hasCooled ? { action: 'step-up', level: (currentLevel - 1) as ThermalLevel } : null
}
