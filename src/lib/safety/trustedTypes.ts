import DOMPurify from 'dompurify'
import { OUTSIDE_SCRIPT_ORIGINS } from '@protocol/contentPolicy'

interface Policy {
  createHTML: (text: string) => string
}

interface PolicyFactory {
  createPolicy: (
    name: string,
    rules: { createHTML?: (text: string) => string; createScriptURL?: (address: string) => string | null },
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

// Libraries write HTML and script addresses their own way; the browser sends all of it through here.
factory?.createPolicy('default', {
  createHTML: (text) => DOMPurify.sanitize(text),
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
