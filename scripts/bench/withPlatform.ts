import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type LocalPlatformOptions, startLocalPlatform } from '../../local-platform/startLocalPlatform'
import { ensureBuild } from '../ensureBuild'
import { scratchFolder, testBuildFolder } from '../folders'

interface Options extends Omit<LocalPlatformOptions, 'dataFolder' | 'distFolder' | 'port'> {
  /** Serves the build of the browser tests instead of the one that ships. */
  hasDevPages?: boolean
  /** Serves a build that the caller has made. */
  ownBuild?: string
}

/** Serves a current build on a fresh platform for as long as `measure` takes. */
export async function withPlatform<Figures>(
  { hasDevPages = false, ownBuild, ...options }: Options,
  measure: (origin: string, platform: Awaited<ReturnType<typeof startLocalPlatform>>) => Promise<Figures>,
): Promise<Figures> {
  const distFolder = ownBuild ?? (hasDevPages ? testBuildFolder() : scratchFolder('bench-build'))
  if (!ownBuild) ensureBuild(distFolder, { hasDevPages })
  const dataFolder = await mkdtemp(join(tmpdir(), 'halvo-bench-'))
  const platform = await startLocalPlatform({ controls: true, ...options, port: 0, dataFolder, distFolder })
  try {
    return await measure(platform.origin, platform)
  } finally {
    await platform.close()
    await rm(dataFolder, { recursive: true, force: true })
  }
}
