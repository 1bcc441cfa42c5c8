import { type OwnerBrandRecords, resolveOwnerBranding } from '@/lib/branding/ownerBrand'
import { cn } from '@/lib/look/classNames'
import { BrandLogo } from './BrandLogo'

interface HostLogoProps extends Pick<OwnerBrandRecords, 'ownerBrand'> {
  size: number
  className?: string
}

/** The logo of a host's own brand, or its name where it has none. Without a brand, that of the site. */
export function HostLogo({ ownerBrand, size, className }: HostLogoProps) {
  const { isCustom, hasCustomLogo, logoUrl, name } = resolveOwnerBranding({ ownerBrand })
  if (!isCustom) return <BrandLogo size={size} className={className} />
  if (!hasCustomLogo) return <span className={cn('min-w-0 truncate font-semibold', className)}>{name}</span>
  return (
    <img
      src={logoUrl}
      alt={name}
      className={cn('max-w-40 shrink-0 object-contain', className)}
      style={{ height: size }}
    />
  )
}
