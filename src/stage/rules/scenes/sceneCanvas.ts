import { firstField, idText, listOf, numberOrNull, recordOf, textOf } from '@protocol/fields'
import { text } from '@/lib/language/text'

/** One box of a scene's canvas. Place and size are in percent of the stage. */
export interface SceneCanvasItem {
  id: string
  type: string
  label: string
  /** "host" or "speaker" on camera boxes. */
  role: string
  x: number
  y: number
  w: number
  h: number
  z: number
  text: string
  /** The second line of a lower third. */
  title: string
  variant: string
  locked: boolean
}

/** The kinds of box, in the order of the menu. */
export const SCENE_CANVAS_ITEM_TYPES = [
  { type: 'camera', label: text('Camera') },
  { type: 'screen_share', label: text('Screen Share') },
  { type: 'image', label: text('Image / Logo') },
  { type: 'text', label: text('Text') },
  { type: 'lower_third', label: text('Lower Third') },
  { type: 'cta', label: text('CTA') },
  { type: 'qa', label: text('Q&A') },
  { type: 'background', label: text('Background') },
] as const

const SMALLEST_SIDE = 4

/** The value as a number within the range; the lower end for what is no number. */
export const clampToRange = (value: unknown, min: number, max: number) =>
  Math.min(max, Math.max(min, numberOrNull(Number(value)) ?? min))

/** Builds one box of a template. */
export function sceneCanvasItem(
  id: string,
  type: string,
  label: string,
  [x, y, w, h, z = 1]: [x: number, y: number, w: number, h: number, z?: number],
  words?: Partial<Pick<SceneCanvasItem, 'role' | 'text' | 'title' | 'variant'>>,
): SceneCanvasItem {
  return {
    id,
    type,
    label,
    role: '',
    x,
    y,
    w,
    h,
    z,
    text: '',
    title: '',
    variant: 'default',
    locked: false,
    ...words,
  }
}

function normalizeItem(value: unknown, index: number): SceneCanvasItem {
  const item = recordOf(value)
  const type = textOf(item.type)
  const w = clampToRange(firstField(item, 'w', 'width') ?? 28, SMALLEST_SIDE, 100)
  const h = clampToRange(firstField(item, 'h', 'height') ?? 18, SMALLEST_SIDE, 100)
  return {
    id: idText(item.id) || `${type || 'item'}-${index}`,
    type: type || 'text',
    label: textOf(item.label) || textOf(item.name) || type || `Item ${index + 1}`,
    role: textOf(item.role),
    x: clampToRange(firstField(item, 'x', 'left'), 0, 100 - w),
    y: clampToRange(firstField(item, 'y', 'top'), 0, 100 - h),
    w,
    h,
    z: numberOrNull(Number(item.z)) ?? index + 1,
    text: textOf(item.text),
    title: textOf(item.title),
    variant: textOf(item.variant) || 'default',
    locked: !!item.locked,
  }
}

/** Makes any stored or typed-in list of boxes valid. */
export const normalizeSceneCanvasItems = (items: unknown) => listOf(items).map(normalizeItem)

const TEXT_BOX = sceneCanvasItem('text', 'text', 'Text', [10, 80, 34, 10, 8], { text: 'Add text' })

const NEW_BOXES = [
  sceneCanvasItem('camera', 'camera', 'Camera', [12, 12, 38, 36, 4]),
  sceneCanvasItem('screen', 'screen_share', 'Screen Share', [8, 8, 64, 64, 3]),
  sceneCanvasItem('image', 'image', 'Logo', [78, 7, 14, 14, 7]),
  sceneCanvasItem('lower-third', 'lower_third', 'Lower Third', [6, 78, 34, 13, 8], {
    text: 'Speaker Name',
    title: text('Title or Company'),
  }),
  sceneCanvasItem('cta', 'cta', 'CTA', [64, 72, 28, 15, 8], { text: 'Book a Call' }),
  sceneCanvasItem('qa', 'qa', 'Q&A', [62, 18, 30, 36, 6], { text: 'Question' }),
  sceneCanvasItem('background', 'background', 'Background', [0, 0, 100, 100, 0]),
]

/** The box that is added for a type; a text box for an unknown one. */
export function newSceneCanvasItem(type: string, index = 0): SceneCanvasItem {
  const box = NEW_BOXES.find((known) => known.type === type) ?? TEXT_BOX
  const label = type === 'camera' ? `${box.label} ${index + 1}` : box.label
  return { ...box, id: `${box.id}-${Date.now()}`, label }
}
