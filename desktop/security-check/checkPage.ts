/*
 * Builds the address and the HTML of the page that runs the human check. The page's own script
 * first defines the function that draws the widget and then adds the service's script, which calls
 * that function once it is ready. Results go out through the report function on
 * window.halvoSecurityCheck as token, interactive, idle or error.
 */
import type { BuildSettings } from '@protocol/buildSettings'
import { parseUrl } from '../policies/addresses'
import { toScriptLiteral } from '../windows/errorPage'

export type CheckTheme = 'dark' | 'light'

export interface CheckPageRequest {
  siteKey: string
  action: string
  theme: CheckTheme
}

/**
 * The window and its view use the same colors, so the background does not change when the page
 * paints.
 */
export const BACKGROUNDS: Record<CheckTheme, string> = { dark: '#020817', light: '#ffffff' }

/** The address that the page runs under; the platform's API binds desktop checks to this host. */
export const checkPageUrl = ({ PUBLIC_APP_ORIGIN }: BuildSettings): string =>
  `${PUBLIC_APP_ORIGIN}/desktop-security-check`

function serviceScript({ VERIFICATION_SCRIPT_URL }: BuildSettings): { address: string; origin: string } {
  const url = parseUrl(VERIFICATION_SCRIPT_URL)
  if (!url) throw new Error('VERIFICATION_SCRIPT_URL names no script.')
  // With explicit rendering the service draws nothing by itself. The onload name must match the
  // function that the page's script puts on the window.
  url.searchParams.set('render', 'explicit')
  url.searchParams.set('onload', 'halvoCheckReady')
  return { address: url.href, origin: url.origin }
}

/** The HTML of the page that shows the outside service's widget and reports the result. */
export function checkPageHtml({ siteKey, action, theme }: CheckPageRequest, settings: BuildSettings): string {
  const { address, origin } = serviceScript(settings)
  // Whatever is not listed falls under default-src 'none'. Scripts and frames may come from the
  // origin of the configured script, and the page's own script needs 'unsafe-inline'.
  const policy = [
    "default-src 'none'",
    `script-src 'unsafe-inline' ${origin}`,
    `frame-src ${origin}`,
    "style-src 'unsafe-inline'",
  ].join('; ')
  // With retry and refresh-expired set to never, the widget starts no further round by itself
  // after a failure or an expired token. The error callback returns true to tell the service that
  // the error was handled.
  return `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="${policy}">
<title>Halvo Studio</title>
<style>
  html, body { height: 100%; margin: 0; overflow: hidden; background: ${BACKGROUNDS[theme]} }
  body { display: grid; place-items: center }
  #check { width: 300px }
</style>
</head>
<body>
<div id="check"></div>
<script>
  const { report } = window.halvoSecurityCheck
  window.halvoCheckReady = () => window.turnstile.render('#check', {
    ...${toScriptLiteral({ sitekey: siteKey, action, theme })},
    appearance: 'interaction-only',
    language: 'auto',
    retry: 'never',
    'refresh-expired': 'never',
    callback: (token) => report('token', token),
    'before-interactive-callback': () => report('interactive'),
    'after-interactive-callback': () => report('idle'),
    'error-callback': () => {
      report('error')
      return true
    },
    'unsupported-callback': () => report('error'),
  })
  const script = document.createElement('script')
  script.src = ${toScriptLiteral(address)}
  script.onerror = () => report('error')
  document.head.append(script)
</script>
</body>
</html>`
}
