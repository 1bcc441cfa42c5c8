import { join } from 'node:path'
import { readOwnSettings } from '../local-platform/readOwnSettings'
import { explainAndExit } from '../local-platform/runFromCommandLine'
import { buildShell } from './buildShell'

/** `HALVO_SETTINGS` names settings of this build as a JSON record; the shipped ones stand below them. */
try {
  await buildShell(join(import.meta.dirname, 'dist'), readOwnSettings())
} catch (error) {
  explainAndExit(error)
}
