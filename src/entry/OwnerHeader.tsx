/*
 * Shows who hosts the room: the product's logo and name, or the host's own where a custom brand
 * exists. A custom brand that lacks a logo or a name leaves that part out and never borrows the
 * product's.
 */
import type { ReactNode } from 'react'
import { AppLogo, logoRadius } from '@/components/branding/AppLogo'
import type { OwnerBrand } from '@/lib/branding/ownerBrand'
import { PRODUCT_NAME } from '@/lib/branding/productBrand'
import { useTranslation } from '@/lib/language/translate'

/**
 * Must match the h-9 class of the image below, which is 36 pixels at the default root size.
 */
const LOGO_SIZE = 36

function Logo({ ownerBrand, isNamed }: { ownerBrand: OwnerBrand | null; isNamed: boolean }) {
  const t = useTranslation()
  if (!ownerBrand?.isCustom) return <AppLogo size={LOGO_SIZE} ariaHidden />
  if (!ownerBrand.hasCustomLogo) return null
  // With the name beside it the image is decorative. An empty alt keeps screen readers from
  // announcing the host twice.
  return (
    <img
      src={ownerBrand.logoUrl}
      alt={isNamed ? '' : t('Host')}
      className="h-9 max-w-40 shrink-0 object-contain"
      style={{ borderRadius: logoRadius(LOGO_SIZE) }}
    />
  )
}

/** The host's logo and name, at the top of the screens that lead into a room. */
export function OwnerHeader({
  ownerBrand,
  children,
}: {
  ownerBrand: OwnerBrand | null
  children?: ReactNode
}) {
  const isNamed = !ownerBrand?.isCustom || ownerBrand.hasCustomName
  return (
    <header className="flex items-center justify-between gap-4 px-4 py-3 sm:px-8 sm:py-5">
      <span className="flex min-w-0 items-center gap-3">
        <Logo ownerBrand={ownerBrand} isNamed={isNamed} />
        {isNamed && (
          <span className="truncate text-base font-semibold tracking-tight">
            {ownerBrand?.name || PRODUCT_NAME}
          </span>
        )}
      </span>
      {children}
    </header>
  )
}
