import { Component, type ReactNode } from 'react'
import { prefersReducedMotion } from '@/lib/motion/reducedMotion'

const GLIDE = { duration: 450, easing: 'cubic-bezier(0.22, 1, 0.36, 1)' }

type Places = Map<HTMLElement, DOMRect>

interface GlidingWrapsProps {
  root: HTMLElement | null
  /** Changes when a card comes or goes. */
  arrangement: string
  children: ReactNode
}

/** The transform that draws a wrap where it stood before. */
function backToPlace(wrap: HTMLElement, before: DOMRect): string | null {
  const now = wrap.getBoundingClientRect()
  if (!now.width) return null
  const zoom = now.width / wrap.offsetWidth
  const x = (before.left + before.width / 2 - now.left - now.width / 2) / zoom
  const y = (before.top + before.height / 2 - now.top - now.height / 2) / zoom
  const scale = Math.min(before.width / now.width, before.height / now.height)
  return `translate(${x}px, ${y}px) scale(${scale})`
}

function glideFrom(places: Places) {
  const wraps = [...places]
  for (const [wrap] of wraps) {
    wrap.style.transform = ''
    for (const animation of wrap.getAnimations()) if (animation.id === 'glide') animation.cancel()
  }
  const moves = wraps.map(([wrap, before]) => ({ wrap, transform: backToPlace(wrap, before) }))
  for (const { wrap, transform } of moves) {
    if (!transform) continue
    if (wrap.classList.contains('is-leaving')) wrap.style.transform = transform
    else if (!prefersReducedMotion())
      wrap.animate({ transform: [transform, 'none'] }, { ...GLIDE, id: 'glide' })
  }
}

/**
 * When a card comes or goes, its neighbors change place and size. This lets them glide there, and
 * holds a leaving card where it was. Only class components have `getSnapshotBeforeUpdate`.
 */
export class GlidingWraps extends Component<GlidingWrapsProps> {
  override getSnapshotBeforeUpdate({ arrangement }: GlidingWrapsProps): Places | null {
    const { root } = this.props
    if (!root || arrangement === this.props.arrangement) return null
    const wraps = root.querySelectorAll<HTMLElement>('.hve-wrap')
    return new Map(Array.from(wraps, (wrap) => [wrap, wrap.getBoundingClientRect()]))
  }

  override componentDidUpdate(_props: GlidingWrapsProps, _state: unknown, places: Places | null) {
    // Runs before the next paint, without forcing a layout in the task that drew the cards.
    if (places) requestAnimationFrame(() => glideFrom(places))
  }

  override render() {
    return this.props.children
  }
}
