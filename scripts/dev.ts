import { join, resolve } from 'node:path'
import { dataFolder, explainAndExit, runFromCommandLine } from '../local-platform/runFromCommandLine'
import { openVitePages } from '../local-platform/ground/web/openVitePages'

const pages = openVitePages(resolve('.'), join(dataFolder(), 'vite'))
await runFromCommandLine({ pages }).catch(explainAndExit)
