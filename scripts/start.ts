import { explainAndExit, runFromCommandLine } from '../local-platform/runFromCommandLine'
import { ensureBuild } from './ensureBuild'
import { dataFolder, distFolder } from './folders'

ensureBuild(distFolder(), { hasDevPages: process.env.HALVO_DEV_PAGES === '1' })
await runFromCommandLine({ distFolder: distFolder(), dataFolder: dataFolder() }).catch(explainAndExit)
