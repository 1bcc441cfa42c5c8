import type { ComponentProps } from 'react'
import { PRODUCT_LOGO_URL, PRODUCT_NAME } from '@/lib/branding/productBrand'

export interface AppLogoProps extends Omit<ComponentProps<'img'>, 'src' | 'width' | 'height'> {
  size?: number
  ariaHidden?: boolean
}

/** Corner radius of a logo that is drawn `size` pixels wide. */
export const logoRadius = (size: number): number => Math.max(8, Math.round(size * 0.22))

/** The product's own logo, whatever brand the page runs under. */
export const AppLogo = ({
  size,
  style,
  alt = PRODUCT_NAME,
  draggable = false,
  ariaHidden = false,
  ...rest
}: AppLogoProps) => (
  <img
    {...rest}
    src={PRODUCT_LOGO_URL}
    alt={ariaHidden ? '' : alt}
    aria-hidden={ariaHidden || undefined}
    draggable={draggable}
    width={size}
    height={size}
    style={{
      objectFit: 'contain',
      flexShrink: 0,
      display: 'block',
      ...(size === undefined ? {} : { width: size, height: size, borderRadius: logoRadius(size) }),
      ...style,
    }}
  />
)
