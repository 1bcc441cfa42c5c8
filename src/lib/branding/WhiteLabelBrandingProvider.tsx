import { createContext, useContext, type ReactNode } from 'react'
import { PRODUCT_NAME, type WhiteLabelBranding } from './whiteLabel'

export interface BrandingContextValue {
  branding: WhiteLabelBranding | null
  isResolving: boolean
  /** The host was asked and belongs to no brand. */
  isConfirmedInactiveDomain: boolean
  refreshWhiteLabel: (options?: { timeoutMs?: number }) => Promise<WhiteLabelBranding | null>
}

const BrandingContext = createContext<BrandingContextValue | null>(null)

export const WhiteLabelBrandingProvider = ({ children }: { children: ReactNode }) => (
  <BrandingContext value={null}>{children}</BrandingContext>
)

export const useBrandingContext = (): BrandingContextValue | null => useContext(BrandingContext)

export const useWhiteLabelBranding = (): WhiteLabelBranding | null => useBrandingContext()?.branding ?? null

export interface Branding {
  name: string
  logoUrl: string
  isWhiteLabeled: boolean
  isConfirmedInactiveDomain: boolean
  refreshWhiteLabel: BrandingContextValue['refreshWhiteLabel'] | null
}

export const useBranding = (): Branding => {
  const context = useBrandingContext()
  return {
    name: context?.branding?.appName ?? PRODUCT_NAME,
    logoUrl: context?.branding?.logoUrl ?? '',
    isWhiteLabeled: context?.branding?.isWhiteLabeled === true,
    isConfirmedInactiveDomain: context?.isConfirmedInactiveDomain ?? false,
    refreshWhiteLabel: context?.refreshWhiteLabel ?? null,
  }
}
