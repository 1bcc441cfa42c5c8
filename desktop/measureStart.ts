/*
 * Builds the main process and adds up the size of its chunks in two groups: those that `main.js`
 * imports directly or through others, and the rest, such as code loaded on demand.
 */
import type { Rolldown } from 'vite'
import { buildMain } from './buildShell'

/** Measures the code that the main process loads before its first window opens. */
export async function measureStart() {
  const { output } = await buildMain({})
  const chunks = output.filter((file) => file.type === 'chunk')
  const first = importedBy('main.js', chunks)
  const later = chunks.filter((chunk) => !first.includes(chunk))
  return [
    { what: 'desktop shell: its code before the first window', measured: kilobytesOf(first), unit: 'kB' },
    { what: 'desktop shell: its code after it', measured: kilobytesOf(later), unit: 'kB' },
  ]
}

/** Follows only what a chunk needs at once. */
function importedBy(
  fileName: string,
  chunks: Rolldown.OutputChunk[],
  found: Rolldown.OutputChunk[] = [],
): Rolldown.OutputChunk[] {
  const chunk = chunks.find((candidate) => candidate.fileName === fileName)
  // Chunks may share imports or import each other in a circle; skipping those already found counts
  // each once and ends the recursion.
  if (!chunk || found.includes(chunk)) return found
  found.push(chunk)
  for (const imported of chunk.imports) importedBy(imported, chunks, found)
  return found
}

/**
 * Counts UTF-8 bytes, not characters, in units of 1024.
 */
const kilobytesOf = (chunks: Rolldown.OutputChunk[]): number =>
  Math.round(chunks.reduce((sum, { code }) => sum + Buffer.byteLength(code), 0) / 1024)
