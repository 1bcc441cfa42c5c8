import { build, type Plugin, type Rolldown } from 'vite'
import { PAGES } from './filesOfPages'
import { joinChunks, SHARED, type Chunk } from './joinChunks'

const LISTING = 'halvo-list-chunks'

/** Describes the files as the bundler would create them, with the remaining size of each module. */
function describeChunks(bundle: Rolldown.OutputBundle): Chunk[] {
  const chunks = Object.values(bundle).filter((file) => file.type === 'chunk')
  const pages = new Set(
    chunks.filter(({ isEntry }) => isEntry).flatMap(({ dynamicImports }) => dynamicImports),
  )
  const isPage = ({ fileName, facadeModuleId }: Rolldown.OutputChunk) =>
    pages.has(fileName) || Object.values(PAGES).some((source) => facadeModuleId?.endsWith(source))
  return chunks.map((chunk) => ({
    fileName: chunk.fileName,
    name: chunk.name,
    modules: Object.fromEntries(
      Object.entries(chunk.modules).map(([id, { renderedLength }]) => [id, renderedLength]),
    ),
    imports: chunk.imports,
    ...(chunk.isEntry
      ? { startsAs: 'application' }
      : chunk.isDynamicEntry && { startsAs: isPage(chunk) ? 'page' : 'part' }),
  }))
}

async function planFiles(): Promise<Map<string, string>> {
  let files = new Map<string, string>()
  const list: Plugin = {
    name: LISTING,
    generateBundle: (_, bundle) => {
      files = joinChunks(describeChunks(bundle))
    },
  }
  await build({ plugins: [list], logLevel: 'silent', build: { write: false, minify: false } })
  return files
}

/**
 * The bundler creates a file for each group of lazy parts that share code. That would be more than
 * a thousand, with a hundred for one page.
 * So this builds twice: first to find these files, then with those combined that are mostly loaded
 * together.
 */
export const fewerFiles = (): Plugin => ({
  name: 'halvo-fewer-files',
  apply: 'build',
  async config({ plugins = [] }) {
    if (plugins.flat().some((plugin) => plugin && 'name' in plugin && plugin.name === LISTING)) return
    const files = await planFiles()
    return {
      build: {
        rolldownOptions: {
          output: {
            // Each page and part lists many shared files, whose names would say little.
            chunkFileNames: ({ name }) =>
              name.startsWith(SHARED) ? 'assets/[hash:7].js' : 'assets/[name]-[hash:7].js',
            codeSplitting: {
              includeDependenciesRecursively: false,
              groups: [{ debugName: 'files', name: (id) => files.get(id) ?? null }],
            },
          },
        },
      },
    }
  },
})
