import { relative, resolve } from 'node:path'
import { gzipSync } from 'node:zlib'
import { buildMain } from './buildShell'

export interface StartMeasure {
  /** Modules of ours that the main process has read before the first window opens. */
  modules: string[]
  kilobytes: number
  gzippedKilobytes: number
  /** What comes after it. */
  laterKilobytes: number
}

const toKilobytes = (bytes: number) => Math.round(bytes / 102.4) / 10

/** What the desktop shell's main process imports before its first window. */
export async function measureStart(): Promise<StartMeasure> {
  const { output } = await buildMain({})
  const chunks = new Map(output.flatMap((file) => (file.type === 'chunk' ? [[file.fileName, file]] : [])))
  const loaded = new Set<string>()
  const load = (fileName: string) => {
    const chunk = chunks.get(fileName)
    if (!chunk || loaded.has(fileName)) return
    loaded.add(fileName)
    chunk.imports.forEach(load)
  }
  load('main.js')
  const first = [...chunks.values()].filter(({ fileName }) => loaded.has(fileName))
  const sizeOf = (files: typeof first) => files.reduce((sum, { code }) => sum + Buffer.byteLength(code), 0)
  return {
    modules: first
      .flatMap(({ moduleIds }) => moduleIds)
      .map((id) => relative(resolve(import.meta.dirname, '..'), id)),
    kilobytes: toKilobytes(sizeOf(first)),
    gzippedKilobytes: toKilobytes(first.reduce((sum, { code }) => sum + gzipSync(code).length, 0)),
    laterKilobytes: toKilobytes(sizeOf([...chunks.values()]) - sizeOf(first)),
  }
}
