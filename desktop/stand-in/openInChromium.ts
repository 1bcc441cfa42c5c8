import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { type BrowserContext, chromium } from 'playwright-core'
import { startShell } from '../startShell'
import { ChromiumRuntime } from './chromium/ChromiumRuntime'

interface StandInOptions {
  executablePath: string
  dataFolder: string
  /** The built shell. */
  folder: string
  /** Where the application is served. */
  origin: string
  hasDisplay: boolean
}

/** Opens the shell over Chromium; resolves when the person has quit it. */
export async function openInChromium(options: StandInOptions): Promise<void> {
  const { folder, origin, dataFolder, hasDisplay } = options
  const host = await ChromiumRuntime.open(await openBrowser(options), { dataFolder, devOrigin: origin })
  const hasQuit = new Promise<void>((resolve) => host.app.once('quit', resolve))
  await startShell(host.createRuntime(), { folder, env: { ...process.env, HALVO_DESKTOP_DEV_URL: origin } })
  await host.grantPermissions()
  if (!hasDisplay) {
    const { app } = await host.pagesOf()
    await app.waitForLoadState('networkidle')
    const picture = join(dataFolder, 'window.png')
    await writeFile(picture, await host.pictureOf())
    console.log(`There is no display here. A picture of the window: ${picture}`)
  }
  await hasQuit
}

async function openBrowser({
  executablePath,
  dataFolder,
  hasDisplay,
}: StandInOptions): Promise<BrowserContext> {
  await mkdir(dataFolder, { recursive: true })
  return chromium.launchPersistentContext(join(dataFolder, 'browser'), {
    executablePath,
    headless: !hasDisplay,
    args: hasDisplay ? [] : ['--use-fake-device-for-media-stream'],
    // Without a display nobody sees animations, and drawing them is slow.
    reducedMotion: hasDisplay ? null : 'reduce',
  })
}
