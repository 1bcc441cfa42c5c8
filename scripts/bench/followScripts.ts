import { gzipSync } from 'node:zlib'
import type { Page } from 'playwright-core'

export const kilobytesOf = (scripts: readonly (Buffer | string)[]): number =>
  Math.round(scripts.reduce((sum, script) => sum + gzipSync(script).length, 0) / 1024)

/**
 * Collects the scripts that a page loads. Each call returns the gzipped size of those that have
 * come since the last call.
 */
export function followScripts(page: Page) {
  const bodies: Promise<Buffer>[] = []
  page.on('response', (answer) => {
    if (answer.request().resourceType() === 'script' && answer.ok())
      bodies.push(answer.body().catch(() => Buffer.alloc(0)))
  })
  return async () => {
    const scripts = await Promise.all(bodies.splice(0))
    return {
      kilobytes: kilobytesOf(scripts),
      files: scripts.length,
      /** How many of them hold these words. */
      countWith: (words: RegExp) => scripts.filter((script) => words.test(String(script))).length,
    }
  }
}

/** The size of files of the build, gzipped, whether the server compresses or not. */
export async function weighFiles(addresses: Iterable<string>): Promise<number> {
  const files = [...new Set(addresses)].map(async (address) =>
    Buffer.from(await (await fetch(address)).arrayBuffer()),
  )
  return kilobytesOf(await Promise.all(files))
}
