import { join } from 'node:path'
import { readOwnSettings } from '../local-platform/readOwnSettings'
import { explainAndExit } from '../local-platform/runFromCommandLine'
import { buildShell } from './buildShell'

/**
 * `HALVO_SETTINGS` sets settings for this build, as a JSON record. All others are the shipped ones.
 */
try {
  await buildShell(join(import.meta.dirname, 'dist'), readOwnSettings())
} catch (error) {
  explainAndExit(error)
}
