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

/** These modules share their files with others, so they are taken out, minified and weighed together. */
export async function measureAssistantWeight(): Promise<Figure[]> {
  const ownBuild = scratchFolder('weighed-build')
  const chunks = await buildChunks(ownBuild)
  const loaded = await withPlatform({ ownBuild }, listFirstScripts)
  const modules = chunks
    .filter(({ fileName }) => loaded.some((address) => address.endsWith(`/${fileName}`)))
    .flatMap((chunk) => Object.entries(chunk.modules))
    .filter(([id, { code }]) => code && OWN_CODE.test(id))
  const minified = modules.map(([, { code }]) => minifySync('module.js', code ?? '').code)
  const kilobytes = gzipSync(minified.join('')).length / 1024
  const lateModules = modules.filter(([id]) => LATE_CODE.test(id))
  return [
    {
      what: "captions, translation and Oxa in the Studio's first load",
      measured: kilobytes,
      aim: 15,
      unit: 'kB',
    },
    { what: 'diagram and markdown code there', measured: lateModules.length, aim: 0, unit: 'modules' },
  ]
}
