import { recordOf, textOf } from '@protocol/fields'

const SIZE_CLASSES = new Map([
  ['small', 'px-2.5 py-1 text-xs'],
  ['large', 'px-5 py-2 text-sm'],
])

/** How a room's own call-to-action button looks; null when the room shows none. */
export function customButtonStyle(settings: unknown) {
  const { enabled, text, url, bg_color, text_color, size } = recordOf(settings)
  if (!enabled || !textOf(text)) return null
  return {
    text: textOf(text),
    url: textOf(url) || '#',
    style: { backgroundColor: textOf(bg_color) || '#a64dff', color: textOf(text_color) || '#ffffff' },
    sizeClassName: SIZE_CLASSES.get(textOf(size)) ?? 'px-3.5 py-1.5 text-sm',
  }
}

/** The button's settings as a room's record has them. */
export const customButtonOfRoom = (room: Readonly<Record<string, unknown>>) => ({
  enabled: room.customButtonEnabled,
  text: room.customButtonText,
  url: room.customButtonUrl,
})
