import { join } from 'node:path'
import { buildShell } from './buildShell'

/** `HALVO_SETTINGS` names settings of this build as a JSON record; the shipped ones stand below them. */
await buildShell(join(import.meta.dirname, 'dist'), JSON.parse(process.env.HALVO_SETTINGS || '{}'))
