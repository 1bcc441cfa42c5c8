/*
 * Makes the data files of pdfjs-dist available under one path that depends on the installed
 * version. The development server reads them from the package at each request, while a build emits
 * them as assets, so both must use the same root and the same list of folders.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { basename, dirname, join } from 'node:path'
import type { Plugin } from 'vite'
import { pdfEngineFilesPath } from '../src/lib/pdf/engineFiles'

const engineFolder = dirname(createRequire(import.meta.url).resolve('pdfjs-dist/package.json'))
const FOLDERS = ['cmaps', 'iccs', 'standard_fonts', 'wasm']

/**
 * Copies the PDF engine's character maps, fonts, color profiles and picture decoders into the
 * build. The engine loads them by name, so they can't be bundled.
 */
export function pdfEngineFiles(): Plugin {
  const { version } = JSON.parse(readFileSync(join(engineFolder, 'package.json'), 'utf8')) as {
    version: string
  }
  const root = pdfEngineFilesPath(version)
  return {
    name: 'halvo-pdf-engine-files',
    configureServer(server) {
      server.middlewares.use(root, (request, response, next) => {
        // The server has already taken `root` off the address, so `/wasm/a.wasm?x=1` gives `wasm`
        // and `a.wasm`.
        const [folder = '', file = ''] = (request.url ?? '').slice(1).split(/[/?]/)
        // Only a name found in the listing of a known folder is answered. The folder is checked
        // first, because listing one that doesn't exist would throw.
        if (!FOLDERS.includes(folder) || !readdirSync(join(engineFolder, folder)).includes(file))
          return next()
        response.setHeader('Content-Type', contentType(file))
        response.end(readFileSync(join(engineFolder, folder, basename(file))))
      })
    },
    generateBundle() {
      for (const folder of FOLDERS) {
        for (const file of readdirSync(join(engineFolder, folder))) {
          const source = readFileSync(join(engineFolder, folder, file))
          // Names of emitted files are relative to the output folder, so the leading slash goes.
          // The root has to end in a slash, since the folder follows directly.
          this.emitFile({ type: 'asset', fileName: `${root.slice(1)}${folder}/${file}`, source })
        }
      }
    },
  }
}

function contentType(file: string): string {
  // Browsers compile WebAssembly while it streams in only if it has this exact type.
  return file.endsWith('.wasm') ? 'application/wasm' : 'application/octet-stream'
}
