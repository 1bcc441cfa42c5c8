/** How much a phone must spare itself. */
export const THERMAL_LEVEL = { NORMAL: 0, REDUCED: 1, MINIMAL: 2 } as const
export type ThermalLevel = (typeof THERMAL_LEVEL)[keyof typeof THERMAL_LEVEL]

export interface CaptureCaps {
  frameRate: number
  maxLongEdge: number
}

const CAPS: Record<ThermalLevel, CaptureCaps> = {
  [THERMAL_LEVEL.NORMAL]: { frameRate: 20, maxLongEdge: 854 },
  [THERMAL_LEVEL.REDUCED]: { frameRate: 15, maxLongEdge: 640 },
  [THERMAL_LEVEL.MINIMAL]: { frameRate: 10, maxLongEdge: 640 },
}

/** The most that a phone's camera may send at a thermal level. */
export const getThermalCaptureCaps = (level: ThermalLevel): CaptureCaps => CAPS[level]
