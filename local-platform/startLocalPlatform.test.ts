/*
 * Starts real servers on data folders and checks what restarts, crashes and refused starts keep,
 * change or leave alone. Most of the talk goes over HTTP and sockets; records and files are
 * touched directly to set up states such as a lost secret or a start that broke off. The tests
 * share one variable for the running platform, which is stopped after each of them, so a test that
 * starts another one must assign it there or close it itself.
 */
import { mkdir, readFile, rm, truncate, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import Database from 'libsql'
import { io } from 'socket.io-client'
import { afterEach, expect, it } from 'vitest'
import { FACTORS } from './accounts/second-factor/factors'
import { USERS } from './accounts/users/users'
import { TestPage } from './live/TestPage'
import { startLocalPlatform } from './startLocalPlatform'
import { PASSWORD, startTestPlatform, type TestPlatform } from './startTestPlatform'

/**
 * Kept outside the tests so that the hook can stop the server even when an expectation fails
 * halfway. It is still undefined if the very first start fails.
 */
let platform: TestPlatform | undefined
afterEach(() => platform?.stop())

it('keeps people, sessions and records over a restart, and deletes them when asked to', async () => {
  platform = await startTestPlatform()
  const token = await platform.signIn()
  await platform.call('POST', '/api/entities/element', { token, body: { name: 'Poll' } })
  await platform.restart()
  // The token from before the restart is used again, so this one request shows that both the
  // session and the record were kept.
  expect((await platform.call('GET', '/api/entities/element', { token })).body).toHaveLength(1)
  await platform.restart({ fresh: true })
  // The session went with the data, so the old token is refused. The empty list below therefore
  // needs a new sign-in.
  expect((await platform.call('GET', '/api/entities/element', { token })).status).toBe(401)
  expect(
    (await platform.call('GET', '/api/entities/element', { token: await platform.signIn() })).body,
  ).toEqual([])
})

it('shows the pictures of a running meeting after a start at another port', async () => {
  platform = await startTestPlatform()
  // The first port is remembered for the last start. The picture is added at the port of the
  // second start, so its stored address is out of date once the server returns to the first one.
  const port = Number(new URL(platform.origin).port)
  await platform.restart()
  const token = await platform.signIn()
  const hana = await new TestPage(platform, 'Hana', { token }).enter()
  const imageUrl = `${platform.origin}/api/files/pot.png`
  const element = { id: 'pot', type: 'image', data: { imageUrl } }
  await hana.ask('meeting-state:element-add', { element, stageScope: '' })
  hana.close()
  await platform.restart({ port })
  // With the same two ids she comes back as the same participant instead of joining as a second
  // Hana.
  const { participantId, clientSessionId } = hana
  const again = await new TestPage(platform, 'Hana', { token, participantId, clientSessionId }).enter()
  // The whole snapshot is searched as text, so the old address may not remain in any part of it.
  const shown = JSON.stringify((await again.snapshot()).body)
  again.close()
  expect(shown).toContain(`${platform.origin}/api/files/pot.png`)
  expect(shown).not.toContain(imageUrl)
})

it('stops at once even if a page still has open connections', async () => {
  platform = await startTestPlatform()
  // The connection is a WebSocket from the start and stays open by itself, so a stop that waited
  // for clients to leave would hang. Without reconnection, the client doesn't turn up at the next
  // server.
  const socket = io(platform.origin, { transports: ['websocket'], reconnection: false })
  await new Promise<void>((resolve) => socket.on('connect', resolve))
  const startedAt = performance.now()
  await platform.restart()
  // The time covers the stop and the new start together.
  expect(performance.now() - startedAt).toBeLessThan(4_000)
})

it('invents a password once, and accepts a new one at a later start', async () => {
  // Without a password in the settings the platform makes one up, so the password that the helper
  // signs in with is wrong.
  platform = await startTestPlatform({ demoHost: {} })
  await expect(platform.signIn()).rejects.toThrow('Incorrect')
  await platform.restart({ demoHost: { password: PASSWORD, email: 'Me@Example.com' } })
  expect(await platform.signIn('me@example.com')).toBeTruthy()
})

it('gives the first account no address with which somebody else signs in', async () => {
  platform = await startTestPlatform({ seed: 'checks' })
  // The seed already has an account with this address. The capital letter checks that the
  // comparison ignores case, as the message names it in small letters.
  const taken = platform.restart({ demoHost: { email: 'Ada@example.com' } })
  await expect(taken).rejects.toThrow('"ada@example.com" has another one')
  // The same folder starts again without that setting, so the refused start has not spoiled it.
  // The assignment lets the hook stop this server.
  platform = await startTestPlatform({ seed: 'checks', dataFolder: platform.dataFolder })
})

it('keeps a password that was changed since, even if an earlier one is still in the settings', async () => {
  platform = await startTestPlatform()
  const { call, signIn } = platform
  const body = { oldPassword: PASSWORD, newPassword: 'only mine from now on' }
  await call('POST', '/api/auth/change-password', { token: await signIn(), body })
  const email = 'me@example.com'
  // The password setting stays the same over three starts. The first also changes the address,
  // which must not bring the old password back; the other two leave the address out, and it has to
  // stay as it was set. The old password gives 400 and the new one 200 after each start.
  for (const settings of [{ email }, {}, {}]) {
    await platform.restart({ demoHost: { password: PASSWORD, ...settings } })
    const enter = async (password: string) =>
      (await call('POST', '/api/auth/login', { body: { email, password } })).status
    expect([await enter(PASSWORD), await enter(body.newPassword)]).toEqual([400, 200])
  }
})

it('signs out everybody who knew the password before a start that sets a new one', async () => {
  platform = await startTestPlatform()
  const token = await platform.signIn()
  // Nor does a lost phone keep the only person of an installation out.
  const [host] = platform.records.of(USERS).list({ email: 'host@example.com' })
  // A second factor on a phone that nobody can answer. The login at the end gets its token in one
  // step, so the start with a new password must have put this factor out of force.
  platform.records.of(FACTORS).create({
    userId: host!.id,
    phone: '+12015550188',
    appKey: null,
    lastAppStep: -1,
  })
  await platform.restart({ demoHost: { password: 'another long password' } })
  // The token was issued under the former password.
  expect((await platform.call('GET', '/api/auth/profile', { token })).status).toBe(401)
  const body = { email: 'host@example.com', password: 'another long password' }
  expect((await platform.call('POST', '/api/auth/login', { body })).body.token).toBeTruthy()
})

it('makes somebody a super admin when a start asks for it, and not again while the setting stays', async () => {
  const word = { seed: 'checks', staffEmail: 'ada@example.com' } as const
  platform = await startTestPlatform(word)
  const { call, records, signIn } = platform
  // Built once, as the account keeps its id over the restarts.
  const rolePath = `/api/admin/platform/users/${records.of(USERS).find({ email: word.staffEmail })?.id}/admin-role`
  const isStaff = async () =>
    (await call('GET', '/api/admin/platform/role', { token: await signIn(word.staffEmail) })).status === 200
  expect(await isStaff()).toBe(true)
  await call('POST', rolePath, { token: await signIn('stella@example.com'), body: { isAdmin: false } })
  const roles = [await isStaff()]
  // The role is taken away first, which gives the first false. A start with the unchanged setting
  // doesn't restore it, and neither does one without the setting. Naming the address again after
  // that gap counts as a new wish, so the last entry is true.
  for (const staffEmail of [word.staffEmail, undefined, word.staffEmail]) {
    await platform.restart({ staffEmail })
    roles.push(await isStaff())
  }
  expect(roles).toEqual([false, false, false, true])
})

it('shows the first password at the first start that succeeds', async () => {
  platform = await startTestPlatform()
  // An unused folder, so that the next start is a first one. Port 0 lets the system choose a free
  // port.
  const own = { dataFolder: join(platform.dataFolder, 'other'), port: 0 }
  const first = startLocalPlatform({ ...own, staffEmail: 'nobody@example.com' })
  await expect(first).rejects.toThrow('"nobody@example.com" has none')
  // The refused start must not use up the invented password: nobody has seen it, so this start has
  // to report one.
  const second = await startLocalPlatform(own)
  // Closed before the expectation, since the hook doesn't know this server and a failure would
  // leave it running.
  await second.close()
  expect(second.demoHost?.newPassword).toBeTruthy()
})

it('shows no test controls unless asked', async () => {
  platform = await startTestPlatform({ controls: false })
  for (const path of ['outbox', 'log', 'faults']) {
    expect((await platform.call('GET', `/local/${path}`)).status).toBe(404)
  }
})

it('says in a sentence why it cannot start, and leaves everything as it was', async () => {
  platform = await startTestPlatform()
  const { dataFolder, origin } = platform
  const port = Number(new URL(origin).port)
  // The folder is a different one, so the port is the sole thing the two servers compete for.
  await expect(startLocalPlatform({ dataFolder: join(dataFolder, 'other'), port })).rejects.toThrow(
    `Port ${port} is in use`,
  )
  const strange = join(dataFolder, 'strange')
  await mkdir(strange)
  // 18 characters 500 times make 9,000 bytes. That is longer than the 100-byte header of an SQLite
  // file, so the refusal can't come from the file being too short.
  const text = 'My holiday notes. '.repeat(500)
  await writeFile(join(strange, 'platform.db'), text)
  await expect(startLocalPlatform({ dataFolder: strange, port: 0 })).rejects.toThrow(
    'is no database of this platform',
  )
  // The foreign file must survive word for word, neither replaced nor turned into a database.
  expect(await readFile(join(strange, 'platform.db'), 'utf8')).toBe(text)
  // Here the setting points at a file where a folder is expected.
  await expect(startLocalPlatform({ dataFolder: join(strange, 'platform.db'), port: 0 })).rejects.toThrow(
    'HALVO_DATA names another one',
  )
})

it('does not start with records whose secret was left behind, as the links of registrants and signers would end', async () => {
  platform = await startTestPlatform()
  const file = join(platform.dataFolder, 'seal-secret')
  const secret = await readFile(file, 'utf8')
  await rm(file)
  // A missing secret must stop the start. A new one made in silence would leave the existing
  // records with links that no longer work.
  await expect(platform.restart()).rejects.toThrow('seal-secret is missing or damaged')
  // With the old secret back in place the same folder starts, so the refusal has changed nothing
  // that matters for signing in.
  await writeFile(file, secret)
  platform = await startTestPlatform({ dataFolder: platform.dataFolder })
  expect(await platform.signIn()).toBeTruthy()
})

it('lets one server at a time into a data folder, whatever a former one has left there', async () => {
  platform = await startTestPlatform()
  const { dataFolder } = platform
  // Both servers run inside the test's own process, so the message names its number.
  await expect(startLocalPlatform({ dataFolder, port: 0 })).rejects.toThrow(
    `Another server (process ${process.pid})`,
  )
  await platform.crash()
  await platform.stop()
  // Without the recursive option mkdir fails on an existing folder, so the stop must have removed
  // it. The lock file below thus lies in an otherwise empty one.
  await mkdir(dataFolder)
  // After a power cut, the number of the former server's process may be that of any program.
  await writeFile(join(dataFolder, 'server.pid'), String(process.ppid))
  // The parent process is alive but is no server of this folder. A start that merely asked whether
  // the number is in use would be refused here.
  platform = await startTestPlatform({ dataFolder })
  expect(await platform.signIn()).toBeTruthy()
})

it('finishes a first start that a full disk broke off', async () => {
  platform = await startTestPlatform()
  const { dataFolder } = platform
  const stale = await platform.signIn()
  // Rebuilds what such a start leaves behind: a database without the mark that the host was
  // seeded, and a secret file that exists but has no content.
  const breakOff = async () => {
    const database = new Database(join(dataFolder, 'platform.db'))
    database.exec("DELETE FROM facts WHERE name = 'seeded-host'")
    database.close()
    await truncate(join(dataFolder, 'token-secret'), 0)
  }
  await breakOff()
  await platform.restart({ demoHost: { password: 'another long password' } })
  // Neither the host nor the empty token secret of the failed start may be used by the new one.
  await expect(platform.signIn()).rejects.toThrow('Incorrect')
  const secret = await readFile(join(dataFolder, 'token-secret'), 'utf8')
  // 64 hexadecimal digits are 32 bytes, so the empty file was replaced by a full secret.
  expect(secret).toMatch(/^[0-9a-f]{64}$/)
  // A token from before the break must not work with the new secret.
  expect((await platform.call('GET', '/api/auth/profile', { token: stale })).status).toBe(401)
  const body = { email: 'host@example.com', password: 'another long password' }
  expect((await platform.call('POST', '/api/auth/login', { body })).status).toBe(200)
})
