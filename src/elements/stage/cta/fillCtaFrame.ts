import { trustedFrameDocument } from '@/lib/safety/trustedTypes'

const EMPTY_PAGE =
  '<!doctype html><html><head><meta charset="utf-8" /></head><body style="margin:0;background:transparent;"></body></html>'
const SHELL =
  '<!doctype html><html style="background:transparent"><head><meta charset="utf-8"><base target="_blank"><style id="cta-preview-style"></style></head><body style="margin:0;overflow:hidden"><div id="cta-preview-root" style="display:contents"></div></body></html>'
const IMPORT_RULE = /@import\s*(?:url\([^)]*\)|"[^"]*"|'[^']*')[^;]*;/gi
const ANIMATION = 'data-cta-preview-animation'
const ANIMATION_KEY = 'data-cta-preview-animation-key'

/** All style sheets of a document as one. Imports count only at the top, so they are moved there. */
function joinedStyles(built: Document): string {
  const styles = Array.from(built.querySelectorAll('style'), (sheet) => sheet.textContent).join('\n')
  return [...(styles.match(IMPORT_RULE) ?? []), styles.replaceAll(IMPORT_RULE, '')].join('\n')
}

function copyAnimation(built: HTMLElement, body: HTMLElement) {
  const isNew = built.getAttribute(ANIMATION_KEY) !== body.getAttribute(ANIMATION_KEY)
  const isNamed = !!built.getAttribute(ANIMATION)
  for (const name of [ANIMATION, ANIMATION_KEY]) {
    if (isNamed) body.setAttribute(name, built.getAttribute(name) ?? '')
    else body.removeAttribute(name)
  }
  if (!isNamed || !isNew) return
  // Reading the layout in between restarts the animation. With reduced motion there is none.
  body.style.animation = 'none'
  body.getBoundingClientRect()
  body.style.animation = ''
}

/** Brings a preview frame to a built document by replacing only the parts that differ. */
export function fillCtaFrame(frame: HTMLIFrameElement, html: string): void {
  const source = html || EMPTY_PAGE
  const page = frame.contentDocument
  if (!page) {
    if (frame.srcdoc !== source) frame.srcdoc = trustedFrameDocument(source)
    return
  }
  if (!page.getElementById('cta-preview-root')) {
    page.open()
    page.write(trustedFrameDocument(SHELL))
    page.close()
  }
  const sheet = page.getElementById('cta-preview-style')
  const root = page.getElementById('cta-preview-root')
  if (!sheet || !root) return
  const built = new DOMParser().parseFromString(trustedFrameDocument(source), 'text/html')
  const styles = joinedStyles(built)
  if (sheet.textContent !== styles) sheet.textContent = styles
  copyAnimation(built.body, page.body)
  if (root.innerHTML !== built.body.innerHTML) root.replaceChildren(...built.body.childNodes)
}
