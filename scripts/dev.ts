import { resolve } from 'node:path'
import { openVitePages } from '../local-platform/ground/web/openVitePages'
import { explainAndExit, runFromCommandLine } from '../local-platform/runFromCommandLine'
import { dataFolder, scratchFolder } from './folders'

// Several may write in one tree, so saved files reach an open page by themselves only under `npm run dev:watch`.
const pages = openVitePages(resolve('.'), {
  cacheFolder: scratchFolder('vite'),
  hasHotReload: process.env.npm_lifecycle_event === 'dev:watch',
})
await runFromCommandLine({ pages, dataFolder: dataFolder() }).catch(explainAndExit)
