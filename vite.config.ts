import { execFileSync } from 'node:child_process'
import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig, runnerImport, type Plugin } from 'vite'

/**
 * Loads our modules through Vite. Node, which reads this file, would want file extensions in their
 * imports.
 */
async function load<Module>(file: string): Promise<Module> {
  return (await runnerImport<Module>(file)).module
}

const {
  catalogFiles,
  fewerFiles,
  filesOfPages,
  onlyDrawnDiagrams,
  pdfEngineFiles,
  purePieces,
  shortFileLists,
  usedClassGroups,
} = await load<typeof import('./scripts/buildSteps')>('./scripts/buildSteps.ts')
const buildId = process.env.HALVO_BUILD_ID ?? currentCommit()
const builtAt = new Date().toISOString()

export default defineConfig({
  plugins: [
    react(),
    tailwindcss(),
    pageShell(),
    buildInfo(),
    pdfEngineFiles(),
    catalogFiles(),
    onlyDrawnDiagrams(),
    purePieces(),
    usedClassGroups(),
    fewerFiles(),
    shortFileLists(),
  ],
  resolve: { tsconfigPaths: true },
  define: { __DEV_PAGES__: process.env.HALVO_DEV_PAGES === '1' },
  build: {
    outDir: process.env.HALVO_DIST ?? 'dist',
    emptyOutDir: true,
    target: 'es2022',
    // The media vendor's code is one file of this size; it loads on the way into a room.
    chunkSizeWarningLimit: 1_600,
  },
})

/**
 * Completes the index page. While developing, it does so again whenever one of its sources has
 * changed.
 */
function pageShell(): Plugin {
  let shell: Promise<typeof import('./scripts/pageShell')> | undefined
  return {
    name: 'halvo-page-shell',
    configureServer(server) {
      server.watcher.on('change', (file) => {
        if (/[\\/](boot|lib|protocol)[\\/]/.test(file)) shell = undefined
      })
    },
    transformIndexHtml: {
      order: 'post',
      async handler(html, { bundle }) {
        shell ??= load('./scripts/pageShell.ts')
        const { completePage } = await shell
        return completePage(
          html,
          { HALVO_BUILD_ID: buildId, HALVO_BUILD_TIME: builtAt },
          bundle && filesOfPages(bundle),
        )
      },
    },
  }
}

/** `/build-info.json` names the latest build, so that a tab opened on an older one can offer the new version. */
function buildInfo(): Plugin {
  return {
    name: 'halvo-build-info',
    apply: 'build',
    generateBundle() {
      this.emitFile({
        type: 'asset',
        fileName: 'build-info.json',
        source: JSON.stringify({ id: buildId, builtAt }),
      })
    },
  }
}

function currentCommit(): string {
  try {
    return execFileSync('git', ['rev-parse', 'HEAD'], { encoding: 'utf8', stdio: 'pipe' }).trim()
  } catch {
    return ''
  }
}
