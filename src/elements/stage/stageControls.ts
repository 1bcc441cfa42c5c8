/** How other features turn the pages of the deck that this page presents. */
interface DeckControl {
  deckId: string
  /** From 1. */
  page: number
  total?: number
  next: () => void
  previous: () => void
}

/** How other features start and pause a video or a sound. */
export interface PlayerControl {
  elementId?: string
  isPlaying: () => boolean
  play: () => void
  pause: () => void
}

/** How other features turn the classic wheel. */
interface SpinWheelControl {
  elementId: string
  canSpin: boolean
  isSpinning: boolean
  spin: () => void
}

export interface StageControls {
  presentation: { current: DeckControl | null }
  video: { current: PlayerControl | null }
  audio: { current: PlayerControl | null }
  spinWheel: { current: SpinWheelControl | null }
}

/** The controls of the elements that this page operates; each is null while there is no such element on stage. */
export const stageControls: StageControls = {
  presentation: { current: null },
  video: { current: null },
  audio: { current: null },
  spinWheel: { current: null },
}
