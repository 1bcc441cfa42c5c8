import { useLayoutEffect, useState } from 'react'
import { watchLayout } from './watchLayout'

/** What a menu needs around it: its distance from the trigger and from the edges of the window. */
const CLEARANCE_PX = 12

type Size = Record<'width' | 'height', number>
type Side = 'left' | 'right'

/**
 * The side of its trigger on which a long menu has the whole height of the window; none where it fits above or below
 * the trigger, or has no room beside it.
 */
export function roomySide(
  menu: Size,
  trigger: Record<'left' | 'right' | 'top' | 'bottom', number>,
  window: Size,
): Side | undefined {
  const height = Math.max(trigger.top, window.height - trigger.bottom) - CLEARANCE_PX
  if (menu.height <= height) return undefined
  const [left, right] = [trigger.left, window.width - trigger.right]
  if (menu.width > Math.max(left, right) - CLEARANCE_PX) return undefined
  return left >= right ? 'left' : 'right'
}

/** Places a menu beside its trigger if it is too long for the space above and below. */
export function useRoomySide(menu: HTMLElement | null): Side | undefined {
  const [side, setSide] = useState<Side>()
  // Before the first paint, so that no menu is seen to jump.
  useLayoutEffect(() => {
    const page = menu?.ownerDocument
    const trigger = menu?.id
      ? page?.querySelector<HTMLElement>(`[aria-controls="${CSS.escape(menu.id)}"]`)
      : null
    if (!menu || !page || !trigger) return
    const measure = () => {
      const { clientWidth: width, clientHeight: height } = page.documentElement
      const size = { width: menu.offsetWidth, height: menu.scrollHeight }
      setSide(roomySide(size, trigger.getBoundingClientRect(), { width, height }))
    }
    measure()
    return watchLayout([trigger, menu], measure)
  }, [menu])
  return side
}
