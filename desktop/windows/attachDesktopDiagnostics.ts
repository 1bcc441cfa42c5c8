import type { Page } from '../runtime/Runtime'

const LABELS: Record<string, string> = { debug: 'debug', info: 'info', warning: 'warn', error: 'error' }

/** Copies the page's console lines to the main log. */
export function attachDesktopDiagnostics(page: Page): void {
  page.on('console-message', ({ level, message, sourceId, lineNumber }) => {
    console.log(
      `[renderer:${LABELS[level] ?? 'log'}] ${message} (${sourceId || 'unknown'}:${lineNumber ?? 0})`,
    )
  })
}
