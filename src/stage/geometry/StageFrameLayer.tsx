import { type ComponentProps, useLayoutEffect, useState } from 'react'
import { cn } from '@/lib/look/classNames'
import { type TilesBounds, watchVisibleTilesBounds } from './visibleTilesBounds'

interface TileSearch {
  /** Finds the tiles; without it nothing is measured. */
  selector?: string
  /** Finds the stage box, when the layer does not lie beside it. */
  scope?: string
}

/** The box around the tiles beside the layer; null if there are none, or only small ones. */
export function useVisibleVideoTilesBounds(layer: Element | null, { selector, scope }: TileSearch) {
  const [bounds, setBounds] = useState<TilesBounds | null>(null)
  useLayoutEffect(() => {
    const container = (scope ? document.querySelector(scope) : layer)?.parentElement
    if (!layer || !container || !selector) return undefined
    const stop = watchVisibleTilesBounds({ container, selector, layer, onChange: setBounds })
    return () => {
      stop()
      setBounds(null)
    }
  }, [layer, selector, scope])
  return bounds
}

/** The box for overlays: it lies over the visible tiles, or over the whole stage without a selector. */
export function StageFrameLayer({
  selector,
  scope,
  className,
  style,
  ...rest
}: TileSearch & ComponentProps<'div'>) {
  const [layer, setLayer] = useState<HTMLElement | null>(null)
  const box = useVisibleVideoTilesBounds(layer, { selector, scope })
  return (
    <div
      {...rest}
      ref={setLayer}
      data-stage-frame-layer=""
      className={cn('absolute', !box && 'inset-0', className)}
      style={box ? { ...style, left: box.x, top: box.y, width: box.w, height: box.h } : style}
    />
  )
}
