/*
 * Exercises over HTTP how a client offers accounts to people and looks after them: adding,
 * mailing, accepting, suspending, searching and importing members. The tests share one platform
 * seeded for checks, and sign in through `as`, which ties a token to a caller. Invitations and
 * codes are read back from the test mailbox, because accepting an offer depends on what was
 * mailed. Two tests also write to the records or the database directly, to set up states that the
 * routes do not produce quickly or at all. Each newcomer has an address of their own, so that
 * records left by one test do not disturb the next.
 */
import { join } from 'node:path'
import Database from 'libsql'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { USERS } from '../../accounts/users/users'
import { PASSWORD, startTestPlatform, type TestPlatform } from '../../startTestPlatform'
import { readLinkToken, readMessages, readSixDigits } from '../../testMailbox'
import { CLIENT_MEMBERS } from './clientMembers'

let platform: TestPlatform
// `void` makes the hook return undefined, because vitest would run a returned function as a
// teardown. The second argument allows 30 seconds for the start.
beforeAll(async () => void (platform = await startTestPlatform({ seed: 'checks' })), 30_000)
afterAll(() => platform.stop())

/**
 * Signs in and binds the token to `call`, so that a test can act as several people side by side.
 * The token is fetched once and kept, so a caller made before a suspension goes on using the old
 * session. Without an address, the platform's default test user signs in, who is the Demo Host in
 * these tests.
 */
async function as(email?: string) {
  const token = await platform.signIn(email)
  const call = (method: string, path: string, body?: unknown) =>
    platform.call(method, `/api${path}`, { token, body })
  return { call, id: (await call('GET', '/auth/profile')).body.user.id as string }
}

it('creates an account that its client can close and open again, and nobody else', async () => {
  const [host, other] = [await as(), await as('other@example.com')]
  const email = 'mia@example.com'
  const made = await host.call('POST', `/members/${host.id}`, { name: 'Mia', email, sendWelcomeEmail: true })
  const path = `/members/${made.body.data.member.memberId}`
  // The mail says what the client will be able to see, so that people know this before they accept.
  expect((await readMessages(platform, email))[0]?.text).toMatch(
    /Demo Host looks after it: they see when and from where you sign in, your rooms/,
  )
  // The code must be read before the password can be set: redeeming it is what turns the offer
  // into an account that can sign in.
  const code = await readSixDigits(platform, email)
  await host.call('POST', '/auth/recoveryWithCode', { email, code, password: PASSWORD })
  const mia = await as(email)
  // `toMatchObject` also compares the length of arrays, so this asks for exactly one entry: the
  // sign-in that `as(email)` has just made.
  expect((await host.call('GET', `${path}/login-history`)).body.data).toMatchObject([{ method: 'password' }])
  await mia.call('POST', '/entities/event-folder', { name: 'Talk with Bo' })
  const { rooms } = (await host.call('GET', `${path}/room-details`)).body.data
  expect(rooms).toMatchObject([{ roomName: "Mia's Room" }])
  // Another client gets 404 for a single member, as if it did not exist, but 403 for the list of a
  // client whose id is in the path.
  expect((await other.call('POST', `${path}/suspend`)).status).toBe(404)
  expect((await other.call('GET', `/members/client/${host.id}`)).status).toBe(403)

  // Renaming the account has to reach the client's member record, which holds a copy of the name.
  // The search word appears only in the new name and in lower case, so a stale copy or a
  // case-sensitive search would find nobody.
  await mia.call('PATCH', '/auth/profile', { name: 'Mia Moreno' })
  const found = await host.call('GET', `/members/client/${host.id}?search=moreno`)
  expect(found.body.data.members).toMatchObject([{ name: 'Mia Moreno' }])

  await host.call('POST', `${path}/suspend`)
  // Mia's token dates from before the suspension, so this shows that suspending ends running
  // sessions and does not merely stop new ones.
  expect((await mia.call('GET', '/auth/profile')).status).toBe(401)
  // A suspended member cannot be flagged, which would replace one status by the other: the route
  // answers with a conflict.
  expect((await host.call('POST', `${path}/flag`)).status).toBe(409)
  await expect(platform.signIn(email)).rejects.toThrow('write to Demo Host: host@example.com')
  await host.call('POST', `${path}/reactivate`)
  // There is nothing to compare here: `signIn` rejects for a closed account, as above, so
  // returning at all proves that the account is open again.
  await platform.signIn(email)
}, 30_000)

it('contains nobody who has not agreed, and leaves the address to its owner', async () => {
  const [other, host] = [await as('other@example.com'), await as()]
  const email = 'nia@example.com'
  const made = await other.call('POST', `/members/${other.id}`, { name: 'Nia', email })
  expect(made.body.data.member).toMatchObject({ hasAccount: false, roomName: '' })
  const path = `/members/${made.body.data.member.memberId}`
  const { id: roomId } = (await host.call('GET', '/rooms')).body.data[0]
  // Nia now has two open proposals for one address: the other client's member record and the
  // host's team invitation. She answers only the second.
  await host.call('POST', '/team/members', { email, role: 'cohost', roomIds: [roomId] })
  const invite = await readLinkToken(platform, email, '/invite/')

  await platform.call('POST', '/api/auth/recovery', { body: { email, roleInvite: true } })
  const code = await readSixDigits(platform, email)
  await platform.call('POST', '/api/auth/recoveryWithCode', { body: { email, code, password: PASSWORD } })
  const consent = { mode: 'signin', password: PASSWORD, acceptedTerms: true, ageConfirmed: true }
  expect((await platform.call('POST', `/api/invite/${invite}/accept`, { body: consent })).status).toBe(200)
  // Once Nia has an account with a proved address, open offers to that address are removed. The
  // other client's member record is therefore gone, and its path answers 404.
  expect((await other.call('GET', `${path}/login-history`)).status).toBe(404)
  const nia = await as(email)
  expect((await nia.call('GET', '/team/me')).body.data.role).toBe('cohost')
})

it('renews the offer that was mailed, even if somebody else has added or invited the same person since', async () => {
  const [host, other, alma] = [await as(), await as('other@example.com'), await as('alma@example.com')]
  const email = 'pim@example.com'
  const offer = { name: 'Pim', email }
  // Only this offer is mailed. The two later steps add a silent offer and a team invitation for
  // the same address, which must not take its place in the recovery mail.
  await host.call('POST', `/members/${host.id}`, { ...offer, sendWelcomeEmail: true })
  await other.call('POST', `/members/${other.id}`, offer)
  const { id: roomId } = (await alma.call('POST', '/rooms', { roomName: 'Alma' })).body.data
  await alma.call('POST', '/team/members', { email, role: 'cohost', roomIds: [roomId] })
  const invite = await readLinkToken(platform, email, '/invite/')
  const askFor = async (more: object) => {
    await platform.call('POST', '/api/auth/recovery', { body: { email, ...more } })
    // Element 0 is taken to be the newest mail, so each call reads the answer to its own request.
    return (await readMessages(platform, email))[0]?.text
  }
  // Coming from the invitation link, Pim is answering Alma, so the mail must not speak of the
  // host's offer. The request without `returnTo` then brings that offer back.
  expect(await askFor({ returnTo: `/invite/${invite}` })).not.toContain('looks after it')
  expect(await askFor({})).toContain('Demo Host looks after it')
})

it('names the offering client to people whose account an earlier version has created', async () => {
  const other = await as('other@example.com')
  const email = 'old@example.com'
  const account = { name: 'Old', email, passwordHash: null, ownsWorkspace: true, clientId: other.id }
  // Writes the account straight into the records, with a `clientId` but no password, as it would
  // stand before its owner has ever accepted.
  const { id: userId } = platform.records.of(USERS).create(account)
  const { memberId } = (
    await other.call('POST', `/members/${other.id}`, { name: 'Old', email: 'x@example.com' })
  ).body.data.member
  // The member was added under a spare address. This ties the record to the existing account and
  // gives both the same address.
  platform.records.of(CLIENT_MEMBERS).update(memberId, { userId, email })
  await platform.call('POST', '/api/auth/recovery', { body: { email } })
  expect((await readMessages(platform, email))[0]?.text).toContain('Other Owner looks after it')
})

it('opens no account by an offer that its client has suspended, because nobody could leave it', async () => {
  const other = await as('other@example.com')
  const email = 'vic@example.com'
  const offer = { name: 'Vic', email, sendWelcomeEmail: true }
  const made = await other.call('POST', `/members/${other.id}`, offer)
  const path = `/members/${made.body.data.member.memberId}`
  // The code is taken before the suspension, so that the test can try a code that was valid when
  // it was mailed.
  const code = await readSixDigits(platform, email)
  await other.call('POST', `${path}/suspend`)
  expect((await other.call('POST', `${path}/send-reset-link`)).status).toBe(409)
  await platform.call('POST', '/api/auth/recovery', { body: { email } })
  // The length is still 1, the welcome mail: neither the refused reset link nor the recovery
  // request has sent anything.
  expect(await readMessages(platform, email)).toHaveLength(1)
  const accept = () =>
    platform.call('POST', '/api/auth/recoveryWithCode', { body: { email, code, password: PASSWORD } })
  expect((await accept()).status).toBe(400)
  await other.call('POST', `${path}/reactivate`)
  // The same code works after reactivation, so the refused attempt has not used it up.
  expect((await accept()).status).toBe(200)
  await platform.signIn(email)
})

it('imports the good rows, lists the bad ones, and has pages', async () => {
  const other = await as('other@example.com')
  const members = [
    { name: 'Ann', email: 'ann@example.com' },
    { name: 'Taken', email: 'HOST@example.com' },
    { name: 'Ann', email: 'ann.two@example.com' },
    { name: 'Broken', email: 'nowhere' },
  ]
  const { errors } = (await other.call('POST', `/members/${other.id}/import`, { members })).body.data
  // Row 1 fails although its address is in capitals, since it belongs to the host, and row 3 has
  // no valid address. The two people named Ann both pass, because only addresses must differ.
  expect(errors.map(({ index }: { index: number }) => index)).toEqual([1, 3])
  const { body } = await other.call('GET', `/members/client/${other.id}?search=ANN&limit=1&page=2`)
  expect(body.data).toMatchObject({ members: [{ email: 'ann@example.com' }], pagination: { totalPages: 2 } })
})

it('accepts no more members than can be listed quickly', async () => {
  const other = await as('other@example.com')
  // Clears what earlier tests have left for this client, so that the number of rows inserted below
  // is the exact count.
  platform.records.of(CLIENT_MEMBERS).removeWhere({ ownerId: other.id })
  // Filling the table through a second connection avoids tens of thousands of requests. The
  // recursive query counts from 1 to 49,999 and makes a distinct 24-digit id from each number.
  const database = new Database(join(platform.dataFolder, 'platform.db'))
  database
    .prepare(
      `WITH RECURSIVE counted(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM counted WHERE n < 49999)
       INSERT INTO records (kind, id, owner_id, body)
       SELECT 'client-member', printf('%024x', n), ?, json_object('email', n || '@example.com') FROM counted`,
    )
    .run(other.id)
  database.close()
  const members = ['last', 'surplus'].map((name) => ({ name, email: `${name}@example.com` }))
  const { body } = await other.call('POST', `/members/${other.id}/import`, { members })
  // With 49,999 members present, the first row becomes number 50,000 and is accepted. The second
  // would be number 50,001 and is listed as an error.
  expect(body.data).toMatchObject({ members: [{ name: 'last' }], errors: [{ index: 1 }] })
})
