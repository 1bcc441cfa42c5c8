import { choiceOf, cutText, idText, numberOf, recordOf, textOf } from '@protocol/fields'

export type TalkingPointStyle = 'lower-third' | 'ribbon' | 'pill' | 'headline'

/** The data of a talking point. */
export interface TalkingPointPayload {
  name: string
  text: string
  style: TalkingPointStyle
  color: string
  background: string
  icon: string
  /** 0: it stays until it is taken down. */
  auto_hide_ms: number
  order: number
  brand_kit_id: string | null
}

/** One of the four styles, however it is spelled; a ribbon for anything else. */
const normalizeTalkingPointStyle = (style: unknown): TalkingPointStyle =>
  choiceOf(
    textOf(style)
      .trim()
      .toLowerCase()
      .replace(/^lower[ _]?third$/, 'lower-third'),
    ['lower-third', 'pill', 'headline'],
    'ribbon',
  )

/** A talking point is named by the start of its text. */
export const talkingPointName = (message: string): string => cutText(message, 50) || 'Talking Point'

/** A stored talking point with every field filled. */
export function readTalkingPoint(data: unknown): TalkingPointPayload {
  const stored = recordOf(data)
  return {
    name: talkingPointName(textOf(stored.text)),
    text: textOf(stored.text),
    style: normalizeTalkingPointStyle(stored.style),
    color: textOf(stored.color) || '#ffffff',
    background: textOf(stored.background) || '#6a1fbf',
    icon: textOf(stored.icon),
    auto_hide_ms: Math.max(0, numberOf(stored.auto_hide_ms)),
    order: numberOf(stored.order),
    brand_kit_id: idText(stored.brand_kit_id) || null,
  }
}

/** Gives a talking point the primary and the text color of a brand kit. */
export function applyTalkingPointBrandKit(point: TalkingPointPayload, kit: unknown): TalkingPointPayload {
  const { id, colors } = recordOf(kit)
  return {
    ...point,
    background: textOf(recordOf(colors).primary) || point.background,
    color: textOf(recordOf(colors).text) || point.color,
    brand_kit_id: idText(id) || point.brand_kit_id,
  }
}

/** A new, empty lower third, in the colors of the kit if there is one. */
export const createTalkingPointDefaults = (kit?: unknown): TalkingPointPayload =>
  applyTalkingPointBrandKit(readTalkingPoint({ style: 'lower-third' }), kit)
