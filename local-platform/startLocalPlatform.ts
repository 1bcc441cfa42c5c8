import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { resolve } from 'node:path'
import { type BuildSettings, completeSettings, mergeSettings } from '@protocol/buildSettings'
import type { HumanCheckMood } from './accounts/human-check/moods'
import { createApp } from './createApp'
import {
  type DemoHost,
  type DemoHostSettings,
  forgetDemoHost,
  prepareDemoHost,
  type SeedKind,
  seedAgain,
} from './demoHost'
import { commandWith } from './givenCommand'
import { controlRoutes } from './ground/controls/controlRoutes'
import { limitConnections } from './ground/http/limitConnections'
import { limitUnfinished } from './ground/http/limitUnfinished'
import { limitWaiting } from './ground/http/limitWaiting'
import { explainStart, forgetData, StartProblem } from './ground/storage/database'
import { lockFolder } from './ground/storage/folderLock'
import { openBuiltPages } from './ground/web/openBuiltPages'
import type { OpenPageSource } from './ground/web/pageSource'
import { serveWebPages } from './ground/web/serveWebPages'
import { openGround } from './openGround'
import type { Platform } from './platform'
import { appointSuperAdmin } from './staff/appointSuperAdmin'

export interface LocalPlatformOptions {
  /** 0 takes any free one. */
  port?: number
  dataFolder: string
  /** The finished build. Not needed if only the API is used. */
  distFolder?: string
  /** Opens `/local/` for tests. */
  controls?: boolean
  /** How far the clock runs ahead from the start, for tests that restart a platform whose time they have moved. */
  aheadMs?: number
  seed?: SeedKind
  /** Forgets all data first. */
  fresh?: boolean
  demoHost?: DemoHostSettings
  /** The account that becomes a super admin of the platform. */
  staffEmail?: string
  /** Settings of the pages, on top of those that follow from the address. */
  settings?: BuildSettings
  /** How the human check at sign-in and sign-up behaves. By default it is off. */
  humanCheck?: HumanCheckMood
  /** Lets webhooks call receivers on this machine. Otherwise they are kept in the outbox, like all others. */
  hasLocalWebhooks?: boolean
  /** Called with a line for each mail and text message. */
  onMessage?: (line: string) => void
  /** Where pages come from, if not from the build. */
  pages?: OpenPageSource
}

export interface LocalPlatform {
  origin: string
  /** Null when somebody has deleted that account. */
  demoHost: DemoHost | null
  /** For tests and measurements that need records which no route makes. */
  records: Platform['records']
  close: () => Promise<void>
}

/** Starts API, sockets and pages on one loopback address. */
export async function startLocalPlatform(options: LocalPlatformOptions): Promise<LocalPlatform> {
  const dataFolder = resolve(options.dataFolder)
  let unlock = () => {}
  try {
    unlock = await lockFolder(dataFolder)
    const { close, ...platform } = await startIn(dataFolder, options)
    return { ...platform, close: () => close().finally(unlock) }
  } catch (error) {
    unlock()
    throw explainStart(error, dataFolder)
  }
}

async function startIn(dataFolder: string, options: LocalPlatformOptions): Promise<LocalPlatform> {
  if (options.fresh) forgetData(dataFolder)
  // An upload may take any time, but its headers may not. Idle connections stay open longer than
  // browsers and proxies reuse them: a request fails when its connection closes at that moment.
  const server = createServer({ requestTimeout: 0, headersTimeout: 60_000, keepAliveTimeout: 75_000 })
  // Open pages keep their connections for minutes; a server that is told to stop must not wait for them.
  const hangUp = limitConnections(server)
  const pageSettings = (origin: string) => mergeSettings(ownSettings(origin), options.settings)
  const ground = openGround(server, {
    dataFolder,
    settings: (origin) => completeSettings(pageSettings(origin)),
    humanCheck: options.humanCheck ?? 'off',
    aheadMs: options.aheadMs ?? 0,
    hasLocalWebhooks: options.hasLocalWebhooks ?? false,
  })
  // The socket server hides its requests from all who listen before it.
  limitWaiting(server)
  limitUnfinished(server)
  const { platform } = ground
  const { port = 3000 } = options
  try {
    // Meetings go on with the addresses that are stored when the routes open.
    if (port > 0) ground.setOrigin(originAt(port))
    const pages = await (options.pages ?? openBuiltPages(resolve(options.distFolder ?? 'dist')))(server)
    let letIn = () => {}
    const isPrepared = new Promise<void>((done) => (letIn = done))
    const app = await createApp({ server, platform, pages, isPrepared })
    if (options.controls) controlRoutes(app, platform, (kind) => reset(platform, kind))
    serveWebPages(app, {
      pages,
      origin: () => platform.origin,
      settings: () => pageSettings(platform.origin),
    })
    await app.ready()
    await listen(server, port)
    ground.setOrigin(originAt((server.address() as AddressInfo).port))
    const demoHost = await prepareDemoHost(platform, options.demoHost ?? {}, options.seed)
    // Subscribed only now, so that messages sent while seeding are not reported.
    if (options.onMessage) platform.outbox.sent.subscribe(options.onMessage)
    try {
      appointSuperAdmin(platform, options.staffEmail)
    } catch (error) {
      // This start fails before it prints the first account's password, so the next start makes
      // that account again.
      if (demoHost?.newPassword) forgetDemoHost(platform)
      throw error
    }
    platform.records.prepareIndexes()
    platform.due.resume()
    letIn()
    return {
      origin: platform.origin,
      demoHost,
      records: platform.records,
      close: async () => {
        server.close()
        hangUp()
        await pages.close?.()
        await platform.sockets.close()
        await app.close()
        ground.close()
      },
    }
  } catch (error) {
    server.close()
    ground.close()
    throw error
  }
}

const originAt = (port: number) => `http://127.0.0.1:${port}`

/**
 * The machine may be offline, so web fonts are left out and the human check is replaced by a local
 * one.
 */
const ownSettings = (origin: string): BuildSettings => ({
  API_URL: '/api',
  PUBLIC_APP_ORIGIN: origin,
  WEB_FONTS_URL: '',
  // If sign-up is open at all, its page is on this platform.
  SIGNUP_URL: '/SignUp',
  WHITE_LABEL_PROGRAM_URL: `${origin}/api/outside/white-label-program`,
  // Empty, because no passwords were reset here.
  STUDIO_PASSWORD_RESET_NOTICE: '',
  // A path without a host, because a page's own origin may be an agency's domain.
  VERIFICATION_SCRIPT_URL: '/api/outside/human-check/api.js?render=explicit',
})

const PORT_PROBLEMS: Readonly<Record<string, string>> = {
  EADDRINUSE: 'is in use. End the other server',
  EACCES: 'is kept for administrators. Start as one',
}

/**
 * Throws an error with advice if the port is taken. Called before a build, so that nobody waits for
 * it in vain.
 */
export async function needFreePort(port: number): Promise<void> {
  const probe = createServer()
  await listen(probe, port)
  await new Promise((done) => probe.close(done))
}

function listen(server: Server, port: number): Promise<void> {
  return new Promise((resolveListening, reject) => {
    server.once('error', (error: NodeJS.ErrnoException) => {
      const reason = PORT_PROBLEMS[error.code ?? '']
      const advice = `Port ${port} ${reason}, or choose another port: ${commandWith({ PORT: String(port < 1024 ? 3000 : port + 1) })}`
      reject(reason ? new StartProblem(advice) : error)
    })
    // With the usual queue of 511, a rush on one event has its connections reset.
    server.listen({ port, host: '127.0.0.1', backlog: 4096 }, resolveListening)
  })
}

async function reset(platform: Platform, kind?: SeedKind) {
  platform.clock.reset()
  platform.faults.clear()
  platform.log.clear()
  platform.files.removeAll()
  platform.outbox.removeFiles()
  platform.events.announce('platform.reset', '')
  platform.sockets.disconnectSockets(true)
  await seedAgain(platform, kind)
}
