import { cpSync } from 'node:fs'
import { mkdtemp, rename, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { passMoment } from './passMoment'
import { type LocalPlatformOptions, startLocalPlatform } from './startLocalPlatform'

export const PASSWORD = 'correct horse battery'

interface Answer {
  status: number
  headers: Headers
  // The tests look into answers of many shapes.
  // oxlint-disable-next-line typescript/no-explicit-any
  body: any
}

type Options = Partial<LocalPlatformOptions>

/** A platform for one test, in its own data folder, which is deleted with it. */
export async function startTestPlatform(options: Options = {}) {
  const dataFolder = options.dataFolder ?? (await mkdtemp(join(tmpdir(), 'halvo-platform-')))
  const start = (more: Options = {}) =>
    startLocalPlatform({
      port: 0,
      controls: true,
      hasLocalWebhooks: true,
      demoHost: { password: PASSWORD },
      distFolder: join(dataFolder, 'no-build'),
      ...options,
      ...more,
      dataFolder,
    })
  let platform = await start()

  const call = (method: string, path: string, details?: CallDetails) =>
    callPlatform(platform.origin, method, path, details)

  return {
    dataFolder,
    call,
    get origin() {
      return platform.origin
    },
    get records() {
      return platform.records
    },
    async signIn(email = 'host@example.com', remember = true): Promise<string> {
      const answer = await call('POST', '/api/auth/login', { body: { email, password: PASSWORD, remember } })
      if (answer.status !== 200) throw new Error(`${email} could not sign in: ${JSON.stringify(answer.body)}`)
      return answer.body.token
    },
    async restart(more?: Options) {
      await platform.close()
      platform = await start(more)
    },
    /** Ends it as a power cut does: only what is on the disk at this moment is left. */
    async crash() {
      const left = `${dataFolder}-left`
      cpSync(dataFolder, left, { recursive: true })
      await platform.close()
      await rm(dataFolder, { recursive: true })
      await rename(left, dataFolder)
      platform = await start()
    },
    async stop() {
      await platform.close()
      await rm(dataFolder, { recursive: true, force: true })
    },
  }
}

/** One request to the platform at an origin. */
export async function callPlatform(
  origin: string,
  method: string,
  path: string,
  { token, body, headers }: CallDetails = {},
): Promise<Answer> {
  const isForm = body instanceof FormData
  const answer = await fetch(origin + path, {
    method,
    headers: {
      ...(token && { Authorization: `Bearer ${token}` }),
      ...(body !== undefined && !isForm && { 'Content-Type': 'application/json' }),
      ...headers,
    },
    ...(body !== undefined && { body: isForm || typeof body === 'string' ? body : JSON.stringify(body) }),
  })
  const text = await answer.text()
  passMoment()
  const isJson = answer.headers.get('content-type')?.includes('json')
  return { status: answer.status, headers: answer.headers, body: isJson ? JSON.parse(text) : text }
}

interface CallDetails {
  token?: string
  /** A record, a form, or a text that is sent as it stands. */
  body?: unknown
  headers?: Record<string, string>
}

export type TestPlatform = Awaited<ReturnType<typeof startTestPlatform>>
