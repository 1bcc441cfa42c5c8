const SLIDE_ASPECT = 16 / 9
const SIDE_COLUMN_WIDTH_PX = 224
const STAGE_MARGIN_PX = 32
export const BAR_HEIGHT_PX = 74
const NOTES_BESIDE_FROM_WIDTH_PX = 720
const NOTES_BELOW_HEIGHT_PX = 170

/** Whether the slide gets much larger with its bar beside it than under it, as on a phone held sideways. */
export function presenterBarBeside(width: number, height: number, barHeight: number): boolean {
  const [innerWidth, innerHeight] = [width - STAGE_MARGIN_PX, height - STAGE_MARGIN_PX]
  const below = Math.min(innerWidth, (innerHeight - barHeight) * SLIDE_ASPECT)
  const beside = Math.min(innerWidth - SIDE_COLUMN_WIDTH_PX, innerHeight * SLIDE_ASPECT)
  return beside > below * 1.25
}

/** Where the speaker notes stand; on a small stage they take the slide's place. */
export type NotesLayout = 'beside' | 'below' | 'replace'

export function chooseNotesLayout(width: number, height: number, isBarBeside: boolean): NotesLayout {
  if (width - (isBarBeside ? SIDE_COLUMN_WIDTH_PX : 0) >= NOTES_BESIDE_FROM_WIDTH_PX) return 'beside'
  const free = height - STAGE_MARGIN_PX - BAR_HEIGHT_PX - (width - STAGE_MARGIN_PX) / SLIDE_ASPECT
  return !isBarBeside && free >= NOTES_BELOW_HEIGHT_PX ? 'below' : 'replace'
}
