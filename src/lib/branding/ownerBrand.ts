import { PRODUCT_LOGO_URL, PRODUCT_NAME } from './whiteLabel'

/** The brand of the host who owns a room or event, as attendees see it. */
export interface OwnerBrand {
  logoUrl: string
  name: string
  isCustom: boolean
  hasCustomLogo: boolean
  hasCustomName: boolean
}

type BrandRecord = Record<string, unknown>

export const resolveOwnerBranding = (_records: {
  ownerBrand?: BrandRecord | null
  brandKit?: BrandRecord | null
}): OwnerBrand => ({
  logoUrl: PRODUCT_LOGO_URL,
  name: PRODUCT_NAME,
  isCustom: false,
  hasCustomLogo: false,
  hasCustomName: false,
})
