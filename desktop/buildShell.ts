import { copyFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { build, type InlineConfig, type Rolldown } from 'vite'
import type { BuildSettings } from '@protocol/buildSettings'

const SHELL_FOLDER = import.meta.dirname
const BRIDGES = ['app', 'chrome', 'securityCheck']
const PAGES = ['chrome.html', 'updating.html']
/** These come with the runtime or are installed beside the shell, so they aren't bundled. */
const EXTERNAL = ['electron', 'electron-updater']

const shared: InlineConfig = {
  configFile: false,
  logLevel: 'warn',
  root: resolve(SHELL_FOLDER, '..'),
  publicDir: false,
  resolve: { tsconfigPaths: true },
}

/** The main process; loads in parts, so that the first window waits for little. */
export async function buildMain(settings: BuildSettings, outDir?: string): Promise<Rolldown.RolldownOutput> {
  const output = await build({
    ...shared,
    define: { __SHELL_SETTINGS__: JSON.stringify(settings) },
    build: {
      ssr: join(SHELL_FOLDER, 'main.ts'),
      outDir,
      write: outDir !== undefined,
      emptyOutDir: true,
      target: 'node24',
      rolldownOptions: { external: EXTERNAL, output: { entryFileNames: 'main.js' } },
    },
  })
  return output as Rolldown.RolldownOutput
}

/** A sandboxed page takes its bridge as one CommonJS file. */
async function buildBridge(name: string, outDir: string): Promise<void> {
  await build({
    ...shared,
    build: {
      outDir,
      emptyOutDir: false,
      target: 'chrome140',
      minify: false,
      lib: {
        entry: join(SHELL_FOLDER, `bridges/${name}Bridge.ts`),
        formats: ['cjs'],
        fileName: () => `${name}Bridge.cjs`,
      },
      rolldownOptions: { external: EXTERNAL },
    },
  })
}

/** Builds the whole shell into one folder. */
export async function buildShell(outDir: string, settings: BuildSettings = {}): Promise<void> {
  await buildMain(settings, outDir)
  await Promise.all([
    ...BRIDGES.map((name) => buildBridge(name, outDir)),
    ...PAGES.map((name) => copyFile(join(SHELL_FOLDER, 'pages', name), join(outDir, name))),
  ])
}
