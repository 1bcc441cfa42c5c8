/*
 * Shows a self-contained HTML page in a window whose application page failed, built as a data
 * address so that it needs no server or file. While that address loads, the page is kept in a set,
 * and the navigation guards consult this set to let the data address through. The entry goes in
 * before the load and comes out just after it, so data addresses are refused at other times.
 */
import type { AppAddresses } from '../policies/addresses'
import type { Clock } from '../runtime/Clock'
import type { Page } from '../runtime/Runtime'
import { isOpen, type StudioWindow } from './StudioWindow'

/**
 * Used both to build the address and to recognize it, so the two can't drift apart.
 */
const DATA_PAGE = 'data:text/html'

const ENTITIES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
}

/**
 * Works in a single pass, so the ampersand of an entity just written isn't escaped again. Null and
 * undefined become an empty text.
 */
const escapeHtml = (value: string | null | undefined): string =>
  (value ?? '').replace(/[&<>"']/g, (character) => ENTITIES[character] ?? character)

/** A value as a literal for an inline script, which no "</script>" in it can end. */
export const toScriptLiteral = (value: unknown): string =>
  JSON.stringify(value).replaceAll('<', String.raw`\u003c`)

/**
 * The page that a window shows if the application can't be loaded, with the reason and a way back.
 */
export function createErrorPages(clock: Clock, addresses: AppAddresses) {
  /** Pages that are loading the error page now; no other data address may ever be opened. */
  const errorPageNavigations = new WeakSet<Page>()

  async function loadDesktopErrorPage(
    studioWindow: StudioWindow,
    title: string,
    detail: string,
    retryUrl: string,
  ): Promise<void> {
    if (!isOpen(studioWindow)) return
    const { win, contents } = studioWindow
    // The button can only lead to an address of the app; for others the app's origin takes its
    // place.
    const retryAddress = addresses.isAllowedInternalUrl(retryUrl) ? retryUrl : addresses.getAppOrigin()
    // Has to come before loadURL, because the guards ask for this mark during the load.
    errorPageNavigations.add(contents)
    win.show()
    await contents
      .loadURL(
        `${DATA_PAGE};charset=utf-8,${encodeURIComponent(renderErrorPage(title, detail, retryAddress))}`,
      )
      .catch((error: unknown) => console.error('[desktop] Failed to show desktop error page:', error))
    // Runs after a failed load too, since the catch above settles the promise. The zero delay lets
    // handlers that are already due still find the mark.
    clock.after(0, () => errorPageNavigations.delete(contents))
  }

  return {
    loadDesktopErrorPage,
    isLoadingErrorPage: (page: Page): boolean => errorPageNavigations.has(page),
    isAllowedErrorPageNavigation: (page: Page, url: string): boolean =>
      errorPageNavigations.has(page) && url.startsWith(DATA_PAGE),
  }
}

/**
 * Title and detail are escaped as HTML, but the retry address as a script literal, because
 * entities aren't decoded inside a script element.
 */
const renderErrorPage = (title: string, detail: string, retryAddress: string): string => `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="color-scheme" content="dark">
<title>${escapeHtml(title)}</title>
<style>
  body { margin: 0; min-height: 100vh; display: grid; place-items: center; background: #020817; color: #f1f5f9;
    font: 16px/1.6 Inter, ui-sans-serif, system-ui, sans-serif; user-select: none }
  main { box-sizing: border-box; max-width: 520px; padding: 32px; text-align: center }
  svg { width: 48px; height: 48px; color: #94a3b8 }
  h1 { margin: 20px 0 8px; font-size: 24px; line-height: 1.25; font-weight: 600; letter-spacing: -0.02em;
    text-wrap: balance }
  p { margin: 0 0 28px; color: #94a3b8; overflow-wrap: anywhere; user-select: text }
  button { height: 44px; padding: 0 28px; border: 0; border-radius: 8px; background: #8b4dff; color: #fff;
    font: inherit; font-weight: 600; cursor: pointer; transition: background 0.16s }
  button:hover { background: #9d68ff }
  button:focus-visible { outline: 2px solid #c4a5ff; outline-offset: 3px }
</style>
</head>
<body>
<main>
  <svg viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="1.5" stroke-linecap="round"
    stroke-linejoin="round" aria-hidden="true">
    <rect x="2.75" y="4.75" width="18.5" height="14.5" rx="2.5"/><path d="M2.75 9h18.5M12 12v2.5M12 16.6v.01"/>
  </svg>
  <h1>${escapeHtml(title)}</h1>
  <p>${escapeHtml(detail)}</p>
  <button type="button" autofocus>Retry</button>
</main>
<script>
  document.querySelector('button').onclick = () => { location.href = ${toScriptLiteral(retryAddress)} }
</script>
</body>
</html>`
