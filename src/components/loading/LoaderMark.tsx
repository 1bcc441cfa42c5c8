import type { CSSProperties } from 'react'
import { isRecorderMode } from '@/lib/live/recorderMode'
import { cn } from '@/lib/look/classNames'
import { resolveLoaderBrand, type LoaderBrand } from './loaderBrand'
import { LoaderPicture } from './LoaderPicture'
import { usePageTone, type LoaderTone } from './loaderTone'
import { useLoaderScene } from './useLoaderScene'

export interface LoaderMarkProps {
  /** A number of pixels, or any CSS length. */
  size?: number | string
  /** The tone of the ground it stands on; that of the page's theme unless said otherwise. */
  tone?: LoaderTone
  brand?: LoaderBrand | null
  className?: string
  style?: CSSProperties
}

/** The bare scene, for cards and players that bring their own words. */
export function LoaderMark({ size = 56, tone, brand, className, style }: LoaderMarkProps) {
  const pageTone = usePageTone()
  const { scene, attach } = useLoaderScene<HTMLSpanElement>()
  if (isRecorderMode()) return null
  const { isNeutral, vars } = resolveLoaderBrand(brand)
  const sizeVar = { '--sl-size': typeof size === 'number' ? `${size}px` : size } as CSSProperties
  return (
    <span
      ref={attach}
      className={cn('sl sl--bare', className)}
      data-sl-scene={scene.id}
      data-sl-tone={tone ?? pageTone}
      data-sl-brand={isNeutral ? 'neutral' : undefined}
      style={{ ...sizeVar, ...vars, ...style }}
    >
      <LoaderPicture scene={scene} />
    </span>
  )
}
