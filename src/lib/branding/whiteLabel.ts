/** The brand that an agency runs the application under on its own domain, as the server answers it. */
export interface WhiteLabelBranding {
  isWhiteLabeled?: boolean
  accountId?: string
  appName?: string
  app_name?: string
  logoUrl?: string
  logo_url?: string
  colors?: Record<string, unknown>
  fonts?: { body?: string; heading?: string }
  fontFamily?: string
  font_family?: string
  customCss?: string
  custom_css?: string
  faviconUrl?: string
  favicon_url?: string
}

export const PRODUCT_NAME = 'Halvo Studio'
export const PRODUCT_LOGO_URL = '/halvo-logo-play-store.png'
