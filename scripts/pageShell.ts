import { build } from 'vite'
import { withPageSettings, type BuildSettings } from '../protocol/buildSettings'
import { renderLoaderSplash } from '../src/lib/loader/loaderSplash'
import { LOADER_STYLE } from '../src/lib/loader/loaderStyle'
import type { PageFiles } from './chunks/filesOfPages'

const SCRIPT_PLACE = /<script data-boot="(\w+)"><\/script>/g
const STYLE_PLACE = '<style data-studio-boot-splash></style>'
const ROOT_PLACE = '<div id="root"></div>'
const FILES_PLACE = '<script type="application/json" data-page-files></script>'

/**
 * Completes the index page: the build's identity, the boot splash with its style, and the boot scripts.
 * `<script data-boot="name"></script>` becomes the bundled text of `src/boot/name.ts`, a classic script that runs
 * while the page is parsed, before the application.
 */
export async function completePage(
  html: string,
  identity: BuildSettings,
  pageFiles?: PageFiles,
): Promise<string> {
  const names = [...html.matchAll(SCRIPT_PLACE)].map(([, name = '']) => name)
  const texts = await Promise.all(names.map(getBootScript))
  const page = html
    .replace(SCRIPT_PLACE, (_, name: string) => `<script>${texts[names.indexOf(name)]}</script>`)
    .replace(STYLE_PLACE, () => STYLE_PLACE.replace('><', () => `>${LOADER_STYLE}<`))
    .replace(FILES_PLACE, () =>
      pageFiles ? FILES_PLACE.replace('><', () => `>${JSON.stringify(pageFiles)}<`) : '',
    )
    .replace(ROOT_PLACE, () => ROOT_PLACE.replace('><', () => `>${renderLoaderSplash()}<`))
  return withPageSettings(paintBeforeStyles(page), identity)
}

/**
 * Moves the application's style sheet after the splash screen. In the head it would delay the first
 * paint. The application's script still waits for it.
 */
function paintBeforeStyles(html: string): string {
  const links = html.match(/<link rel="stylesheet"[^>]*>/g) ?? []
  const page = links.reduce((rest, link) => rest.replace(link, ''), html)
  return page.replace('</body>', () => `${links.join('')}</body>`)
}

const bundled = new Map<string, Promise<string>>()

function getBootScript(name: string): Promise<string> {
  const text = bundled.get(name) ?? bundleBootScript(name)
  bundled.set(name, text)
  return text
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
