/*
 * Runs the local platform as a child process and talks to it over HTTP. `start` picks a port and a
 * fresh temporary folder, passes both to the server in its environment, and returns once `/health`
 * answers with success. Port, origin and folder stay fixed for the object's life, while `restart`
 * replaces the child, so addresses and data outlast it. Resetting, faults and signing in are all
 * requests made through `call`. `stop` comes last, since it deletes the folder.
 */
import { spawn, type ChildProcess } from 'node:child_process'
import { randomInt } from 'node:crypto'
import { mkdtemp, rm } from 'node:fs/promises'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { SeedKind } from '../../local-platform/demoHost'
import { testBuildFolder } from '../../scripts/folders'

export const HOST = { email: 'host@example.com', password: 'A-quiet-stage-42' }

/**
 * A free port below the range from which the system chooses ports itself. In that range, another
 * connection could take it before this platform starts.
 */
async function freePort(): Promise<number> {
  // The upper bound is exclusive, so ports run from 11000 to 31999.
  const port = randomInt(11_000, 32_000)
  const isFree = await new Promise<boolean>((resolve) => {
    const probe = createServer()
    probe.once('error', () => resolve(false))
    // The answer waits until the probe has closed, because the platform must bind this same port
    // next.
    probe.listen(port, '127.0.0.1', () => probe.close(() => resolve(true)))
  })
  return isFree ? port : freePort()
}

async function untilReady(origin: string, child: ChildProcess, output: () => string) {
  // 600 tries with pauses of 100 ms give the server at least a minute. A child that has already
  // exited ends the wait early, and its output goes into the error.
  for (let attempt = 0; attempt < 600; attempt += 1) {
    if (child.exitCode !== null) break
    // A refused connection rejects `fetch`. While the server is still starting, that just means
    // "not yet", so it counts as false.
    const ready = await fetch(`${origin}/health`).then(
      (answer) => answer.ok,
      () => false,
    )
    if (ready) return
    await new Promise((resolve) => setTimeout(resolve, 100))
  }
  throw new Error(`The local platform did not start.\n${output()}`)
}

/** One local platform of its own for a test worker: own port, own data, test controls on. */
export class PlatformProcess {
  #child: ChildProcess | undefined
  #seed: SeedKind | undefined

  readonly origin: string
  readonly port: number
  readonly dataFolder: string
  readonly #settings: Record<string, string>

  private constructor(port: number, dataFolder: string, settings: Record<string, string>) {
    this.#settings = settings
    this.port = port
    this.origin = `http://127.0.0.1:${port}`
    this.dataFolder = dataFolder
  }

  static async start(settings: Record<string, string>) {
    const dataFolder = await mkdtemp(join(tmpdir(), 'halvo-test-'))
    const platform = new PlatformProcess(await freePort(), dataFolder, settings)
    await platform.#launch()
    return platform
  }

  async #launch() {
    let text = ''
    const child = spawn(process.execPath, ['--import', 'tsx', 'scripts/start.ts'], {
      env: {
        ...process.env,
        PORT: String(this.port),
        HALVO_DATA: this.dataFolder,
        HALVO_DIST: testBuildFolder(),
        HALVO_LOCAL_CONTROLS: '1',
        HALVO_LOCAL_WEBHOOKS: '1',
        HALVO_DEMO_EMAIL: HOST.email,
        HALVO_DEMO_PASSWORD: HOST.password,
        HALVO_KEEP_BUILD: '1',
        HALVO_SETTINGS: JSON.stringify(this.#settings),
      },
      stdio: ['ignore', 'pipe', 'pipe'],
    })
    // Both pipes have to be read: a full one would block the child. The collected text also
    // explains a failed start.
    child.stdout.on('data', (chunk) => (text += chunk))
    child.stderr.on('data', (chunk) => (text += chunk))
    this.#child = child
    await untilReady(this.origin, child, () => text)
  }

  async #halt() {
    const child = this.#child
    if (!child || child.exitCode !== null) return
    await new Promise<void>((resolve) => {
      // Listening starts before the signal is sent, so the exit can't be missed.
      child.once('exit', () => resolve())
      child.kill('SIGTERM')
      // A child that is still running 3 seconds after SIGTERM is killed. `unref` keeps this timer
      // from holding the test process open when the child exits sooner.
      setTimeout(() => child.kill('SIGKILL'), 3_000).unref()
    })
  }

  /** Simulates a power cut and a new start, with the same data and address. */
  async restart() {
    await this.#halt()
    await this.#launch()
  }

  async stop() {
    // The process goes first, as it could otherwise still write into the folder while it is
    // deleted.
    await this.#halt()
    await rm(this.dataFolder, { recursive: true, force: true })
  }

  /** Back to the seed, without faults and at the real time. */
  async reset(seed = this.#seed) {
    // Without an argument, the last seed that was reset to is used again. Before the first one it
    // is undefined, which JSON drops, so the body is `{}`. The seed is remembered only once the
    // request has succeeded.
    await this.call('POST', '/local/reset', { seed })
    this.#seed = seed
  }

  /** Makes requests, socket events or a family's switch misbehave, until the next reset. */
  async fault(...faults: object[]) {
    await this.call('POST', '/local/faults', faults)
  }

  async call<T = unknown>(
    method: string,
    path: string,
    body?: unknown,
    token?: string,
    headers: Record<string, string> = {},
  ): Promise<T> {
    const answer = await fetch(`${this.origin}${path}`, {
      method,
      headers: {
        ...(body === undefined ? {} : { 'Content-Type': 'application/json' }),
        ...(token ? { Authorization: `Bearer ${token}` } : {}),
        ...headers,
      },
      ...(body === undefined ? {} : { body: JSON.stringify(body) }),
    })
    const text = await answer.text()
    if (!answer.ok) throw new Error(`${method} ${path}: ${answer.status} ${text.slice(0, 300)}`)
    // An empty answer becomes undefined. `T` is the caller's claim about the shape; nothing checks
    // it here.
    return (text ? JSON.parse(text) : undefined) as T
  }

  async signIn(email = HOST.email, password = HOST.password) {
    return this.call<{ token: string; user: Record<string, unknown> }>(
      'POST',
      '/api/auth/login',
      { email, password, remember: true },
      undefined,
      await this.proveHuman('login'),
    )
  }

  /** What a page gets from the human check before it knocks at an account door. */
  async proveHuman(action: string): Promise<Record<string, string>> {
    // Without a site key there is no check to pass, so no headers are added and the sign-in goes
    // ahead without them.
    const { siteKey } = await this.call<{ siteKey?: string }>('GET', '/api/auth/turnstile')
    if (!siteKey) return {}
    const check = { siteKey, action }
    const { token } = await this.call<{ token: string }>('POST', '/api/outside/human-check/start', check)
    return { 'X-Turnstile-Token': token, 'X-Turnstile-Site-Key': siteKey }
  }
}
