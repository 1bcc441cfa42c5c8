/*
 * Draws a canvas as a still picture, with its boxes placed in percent so that they scale with it.
 * Icon, colors and position come from the helpers that the editable canvas uses too. It is built
 * of spans hidden from assistive technology, so it can sit inside a button that has its own words.
 */
import { cn } from '@/lib/look/classNames'
import type { SceneCanvasItem } from '@/stage/rules/scenes/sceneCanvas'
import { canvasLookOf, canvasPlaceOf } from './canvasLooks'

interface ThumbnailProps {
  items: readonly SceneCanvasItem[]
  /**
   * Makes the icons smaller; the words keep their size.
   */
  compact?: boolean
  className?: string
}

/** A canvas as a small picture: each box in the colors of its kind. Boxes too narrow for words show their icon. */
export function SceneCanvasThumbnail({ items, compact = false, className }: ThumbnailProps) {
  return (
    <span aria-hidden className={cn('scene-canvas overflow-hidden rounded-lg', className)}>
      {items.map((item) => {
        // A background shows its colors alone; other boxes fall back to the label when their text
        // is empty.
        const { Icon, colors } = canvasLookOf(item.type)
        return (
          <span
            key={item.id}
            style={canvasPlaceOf(item)}
            className={cn(
              '@container absolute flex items-center justify-center gap-1 overflow-hidden rounded-sm border px-0.5',
              colors,
            )}
          >
            {item.type !== 'background' && (
              <>
                <Icon className={cn('max-h-full shrink-0', compact ? 'size-2.5' : 'size-3')} />
                <span className="truncate text-[9px] font-medium @max-[3.25rem]:hidden">
                  {item.text || item.label}
                </span>
              </>
            )}
          </span>
        )
      })}
    </span>
  )
}
