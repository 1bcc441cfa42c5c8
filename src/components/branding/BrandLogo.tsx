/*
 * Shows the current brand's logo as a square image with rounded corners, or hands size, class and
 * style to the product logo when the brand has no logo address.
 */
import type { CSSProperties } from 'react'
import { useBranding } from '@/lib/branding/WhiteLabelBrandingProvider'
import { AppLogo, logoRadius } from './AppLogo'

export interface BrandLogoProps {
  size?: number
  className?: string
  style?: CSSProperties
}

/** The logo of the brand this page runs under; the product's own where there is none. */
export const BrandLogo = ({ size = 64, className, style }: BrandLogoProps) => {
  const { name, logoUrl } = useBranding()
  // Hidden from screen readers, unlike the brand's image, which is announced by the brand's name.
  if (!logoUrl) return <AppLogo size={size} className={className} style={style} ariaHidden />
  return (
    <img
      src={logoUrl}
      alt={name}
      width={size}
      height={size}
      draggable={false}
      className={className}
      style={{
        width: size,
        height: size,
        objectFit: 'contain',
        flexShrink: 0,
        display: 'block',
        borderRadius: logoRadius(size),
        ...style,
      }}
    />
  )
}
