/*
 * Draws a decorative icon for a kind on a tile tinted for that kind, stronger and slightly larger
 * when active; the icon is hidden from screen readers, so the surrounding control has to carry the
 * name.
 */
import { createElement } from 'react'
import { getElementKindStyle } from '@/lib/elements/elementKindColors'
import { cn } from '@/lib/look/classNames'
import { getElementTypeIcon } from './elementTables'

/**
 * Both states need the same three keys, because one or the other is passed whole to
 * getElementKindStyle.
 */
const ALPHAS = {
  resting: { backgroundAlpha: 0.1, borderAlpha: 0.26, shadowAlpha: 0.08 },
  active: { backgroundAlpha: 0.18, borderAlpha: 0.42, shadowAlpha: 0.16 },
}

/** The pictogram of a kind on a tile of its color. */
export function ElementKindTile({
  kind,
  isActive = false,
  className,
}: {
  kind: string
  isActive?: boolean
  className?: string
}) {
  return (
    <span
      className={cn(
        'grid size-8 shrink-0 place-items-center rounded-lg transition-transform',
        isActive ? 'scale-110' : 'group-hover:scale-105',
        className,
      )}
      style={getElementKindStyle(kind, isActive ? ALPHAS.active : ALPHAS.resting)}
    >
      {createElement(getElementTypeIcon(kind), {
        'aria-hidden': true,
        className: 'size-1/2 not-dark:brightness-65',
      })}
    </span>
  )
}
