import { framersOf } from './addressBook'

/** Outside services whose scripts a page may load; every other script is a file of the build. */
export const OUTSIDE_SCRIPT_ORIGINS = [
  'https://challenges.cloudflare.com',
  'https://www.youtube.com',
] as const

const FONT_STYLE_ORIGIN = 'https://fonts.googleapis.com'
const FONT_FILE_ORIGIN = 'https://fonts.gstatic.com'

export interface PageFacts {
  /** Hashes of the page's inline scripts, such as "sha256-…". */
  inlineScriptHashes: readonly string[]
  pathname: string
  /**
   * The API when it runs on this machine: its plain http is otherwise refused. Pages of the desktop
   * shell and of an agency's domain have another origin, and load uploaded files from there.
   */
  apiOrigin?: string
  /** Whether the page loads the vendor's media SDK, which creates workers from text in memory. */
  hasVendorMedia?: boolean
}

/** The headers of every answer that carries the index page. */
export function pageHeaders(facts: PageFacts): Record<string, string> {
  return {
    'Content-Security-Policy': contentPolicy(facts),
    'Cross-Origin-Opener-Policy': 'same-origin-allow-popups',
    'X-Content-Type-Options': 'nosniff',
    'Referrer-Policy': 'strict-origin-when-cross-origin',
  }
}

function contentPolicy({ inlineScriptHashes, pathname, apiOrigin, hasVendorMedia }: PageFacts): string {
  const api = apiOrigin ? [apiOrigin] : []
  const apiSocket = apiOrigin ? [apiOrigin.replace(/^http/, 'ws')] : []
  const memoryScripts = hasVendorMedia ? ['blob:'] : []
  const directives: Record<string, readonly string[]> = {
    'default-src': ["'none'"],
    'object-src': ["'none'"],
    'base-uri': ["'none'"],
    'script-src': [
      "'self'",
      "'wasm-unsafe-eval'",
      ...inlineScriptHashes.map((hash) => `'${hash}'`),
      ...OUTSIDE_SCRIPT_ORIGINS,
      ...memoryScripts,
    ],
    'worker-src': ["'self'", ...memoryScripts],
    'style-src': ["'self'", "'unsafe-inline'", FONT_STYLE_ORIGIN],
    'font-src': ["'self'", 'data:', FONT_FILE_ORIGIN],
    'img-src': ["'self'", 'data:', 'blob:', 'https:', ...api],
    'media-src': ["'self'", 'data:', 'blob:', 'https:', ...api],
    'connect-src': ["'self'", 'data:', 'blob:', 'https:', 'wss:', ...api, ...apiSocket],
    'frame-src': ["'self'", 'blob:', 'https:', ...api],
    'manifest-src': ["'self'"],
    'form-action': ["'self'"],
    // Within our own pages, those that nobody may frame say so themselves.
    'frame-ancestors': [framersOf(pathname) === 'anybody' ? '*' : "'self'"],
    'require-trusted-types-for': ["'script'"],
    'trusted-types': ['default', 'halvo-frame', 'dompurify', 'youtube-widget-api'],
  }
  return Object.entries(directives)
    .map(([name, values]) => `${name} ${values.join(' ')}`)
    .join('; ')
}

/**
 * The texts of a page's inline scripts, in page order, for counting their hashes. Data blocks need none: they
 * never run.
 */
export function inlineScriptsOf(html: string): string[] {
  return [...html.matchAll(/<!--[\s\S]*?-->|<script\b([^>]*)>([\s\S]*?)<\/script>/gi)]
    .filter(([, attributes]) => attributes !== undefined && isInlineScript(attributes))
    .map(([, , text = '']) => text)
    .filter((text) => text !== '')
}

function isInlineScript(attributes: string): boolean {
  return !/\ssrc\s*=/i.test(attributes) && !/\stype\s*=\s*["']?application\//i.test(attributes)
}
