import type { Rolldown } from 'vite'

/** Adds all direct and indirect imports of these files. */
export function withImports(
  bundle: Rolldown.OutputBundle,
  starts: Iterable<Rolldown.OutputChunk>,
): Set<Rolldown.OutputChunk> {
  const needed = new Set(starts)
  for (const { imports } of needed)
    for (const name of imports) {
      const file = bundle[name]
      if (file?.type === 'chunk') needed.add(file)
    }
  return needed
}
