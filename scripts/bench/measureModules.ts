import { gzipSync } from 'node:zlib'
import { build, minifySync, type Rolldown } from 'vite'
import { scratchFolder } from '../folders'
import type { Figure } from './figures'
import { listFirstScripts } from './measureStudio'
import { withPlatform } from './withPlatform'

/** The code of captions, translation and the assistant, and the libraries that only they use. */
const OWN_CODE =
  /\/(src\/(assistant|studio\/(captions|assistant|panels\/tools)|(lib|components)\/model)|protocol\/oxa|node_modules\/(mermaid|react-markdown))\//

/** Loaded with the first diagram and the first answer. */
const LATE_CODE = /\/node_modules\/(mermaid|react-markdown)\//

async function buildChunks(outDir: string): Promise<Rolldown.OutputChunk[]> {
  const { output } = (await build({ logLevel: 'error', build: { outDir } })) as Rolldown.RolldownOutput
  return output.filter((file) => file.type === 'chunk')
}

/** Modules share their files with others, so they are taken out, minified and weighed together. */
function weigh(modules: readonly [id: string, module: Rolldown.RenderedModule][]): number {
  const minified = modules.map(([, { code }]) => minifySync('module.js', code ?? '').code)
  return gzipSync(minified.join('')).length / 1024
}

/**
 * Measures the size of libraries in every page, and of the code for captions, translation and the
 * assistant in the Studio.
 */
export async function measureModules(): Promise<Figure[]> {
  const ownBuild = scratchFolder('weighed-build')
  const chunks = await buildChunks(ownBuild)
  const modulesOf = (isWanted: (chunk: Rolldown.OutputChunk) => boolean) =>
    chunks
      .filter(isWanted)
      .flatMap(({ modules }) => Object.entries(modules))
      .filter(([, { code }]) => code)
  const application = chunks
    .filter(({ isEntry }) => isEntry)
    .flatMap((chunk) => [chunk.fileName, ...chunk.imports])
  const libraries = modulesOf(({ fileName }) => application.includes(fileName)).filter(([id]) =>
    id.includes('/node_modules/'),
  )
  const loaded = await withPlatform({ ownBuild }, listFirstScripts)
  const helpers = modulesOf(({ fileName }) =>
    loaded.some((address) => address.endsWith(`/${fileName}`)),
  ).filter(([id]) => OWN_CODE.test(id))
  const early = helpers.filter(([id]) => LATE_CODE.test(id)).length
  return [
    { what: 'libraries in every first load', measured: weigh(libraries), aim: 111, unit: 'kB' },
    {
      what: "captions, translation and Oxa in the Studio's first load",
      measured: weigh(helpers),
      aim: 15,
      unit: 'kB',
    },
    { what: 'diagram and markdown code there', measured: early, aim: 0, unit: 'modules' },
  ]
}
