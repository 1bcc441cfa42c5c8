import type { CSSProperties } from 'react'
import type { LoaderBrand } from './loaderBrand'
import type { LoaderTone } from './LoaderScene'

export interface LoaderMarkProps {
  /** A number of pixels, or any CSS length. */
  size?: number | string
  tone?: LoaderTone
  brand?: LoaderBrand | 'neutral' | null
  className?: string
  style?: CSSProperties
}

/** The bare scene, for cards and players that bring their own words. */
export const LoaderMark = ({ size = 56 }: LoaderMarkProps) => (
  <span className="sl sl--bare" style={{ width: size }} />
)
