import type { ComponentProps, CSSProperties } from 'react'
import type { LoaderBrand } from './loaderBrand'

export type LoaderVariant = 'screen' | 'page' | 'panel' | 'compact' | 'inline'
export type LoaderTone = 'dark' | 'light'

export interface LoaderSceneProps extends Omit<ComponentProps<'div'>, 'ref'> {
  variant?: LoaderVariant
  /** What is being loaded; read out, and shown under or instead of the scene's lines. */
  label?: string
  tone?: LoaderTone
  brand?: LoaderBrand | 'neutral' | null
  style?: CSSProperties
}

/** The one loading state of the product: an animated scene, its line of copy and a status for screen readers. */
export const LoaderScene = ({ variant = 'panel', label = '', children }: LoaderSceneProps) => (
  <div className={`sl sl--${variant}`} role="status">
    {label}
    {children}
  </div>
)
