/*
 * At build time and on the dev server, the page gets its translations from here. Texts, hashes and
 * addresses are computed once, when the plugin is created, and the build emits exactly those
 * texts. The dev server joins the catalogs again for each request.
 */
import { createHash } from 'node:crypto'
import type { Plugin } from 'vite'
import { LOCALES, readAllEntries } from './areaCatalogs'

/** One language's catalog as the page downloads it: English sentence → translation. */
function joinCatalog(locale: (typeof LOCALES)[number]): string {
  const column = LOCALES.indexOf(locale)
  const pairs = [...readAllEntries()].map(([sentence, translations]) => [sentence, translations[column]])
  return JSON.stringify(Object.fromEntries(pairs))
}

/** Joins the areas' catalogs into one file for each language, and tells the page their addresses. */
export function catalogFiles(): Plugin {
  const files = LOCALES.map((locale) => {
    const source = joinCatalog(locale)
    // A changed catalog gets a new name, so a browser's cached copy of the old one isn't used for
    // it.
    const hash = createHash('sha256').update(source).digest('hex').slice(0, 8)
    return { locale, source, fileName: `assets/${locale}-${hash}.json` }
  })
  const addresses = Object.fromEntries(files.map(({ locale, fileName }) => [locale, `/${fileName}`]))
  return {
    name: 'halvo-catalog-files',
    config: () => ({ define: { __CATALOG_ADDRESSES__: JSON.stringify(addresses) } }),
    configureServer(server) {
      for (const { locale, fileName } of files) {
        server.middlewares.use(`/${fileName}`, (_request, response) => {
          response.setHeader('Content-Type', 'application/json')
          // An edited translation shows after a reload, still under the address computed at the
          // start.
          response.end(joinCatalog(locale))
        })
      }
    },
    generateBundle() {
      for (const { fileName, source } of files) this.emitFile({ type: 'asset', fileName, source })
    },
  }
}
