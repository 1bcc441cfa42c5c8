import { join, resolve } from 'node:path'
import { startLocalPlatform } from '../local-platform/startLocalPlatform'
import { openVitePages } from '../local-platform/web/vitePages'

const dataFolder = resolve(process.env.HALVO_DATA ?? '.local-platform')
const platform = await startLocalPlatform({
  port: Number(process.env.PORT ?? 3000),
  dataFolder,
  pages: openVitePages(resolve('.'), join(dataFolder, 'vite')),
})
console.log(`Halvo Studio: ${platform.origin}`)
