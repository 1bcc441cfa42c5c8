import { join } from 'node:path'
import Database from 'libsql'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { USERS } from '../accounts/users/users'
import type { ListedRoute } from '../ground/controls/listRoutes'
import { startTestPlatform, type TestPlatform } from '../startTestPlatform'
import { ENTITY_RULES, entityKind } from '../workspace/entities/entityRules'
import { filledWith, JUNK_FORMS, JUNK_VALUES, nestedText, routeFields } from './junk'

/**
 * Added to a field of each of the host's records that no route knows. So it only appears when a
 * whole record is sent.
 */
const PRIVATE_MARK = 'private-note-of-the-host'
/**
 * Added to their names and titles. Public pages may show those, but routes for signed-in people
 * only to the account.
 */
const NAME_MARK = 'named-by-the-host'
const STRANGER = 'other@example.com'
const FIELDS = routeFields()

let platform: TestPlatform
let database: Database.Database
let hostId: string

interface Row {
  kind: string
  id: string
  body: string
}

const hostRecords = () =>
  database
    .prepare('SELECT kind, id, body FROM records WHERE owner_id = ? OR id = ?')
    .all(hostId, hostId) as Row[]

async function openPlatform() {
  platform = await startTestPlatform({ seed: 'checks' })
  database = new Database(join(platform.dataFolder, 'platform.db'))
  hostId = platform.records.of(USERS).find({ email: 'host@example.com' })!.id
  const shared = [...ENTITY_RULES]
    .filter(([, { seenBy }]) => seenBy === 'everybody')
    .map(([name]) => `entity:${name}`)
  for (const name of ENTITY_RULES.keys())
    platform.records.of(entityKind(name)).create({ ownerId: hostId, name })
  for (const { kind, id, body } of hostRecords().filter((row) => !shared.includes(row.kind))) {
    const record = { ...JSON.parse(body), privateNote: PRIVATE_MARK }
    for (const field of ['name', 'title'])
      if (typeof record[field] === 'string') record[field] += ` ${NAME_MARK}`
    database
      .prepare('UPDATE records SET body = ? WHERE kind = ? AND id = ?')
      .run(JSON.stringify(record), kind, id)
  }
}

interface Attempt {
  path: string
  body: string
  /** Of the body, unless that is JSON. */
  type?: string
}

/** Junk in every place of a request, and in turn the id of one record of each kind that the host has. */
function attemptsOn({ url }: ListedRoute, samples: Row[]) {
  const attempt = (value: unknown, inPath: string, kind = 'element'): Attempt => {
    const path = url
      .replace(/:(name|kind)(?=\/:|$)/, (param) => (url.includes('/entities/') ? kind : param))
      .replace(/:\w+|\*/g, encodeURIComponent(inPath))
    const query = new URLSearchParams(filledWith(FIELDS.slice(-150), String(value)) as Record<string, string>)
    return { path: `${path}?${query}`, body: JSON.stringify(filledWith(FIELDS, value)) }
  }
  const junk = JUNK_VALUES.map((value) => ({
    ...attempt(JSON.stringify(value).slice(0, 12), 'demo'),
    body: JSON.stringify(filledWith(FIELDS, value)),
  }))
  const [plain = ''] = attempt('', '__proto__').path.split('?')
  const broken = ['null', '[]', '"text"', '{"half', `{"name":${nestedText(20_000)}}`].map((body) => ({
    path: plain,
    body,
  }))
  const aimed = samples
    .filter(({ kind }) => url.includes(':') || /^(user|room|entity:scheduled-meeting)$/.test(kind))
    .map(({ kind, id }) => attempt(id, id, kind.replace('entity:', '')))
  const unfiltered = aimed.map(({ path }) => ({ path: path.replace(/\?.*/, ''), body: `{"name":"Taken"}` }))
  const forms = JUNK_FORMS.map((form) => ({ ...attempt('demo', 'demo'), ...form }))
  return {
    unreadable: [...broken, ...forms],
    junk: [...junk, attempt('demo', 'demo')],
    aimed: [...aimed, ...unfiltered],
  }
}

async function send(
  { method }: ListedRoute,
  { path, body, type = 'application/json' }: Attempt,
  token?: string,
) {
  const answer = await fetch(platform.origin + path, {
    method,
    redirect: 'manual',
    headers: { 'Content-Type': type, ...(token && { Authorization: `Bearer ${token}` }) },
    ...(method !== 'GET' && { body }),
  })
  return {
    status: answer.status,
    text: await answer.text(),
    asked: `${path.slice(0, 90)} with ${body.slice(0, 60)}`,
  }
}

/** If a route refuses this caller in any case, it isn't tried with each kind of record. */
async function sendAll(route: ListedRoute, attempts: ReturnType<typeof attemptsOn>, token?: string) {
  const sendEach = (some: Attempt[]) => Promise.all(some.map((attempt) => send(route, attempt, token)))
  const [unreadable, junk] = await Promise.all([sendEach(attempts.unreadable), sendEach(attempts.junk)])
  const isShut = junk.every(
    ({ status }) => status === 401 || (status === 403 && route.url.includes('/admin/')),
  )
  return [...unreadable, ...junk, ...(isShut ? [] : await sendEach(attempts.aimed))]
}

/** What is wrong with a route, in sentences. */
async function findFaults(route: ListedRoute, samples: Row[], token: string): Promise<string[]> {
  const before = new Map(hostRecords().map((row) => [row.id, row]))
  const failures = vi.spyOn(console, 'error').mockImplementation(() => {})
  failures.mockClear()
  const attempts = attemptsOn(route, samples)
  const asGuest = await sendAll(route, attempts)
  const asStranger = await sendAll(route, attempts, token)
  const cause = String(failures.mock.calls[0]?.[1]?.stack).split('\n', 3).join(' ')
  const needsSession = asGuest.some(({ status }) => status === 401)
  const forbidden = [PRIVATE_MARK, 'scrypt$', ...(needsSession && !route.isOpenToVisitors ? [NAME_MARK] : [])]
  const faults = Object.entries({ 'a guest': asGuest, 'a stranger': asStranger }).flatMap(
    ([who, answers]) => {
      const failed = answers.find(({ status }) => status === 500)
      const leaking = answers.find(({ text }) => forbidden.some((mark) => text.includes(mark)))
      return [
        ...(failed ? [`answers 500 to ${who} who asks ${failed.asked}: ${cause}`] : []),
        ...(leaking ? [`shows ${who} a record of another account at ${leaking.asked}`] : []),
      ]
    },
  )
  const after = hostRecords()
  const changed = after.find(({ id, body }) => before.get(id)?.body !== body)
  const kept = new Set(after.map(({ id }) => id))
  const removed = [...before.values()].find(({ id }) => !kept.has(id))
  if (removed) faults.push(`lets an outsider remove a "${removed.kind}" of another account`)
  if (changed && !route.isOpenToVisitors) {
    faults.push(`lets an outsider write a "${changed.kind}" of another account (if meant: OPEN_TO_VISITORS)`)
  }
  return faults
}

/**
 * Defines a test for each HTTP method. Each method has its own file, so that they run in parallel.
 */
export function attackRoutes(...methods: string[]) {
  beforeAll(openPlatform)
  afterAll(async () => {
    database.close()
    await platform.stop()
  })

  it.each(methods)(
    'no %s route fails on junk, or shows or changes anything of another account',
    { timeout: 300_000 },
    async (wanted) => {
      const { body } = await platform.call('GET', '/local/routes')
      const routes = (body as ListedRoute[]).filter(
        ({ method, url }) => /^\/api\/[^*]/.test(url) && method === wanted,
      )
      expect(routes).not.toEqual([])
      const samples = [...new Map(hostRecords().map((row) => [row.kind, row])).values()]
      const faults: string[] = []
      let token = ''
      for (const route of routes) {
        // The route before may have signed the stranger out.
        if ((await platform.call('GET', '/api/team/me', { token })).status === 401)
          token = await platform.signIn(STRANGER)
        const found = await findFaults(route, samples, token)
        faults.push(...found.map((fault) => `${route.method} ${route.url} ${fault}`))
      }
      expect(faults, `\n${faults.join('\n')}\n`).toEqual([])
    },
  )
}
