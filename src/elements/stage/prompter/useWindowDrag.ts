import { useRef, type PointerEvent } from 'react'

const within = (value: number, most: number) => Math.max(0, Math.min(most, value))

/** Pointer handlers for the title bar of a window: they move its parent, and keep it inside the area around that. */
export function useWindowDrag() {
  const grip = useRef<{ x: number; y: number }>(null)
  const release = () => void (grip.current = null)
  return {
    onPointerDown({ target, currentTarget: bar, pointerId, clientX, clientY }: PointerEvent<HTMLElement>) {
      if ((target as Element).closest('button')) return
      const { x, y } = bar.getBoundingClientRect()
      grip.current = { x: clientX - x, y: clientY - y }
      bar.setPointerCapture(pointerId)
    },
    onPointerMove({ currentTarget: bar, clientX, clientY }: PointerEvent<HTMLElement>) {
      const frame = bar.parentElement
      const area = frame?.parentElement
      if (!grip.current || !frame || !area) return
      const { x, y, width } = area.getBoundingClientRect()
      // A preview is drawn scaled.
      const scale = width / area.clientWidth
      const left = within((clientX - grip.current.x - x) / scale, area.clientWidth - frame.offsetWidth)
      const top = within((clientY - grip.current.y - y) / scale, area.clientHeight - frame.offsetHeight)
      frame.style.setProperty('--prompter-left', `${left}px`)
      frame.style.setProperty('--prompter-top', `${top}px`)
    },
    onPointerUp: release,
    onPointerCancel: release,
  }
}
