import { OUTSIDE_SCRIPT_ORIGINS } from '@protocol/contentPolicy'

interface Policy {
  createHTML: (text: string) => string
}

interface PolicyFactory {
  createPolicy: (
    name: string,
    rules: {
      createHTML?: (text: string) => string | null
      createScriptURL?: (address: string) => string | null
    },
  ) => Policy
}

const factory = (globalThis as { trustedTypes?: PolicyFactory }).trustedTypes

/** The address when a script may be loaded from it, else null, which makes the browser refuse. */
export function allowedScriptAddress(address: string, page = location.href): string | null {
  try {
    const { origin } = new URL(address, page)
    const isAllowed =
      origin === new URL(page).origin || OUTSIDE_SCRIPT_ORIGINS.some((known) => known === origin)
    return isAllowed ? address : null
  } catch {
    return null
  }
}

let sanitize: ((text: string) => string) | undefined
let loading: Promise<void> | undefined

/**
 * Loads the sanitizer for HTML from outside. Until it is here, the browser refuses every text with
 * a tag in it. So wait for this before you load a library that writes HTML; no first screen does.
 */
export function loadSanitizer(): Promise<void> {
  loading ??= import('dompurify').then(
    ({ default: purifier }) => {
      sanitize = (text) => purifier.sanitize(text)
    },
    (error: unknown) => {
      loading = undefined
      throw error
    },
  )
  return loading
}

/** Cleaned HTML; null, which makes the browser refuse, while nothing can clean it. A text without a tag is harmless. */
export function cleanHtml(text: string): string | null {
  if (sanitize) return sanitize(text)
  return text.includes('<') ? null : text
}

// The browser passes all HTML and script addresses through this policy, also those that libraries
// write.
factory?.createPolicy('default', {
  createHTML: cleanHtml,
  createScriptURL: (address) => allowedScriptAddress(address),
})

const framePolicy = factory?.createPolicy('halvo-frame', { createHTML: (text) => text })

/**
 * Marks a document of our own for a frame's `srcdoc`. Every outside text in it must be escaped already, and the
 * frame must be sandboxed: with `allow-scripts` or with `allow-same-origin`, never with both.
 */
export function trustedFrameDocument(html: string): string {
  return framePolicy?.createHTML(html) ?? html
}

/** Marks a picture that stands in the code itself, as SVG. */
export const trustedOwnPicture = (svg: string): string => framePolicy?.createHTML(svg) ?? svg
