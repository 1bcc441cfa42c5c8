import { build, type Plugin } from 'vite'
import { withPageSettings, type BuildSettings } from '../protocol/buildSettings'
import { renderLoaderSplash } from '../src/lib/loader/loaderSplash'
import { LOADER_STYLE } from '../src/lib/loader/loaderStyle'

const SCRIPT_PLACE = /<script data-boot="(\w+)"><\/script>/g
const BOOT_SOURCES = /\/(src\/boot|src\/lib|protocol)\//

/**
 * Completes the index page: the build's identity, the boot splash with its style, and the boot scripts.
 * `<script data-boot="name"></script>` becomes the bundled text of `src/boot/name.ts`, a classic script that runs
 * while the page is parsed, before the application.
 */
export function pageShell(identity: BuildSettings): Plugin {
  const bundled = new Map<string, Promise<string>>()
  const bootScript = (name: string) => {
    const text = bundled.get(name) ?? bundleBootScript(name)
    bundled.set(name, text)
    return text
  }
  return {
    name: 'halvo-page-shell',
    configureServer(server) {
      server.watcher.on('change', (file) => {
        if (BOOT_SOURCES.test(file.replaceAll('\\', '/'))) bundled.clear()
      })
    },
    transformIndexHtml: {
      order: 'post',
      async handler(html) {
        const names = [...html.matchAll(SCRIPT_PLACE)].map(([, name = '']) => name)
        const texts = new Map(
          await Promise.all(names.map(async (name) => [name, await bootScript(name)] as const)),
        )
        const page = html
          .replace(SCRIPT_PLACE, (_, name: string) => `<script>${texts.get(name)}</script>`)
          .replace(
            '<style data-studio-boot-splash></style>',
            () => `<style data-studio-boot-splash>${LOADER_STYLE}</style>`,
          )
          .replace('<div id="root"></div>', () => `<div id="root">${renderLoaderSplash()}</div>`)
        return withPageSettings(page, identity)
      },
    },
  }
}

async function bundleBootScript(name: string): Promise<string> {
  const built = await build({
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    resolve: { tsconfigPaths: true },
    build: {
      write: false,
      target: 'es2020',
      modulePreload: false,
      rolldownOptions: { input: `src/boot/${name}.ts`, output: { format: 'iife', codeSplitting: false } },
    },
  })
  const output = Array.isArray(built) ? built[0] : built
  if (!output || !('output' in output)) throw new Error(`The boot script ${name} was not built`)
  const text = output.output[0].code.trim()
  if (/<\/script|<!--/i.test(text)) throw new Error(`The boot script ${name} would end its own element`)
  return text
}
