/*
 * Draws the agency's brand mark for the portal's sidebar, header and drawer. The stored logo
 * address is first resolved, and an empty result leads to the product's mark with a name beside
 * it.
 */
import { brandAssetAddress } from '@/lib/branding/brandAssetAddress'
import { PRODUCT_LOGO_URL, PRODUCT_NAME } from '@/lib/branding/productBrand'
import { useTranslation } from '@/lib/language/translate'

/** The agency's logo; without one, the product's mark and the agency's name. */
export function AgencyLogo({ agency }: { agency?: { name?: string; logoUrl?: string } }) {
  const t = useTranslation()
  const logo = brandAssetAddress(agency?.logoUrl)
  if (logo)
    return (
      <img
        src={logo}
        alt={agency?.name || t('Agency')}
        className="h-9 max-w-44 min-w-0 object-contain object-left"
      />
    )
  // The mark has an empty alt because the name next to it already says the same to a screen
  // reader.
  return (
    <span className="flex min-w-0 items-center gap-2.5 font-semibold tracking-tight">
      <img src={PRODUCT_LOGO_URL} alt="" className="size-8 shrink-0 rounded-lg" />
      <span className="truncate">{agency?.name || PRODUCT_NAME}</span>
    </span>
  )
}
