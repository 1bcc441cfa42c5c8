import { readFile } from 'node:fs/promises'

/** A loader hook. The TypeScript loader would rewrite every library that a job imports: for the PDF engine that takes seconds. */
export async function load(url, context, nextLoad) {
  if (!/^file:.*\/node_modules\/.*\.mjs$/.test(url)) return nextLoad(url, context)
  return { format: 'module', source: await readFile(new URL(url)), shortCircuit: true }
}
