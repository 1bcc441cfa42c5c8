import { text } from '@/lib/language/text'

const SIDE_PX = 16
/** Browsers may change a pixel by this much, of 255: nobody sees the difference. */
const MAX_CHANGE = 32

/** What a signer reads when the browser hides their drawing. */
export const DRAWING_IS_HIDDEN = text(
  'Your browser hides from this page what you draw. Type your signature if you can, or sign in another browser.',
)

/**
 * Whether the page can read what is drawn on it. Against tracking, some browsers return noise or
 * white instead, which would be stored as somebody's signature.
 */
export function canReadDrawings(): boolean {
  const canvas = Object.assign(document.createElement('canvas'), { width: SIDE_PX, height: SIDE_PX })
  const pen = canvas.getContext('2d')
  pen?.fillRect(0, 0, SIDE_PX, SIDE_PX / 2)
  const covers = pen?.getImageData(0, 0, SIDE_PX, SIDE_PX).data.filter((_, index) => index % 4 === 3)
  return !covers?.some((cover, index) => Math.abs(cover - (index < covers.length / 2 ? 255 : 0)) > MAX_CHANGE)
}
