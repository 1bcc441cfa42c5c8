/** How other features turn the classic wheel. */
export interface SpinWheelControl {
  elementId: string
  canSpin: boolean
  isSpinning: boolean
  spin: () => void
}

/** The control of the wheel that this page operates; null while there is none. */
export const stageWheelControl: { current: SpinWheelControl | null } = { current: null }
