const SLIDE_ASPECT = 16 / 9
const SIDE_COLUMN_WIDTH_PX = 224
const STAGE_MARGIN_PX = 32
export const BAR_HEIGHT_PX = 74
const NOTES_PX = { width: 320, leastHeight: 168, gap: 12 }
const LEAST_SLIDE_WIDTH_PX = 160

/** Whether the slide gets much larger with its bar beside it than under it, as on a phone held sideways. */
export function presenterBarBeside(width: number, height: number, barHeight: number): boolean {
  const [innerWidth, innerHeight] = [width - STAGE_MARGIN_PX, height - STAGE_MARGIN_PX]
  const below = Math.min(innerWidth, (innerHeight - barHeight) * SLIDE_ASPECT)
  const beside = Math.min(innerWidth - SIDE_COLUMN_WIDTH_PX, innerHeight * SLIDE_ASPECT)
  return beside > below * 1.25
}

/** Where the speaker notes stand. They replace the slide only if it would be tiny beside them. */
export type NotesLayout = 'beside' | 'below' | 'replace'

export function chooseNotesLayout(width: number, height: number, isBarBeside: boolean): NotesLayout {
  const innerWidth = width - STAGE_MARGIN_PX - (isBarBeside ? SIDE_COLUMN_WIDTH_PX : 0)
  const innerHeight = height - STAGE_MARGIN_PX - (isBarBeside ? 0 : BAR_HEIGHT_PX)
  const heightOfNotes = Math.max(NOTES_PX.leastHeight, innerHeight * 0.4)
  // The width of the slide with the notes beside it, and with the notes below.
  const beside = Math.min(innerWidth - NOTES_PX.width - NOTES_PX.gap, innerHeight * SLIDE_ASPECT)
  const below = Math.min(innerWidth, (innerHeight - heightOfNotes - NOTES_PX.gap) * SLIDE_ASPECT)
  if (Math.max(beside, below) < LEAST_SLIDE_WIDTH_PX) return 'replace'
  return beside >= below ? 'beside' : 'below'
}
