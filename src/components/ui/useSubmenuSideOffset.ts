import { useEffect, useState } from 'react'
import { watchLayout } from './watchLayout'

export type SidePadding = number | { left?: number; right?: number }

/** Free width, in rem, that a sub-menu needs beside its trigger. */
const SUBMENU_ROOM_REM = 8

interface Viewport {
  left: number
  width: number
}

function visibleViewport({ documentElement, defaultView }: Document): Viewport {
  const visual = defaultView?.visualViewport
  if (visual) return { left: visual.offsetLeft, width: visual.width }
  return { left: 0, width: documentElement.clientWidth || defaultView?.innerWidth || 0 }
}

/**
 * Free width beside a sub-menu's trigger, less the width that the sub-menu needs. If it is
 * negative, the sub-menu must overlap its parent.
 */
export function submenuSpareRoom(
  trigger: { left: number; right: number },
  viewport: Viewport,
  padding: SidePadding,
  rootFontSize: number,
): number {
  const { left = 0, right = 0 } = typeof padding === 'number' ? { left: padding, right: padding } : padding
  const room = Math.max(
    trigger.left - viewport.left - left,
    viewport.left + viewport.width - trigger.right - right,
  )
  return room - SUBMENU_ROOM_REM * rootFontSize
}

/** On narrow screens a sub-menu fits on neither side of its parent: it then overlaps it by as much as it needs. */
export function useSubmenuSideOffset(
  content: HTMLElement | null,
  requested = 0,
  padding: SidePadding = 8,
): number {
  const [spareRoom, setSpareRoom] = useState(Infinity)
  const left = typeof padding === 'number' ? padding : padding.left
  const right = typeof padding === 'number' ? padding : padding.right
  useEffect(() => {
    const page = content?.ownerDocument
    const trigger = content?.id
      ? page?.querySelector<HTMLElement>(`[aria-controls="${CSS.escape(content.id)}"]`)
      : null
    if (!content || !page || !trigger) return
    const measure = () => {
      const rootFontSize = Number.parseFloat(getComputedStyle(page.documentElement).fontSize) || 16
      const box = trigger.getBoundingClientRect()
      setSpareRoom(submenuSpareRoom(box, visibleViewport(page), { left, right }, rootFontSize))
    }
    measure()
    return watchLayout([trigger, content], measure)
  }, [content, left, right])
  return Math.min(requested, spareRoom)
}
