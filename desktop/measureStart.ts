import { basename, dirname, relative, resolve } from 'node:path'
import type { Rolldown } from 'vite'
import { buildMain } from './buildShell'

const ROOT = resolve(import.meta.dirname, '..')

/** Says what the desktop shell's main process imports before its first window opens. */
export async function measureStart(): Promise<string> {
  const { output } = await buildMain({})
  const chunks = output.filter((file) => file.type === 'chunk')
  const first = importedBy('main.js', chunks)
  const later = chunks.filter((chunk) => !first.includes(chunk))
  return [
    `Desktop shell: ${kilobytesOf(first)} kB before the first window, ${kilobytesOf(later)} kB after it`,
    ...[...modulesByFolder(first), ['packages', packagesOf(first)] as const].map(
      ([folder, names]) => `  ${folder.padEnd(22)} ${names.join(', ')}`,
    ),
  ].join('\n')
}

/** Follows only what a chunk needs at once. */
function importedBy(
  fileName: string,
  chunks: Rolldown.OutputChunk[],
  found: Rolldown.OutputChunk[] = [],
): Rolldown.OutputChunk[] {
  const chunk = chunks.find((candidate) => candidate.fileName === fileName)
  if (!chunk || found.includes(chunk)) return found
  found.push(chunk)
  for (const imported of chunk.imports) importedBy(imported, chunks, found)
  return found
}

const kilobytesOf = (chunks: Rolldown.OutputChunk[]): number =>
  Math.round(chunks.reduce((sum, { code }) => sum + Buffer.byteLength(code), 0) / 1024)

function modulesByFolder(chunks: Rolldown.OutputChunk[]): [folder: string, names: string[]][] {
  const folders = new Map<string, string[]>()
  for (const id of chunks.flatMap(({ moduleIds }) => moduleIds)) {
    const folder = relative(ROOT, dirname(id))
    folders.set(folder, [...(folders.get(folder) ?? []), basename(id, '.ts')])
  }
  return [...folders].sort(([a], [b]) => a.localeCompare(b))
}

/** Whatever is neither built into the shell nor part of Node. */
const packagesOf = (chunks: Rolldown.OutputChunk[]): string[] => [
  ...new Set(chunks.flatMap(({ imports }) => imports).filter((name) => !/^node:|\.js$/.test(name))),
]
