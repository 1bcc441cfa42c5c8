/*
 * Checks the settings and the port, makes sure that the web pages are built and then runs the
 * local platform. An error thrown on the way ends up in `explainAndExit`.
 */
import { readOwnSettings } from '../local-platform/readOwnSettings'
import { explainAndExit, readPort, runFromCommandLine } from '../local-platform/runFromCommandLine'
import { needFreePort } from '../local-platform/startLocalPlatform'
import { ensureBuild } from './ensureBuild'
import { dataFolder, distFolder } from './folders'

try {
  // Before a build, not after it.
  readOwnSettings()
  await needFreePort(readPort())
  ensureBuild(distFolder(), { hasDevPages: process.env.HALVO_DEV_PAGES === '1' })
  await runFromCommandLine({ distFolder: distFolder(), dataFolder: dataFolder() })
} catch (error) {
  explainAndExit(error)
}
