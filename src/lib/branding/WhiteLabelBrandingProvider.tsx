import {
  createContext,
  use,
  useCallback,
  useContext,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
  type ReactNode,
} from 'react'
import { choiceOf } from '@protocol/fields'
import { AGENCY_FONTS } from '@protocol/partners/agency'
import { createStillWanted, type StillWanted } from '../async/stillWanted'
import { importSpare } from '../lazy/loadFailure'
import { SUPPORT_EMAIL } from '../links/helpLinks'
import { isCustomDomainHost } from '../links/isCustomDomainHost'
import { logger } from '../logging/logger'
import { useGoogleFonts } from '../look/webFonts'
import { customBrandName, PRODUCT_NAME } from './productBrand'
import { readCachedBranding, resolveWhiteLabel, type WhiteLabelBranding } from './whiteLabel'

export type RefreshWhiteLabel = (options?: { timeoutMs?: number }) => Promise<WhiteLabelBranding | null>

interface BrandingState {
  branding: WhiteLabelBranding | null
  isResolving: boolean
  /** The server has answered that this domain belongs to no brand. */
  isConfirmedInactiveDomain: boolean
}

export interface BrandingContextValue extends BrandingState {
  refreshWhiteLabel: RefreshWhiteLabel
}

const BrandingContext = createContext<BrandingContextValue | null>(null)

let brandStyles: typeof import('./brandStyles') | undefined
let loading: Promise<void> | undefined

/**
 * Loads the code that gives the document a brand's look, which only an agency's own domain needs.
 * If that fails, the page keeps the product's look.
 */
const loadBrandStyles = (): Promise<void> =>
  (loading ??= importSpare(() => import('./brandStyles')).then(
    (module) => {
      brandStyles = module
    },
    (error: unknown) => logger.warn('[Branding] The look of this domain could not be loaded', error),
  ))

function startingState(): BrandingState {
  const branding = readCachedBranding()
  return { branding, isResolving: !branding && isCustomDomainHost(), isConfirmedInactiveDomain: false }
}

/** Finds the brand of a custom domain, dresses the document in it and offers it to every screen. */
export function WhiteLabelBrandingProvider({ children }: { children: ReactNode }) {
  // The tab remembers this domain's brand. Suspends until its styles are here, so that the
  // product's colors don't flash first.
  if (!brandStyles && readCachedBranding()) use(loadBrandStyles())
  const [state, setState] = useState(startingState)
  /** Null while the provider isn't mounted: answers are not applied then. */
  const refreshes = useRef<StillWanted | null>(null)

  const refreshWhiteLabel = useCallback<RefreshWhiteLabel>(async ({ timeoutMs } = {}) => {
    if (!isCustomDomainHost()) return null
    const signal = refreshes.current?.begin() ?? AbortSignal.abort()
    try {
      const [branding] = await Promise.all([resolveWhiteLabel({ force: true, timeoutMs }), loadBrandStyles()])
      if (signal.aborted) return branding
      brandStyles?.removeBrandStyles()
      brandStyles?.applyBrandStyles(branding)
      setState({ branding, isResolving: false, isConfirmedInactiveDomain: branding === null })
      return branding
    } catch (error) {
      if (!signal.aborted) setState((current) => ({ ...current, isResolving: false }))
      throw error
    }
  }, [])

  useLayoutEffect(() => {
    const mounted = createStillWanted()
    refreshes.current = mounted
    brandStyles?.applyBrandStyles(readCachedBranding())
    refreshWhiteLabel().catch((error: unknown) =>
      logger.warn('[Branding] The brand of this domain could not be asked for', error),
    )
    return () => {
      mounted.end()
      refreshes.current = null
      brandStyles?.removeBrandStyles()
    }
  }, [refreshWhiteLabel])

  useGoogleFonts([choiceOf(state.branding?.fontFamily, AGENCY_FONTS, null)])

  const value = useMemo(() => ({ ...state, refreshWhiteLabel }), [state, refreshWhiteLabel])
  return <BrandingContext value={value}>{children}</BrandingContext>
}

export const useBrandingContext = (): BrandingContextValue | null => useContext(BrandingContext)

export const useWhiteLabelBranding = (): WhiteLabelBranding | null => useBrandingContext()?.branding ?? null

/** Who answers for this site. On an agency's own, its members are its customers. */
export const useSupportAddress = (): string => useWhiteLabelBranding()?.supportEmail || SUPPORT_EMAIL

export interface Branding {
  name: string
  logoUrl: string
  isWhiteLabeled: boolean
  isConfirmedInactiveDomain: boolean
  refreshWhiteLabel: RefreshWhiteLabel | null
}

/** Name and logo that this page runs under, and what is known about its domain. */
export function useBranding(): Branding {
  const context = useBrandingContext()
  const branding = context?.branding
  return {
    name: branding?.appName || branding?.app_name || PRODUCT_NAME,
    logoUrl: branding?.logoUrl || branding?.logo_url || '',
    isWhiteLabeled: branding?.isWhiteLabeled === true,
    isConfirmedInactiveDomain: context?.isConfirmedInactiveDomain ?? false,
    refreshWhiteLabel: context?.refreshWhiteLabel ?? null,
  }
}

interface WhiteLabelRecord {
  whiteLabel?: { appName?: string | null } | null
}

/** The name to sign texts with: the site's brand, else the one of the given record, else the product. */
export function useBrandAppName(record?: WhiteLabelRecord | null): string {
  const branding = useWhiteLabelBranding()
  return (
    customBrandName(branding?.appName || branding?.app_name) ||
    customBrandName(record?.whiteLabel?.appName) ||
    PRODUCT_NAME
  )
}

/** The site's brand; without one the product's name as it stands beside its mark. */
export const useShortBrandName = (): string => customBrandName(useBranding().name) || 'Halvo'
