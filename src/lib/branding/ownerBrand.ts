import { useEffect, useState } from 'react'
import { brandAssetAddress } from './brandAssetAddress'
import { customBrandName, PRODUCT_LOGO_URL, PRODUCT_NAME } from './productBrand'
import { NEUTRAL_TAB_TITLE, setOwnerTitle } from './tabTitle'

/** The brand of the host who owns a room or event, as attendees see it. */
export interface OwnerBrand {
  logoUrl: string
  name: string
  isCustom: boolean
  hasCustomLogo: boolean
  hasCustomName: boolean
}

type BrandRecord = object

export interface OwnerBrandRecords {
  /** The owner's own branding settings. */
  ownerBrand?: BrandRecord | null
  brandKit?: BrandRecord | null
}

const LOGO_FIELDS = ['logoDarkUrl', 'logoUrl', 'logo_dark_url', 'logo_url']
const KIT_LOGO_FIELDS = ['square_logo_url', 'main_logo_url', 'light_bg_logo_url']
const NAME_FIELDS = ['appName', 'companyName', 'app_name', 'company_name']

const read = (record: unknown, fields: readonly string[]): unknown[] =>
  typeof record === 'object' && record !== null
    ? fields.map((field) => (record as Record<string, unknown>)[field])
    : []

const isFilledText = (value: unknown): value is string => typeof value === 'string' && value.trim() !== ''

/** Logo and name to show for an owner: theirs where they set one, else the product's. */
export function resolveOwnerBranding({ ownerBrand, brandKit }: OwnerBrandRecords): OwnerBrand {
  const [kitLogos] = read(brandKit, ['logos'])
  const logos = [
    ...read(ownerBrand, LOGO_FIELDS),
    ...read(kitLogos, KIT_LOGO_FIELDS),
    ...read(brandKit, ['logoUrl', 'logo']),
  ]
  const names = [...read(ownerBrand, NAME_FIELDS), ...read(brandKit, ['name'])]
  const logoUrl = logos.map(brandAssetAddress).find(Boolean)
  const name = customBrandName(names.find(isFilledText))
  const hasCustomLogo = logoUrl !== undefined && logoUrl !== PRODUCT_LOGO_URL
  const hasCustomName = name !== ''
  return {
    logoUrl: logoUrl ?? PRODUCT_LOGO_URL,
    name: name || PRODUCT_NAME,
    isCustom: hasCustomLogo || hasCustomName,
    hasCustomLogo,
    hasCustomName,
  }
}

/** Names the browser tab after the owner of the page as long as the page stands; neutral while the owner is unknown. */
export function useOwnerBrandTitle(
  ownerBrand: OwnerBrand | null | undefined,
  { pending = false }: { pending?: boolean } = {},
): void {
  const [owner] = useState(() => Symbol('owner title'))
  const otherTitle = pending ? NEUTRAL_TAB_TITLE : null
  const title = ownerBrand?.hasCustomName ? ownerBrand.name : otherTitle
  useEffect(() => setOwnerTitle(owner, title), [owner, title])
  useEffect(() => () => setOwnerTitle(owner, null), [owner])
}
