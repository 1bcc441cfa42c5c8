import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { withPageSettings, type BuildSettings } from '@protocol/buildSettings'
import { inlineScriptsOf, pageHeaders } from '@protocol/contentPolicy'
import { isLoopbackHost } from '@protocol/loopback'
import { DESKTOP_APP_SCHEME, parseUrl } from '../policies/addresses'
import type { Runtime } from '../runtime/Runtime'
import { resolveDistPath } from './resolveDistPath'

/** Has to run before the platform is ready. */
export function declareAppScheme({ protocol }: Runtime): void {
  protocol.registerSchemesAsPrivileged([
    {
      scheme: DESKTOP_APP_SCHEME,
      privileges: { standard: true, secure: true, supportFetchAPI: true, corsEnabled: true, stream: true },
    },
  ])
}

/** Serves the web build, and nothing else, to the shell's own windows. */
export function registerAppProtocol(runtime: Runtime, distDir: string, settings: BuildSettings): void {
  const indexPage = join(distDir, 'index.html')
  runtime.protocol.handle(DESKTOP_APP_SCHEME, async ({ url }) => {
    const file = resolveDistPath(distDir, url)
    if (file === null) return Response.error()
    if (file !== indexPage) return runtime.fetchFile(pathToFileURL(file).href)
    return answerIndexPage(await readFile(indexPage, 'utf8'), parseUrl(url)?.pathname ?? '/', settings)
  })
}

/** The index page with the same content policy as on the web. */
function answerIndexPage(html: string, pathname: string, settings: BuildSettings): Response {
  const page = withPageSettings(html, settings)
  const headers = pageHeaders({
    pathname,
    inlineScriptHashes: inlineScriptsOf(page).map(
      (script) => `sha256-${createHash('sha256').update(script).digest('base64')}`,
    ),
    apiOrigin: findLoopbackApi(settings),
    hasVendorMedia: Boolean(settings.AGORA_APP_ID),
  })
  return new Response(page, { headers: { ...headers, 'Content-Type': 'text/html; charset=utf-8' } })
}

/** The origin of an API on this machine, which the pages reach over plain http. */
export function findLoopbackApi({ API_URL }: BuildSettings): string | undefined {
  const url = parseUrl(API_URL)
  return url?.protocol === 'http:' && isLoopbackHost(url.hostname) ? url.origin : undefined
}
