/*
 * Tests that an account whose address was merely typed receives nothing meant for the owner of
 * that address, and what it can't do until the address is proved. The tests share one platform,
 * which is reset before each, and sign up with the same address. They act through callers bound to
 * a token, and read `awaitsProof` from the profile to see which reason for a proof the platform
 * gives.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { sendTestContract } from '../../contracts/testing/sendTestContract'
import { PASSWORD, startTestPlatform, type TestPlatform } from '../../startTestPlatform'
import { readLinkToken, readSixDigits } from '../../testMailbox'
import { codeOfStep, fromBase32, stepAt } from '../second-factor/totp'
import { hasProvedAddress } from '../users/provedAddress'
import { USERS } from '../users/users'

let platform: TestPlatform
beforeAll(async () => {
  platform = await startTestPlatform({ seed: 'checks', settings: { STUDIO_SIGNUP_DISABLED: '' } })
})
// All tests open an account for the same address, which would be taken without this reset.
beforeEach(() => platform.call('POST', '/local/reset'))
afterAll(() => platform.stop())

const EVA = 'eva@example.com'
const CONSENT = { acceptedTerms: true, ageConfirmed: true }

/**
 * Binds a token to the calls and returns only the body. The status is lost, so the tests look at
 * `success` or `code` instead.
 */
function callerWith(token: string) {
  return async (method: string, path: string, body?: object) =>
    (await platform.call(method, `/api${path}`, { token, body })).body
}
type Person = ReturnType<typeof callerWith>

/** Opens an account for Eva's address, as anybody can. Returns its token. */
async function signUpAsEva() {
  const body = { name: 'Eva Early', email: EVA, password: PASSWORD, ...CONSENT }
  return (await platform.call('POST', '/api/auth/register', { body })).body.token as string
}

/** The host gives Eva's address a part in a room, and in a webinar whose recording is there. */
async function inviteEva(host: Person) {
  const { data: rooms } = await host('GET', '/rooms')
  // A room has two identifiers: `id` is used to invite a cohost, and `roomId` in the path by which
  // `partsOf` asks for the room.
  const { id: roomId, roomId: roomPath } = rooms.find(({ name }: { name: string }) => name === 'demo')
  const { data: webinars } = await host('GET', '/rooms/webinars')
  const webinar = webinars.find(({ title }: { title: string }) => title === 'Studio basics')
  await host('POST', `/rooms/${roomId}/cohost-invites`, { email: EVA })
  await host('PUT', `/entities/scheduled-meeting/${webinar.id}`, { co_host_emails: [EVA] })
  return { roomPath }
}

/** Which of these parts a person has received. */
async function partsOf(person: Person, { roomPath }: { roomPath: string }) {
  const room = await person('GET', `/rooms/cohost-attribution/${roomPath}`)
  const { data: webinars } = await person('GET', '/rooms/webinars')
  const { recordings } = await person('GET', '/recording/user/list')
  // The order is room, webinars, recordings, as in `NOTHING` and `ALL`. A refused room request has
  // no `success: true` and so counts as not received.
  return [room.success === true, webinars.length > 0, recordings.length > 0]
}
const NOTHING = [false, false, false]
const ALL = [true, true, true]

const askedFor = async (person: Person) => (await person('GET', '/auth/profile')).user.awaitsProof

// Both orders matter: an invitation can meet an account that exists already, or wait for one that
// is opened later. Neither may give the parts away.
it.each(['before', 'after'])(
  'gives nobody what was given to an address that they have only typed, signed up %s the invitation',
  async (order) => {
    const host = callerWith(await platform.signIn())
    const early = order === 'before' ? callerWith(await signUpAsEva()) : null
    // Before the invitation there is nothing to hold back, so no proof is asked for.
    if (early) expect(await askedFor(early)).toBeNull()
    const given = await inviteEva(host)
    const eva = early ?? callerWith(await signUpAsEva())
    expect([await partsOf(eva, given), await askedFor(eva)]).toEqual([NOTHING, 'invitation'])

    const hasCode = async () => (await eva('GET', '/auth/profile')).user.hasAddressCode
    expect(await hasCode()).toBe(false)
    await eva('POST', '/auth/address-code')
    expect(await hasCode()).toBe(true)
    const code = await readSixDigits(platform, EVA)
    // Picks a code that is surely wrong, even if the mailed one happens to be `000000`.
    const wrong = code === '000000' ? '000001' : '000000'
    expect((await eva('POST', '/auth/confirm-address', { code: wrong })).success).not.toBe(true)
    // A wrong code must change nothing: the parts are still held back.
    expect(await partsOf(eva, given)).toEqual(NOTHING)
    // Sends the code with a space in the middle, as in `123 456`. The route drops everything but
    // digits, so this has to work.
    expect(
      (await eva('POST', '/auth/confirm-address', { code: `${code.slice(0, 3)} ${code.slice(3)}` })).success,
    ).toBe(true)
    expect([await partsOf(eva, given), await askedFor(eva)]).toEqual([ALL, null])
  },
)

/**
 * The code goes to the mailbox, so whoever completes this can read mail to the address.
 */
const resetPassword = async () => {
  await platform.call('POST', '/api/auth/recovery', { body: { email: EVA } })
  const body = { email: EVA, code: await readSixDigits(platform, EVA), password: 'another password' }
  await platform.call('POST', '/api/auth/recoveryWithCode', { body })
}
const joinByInvite = async () => {
  const host = callerWith(await platform.signIn())
  const { data: rooms } = await host('GET', '/rooms')
  await host('POST', '/team/members', { email: EVA, role: 'cohost', roomIds: [rooms[0].id] })
  // The link token is taken from the mail, which is what makes accepting the invite a proof.
  const path = `/api/invite/${await readLinkToken(platform, EVA, '/invite/')}/accept`
  await platform.call('POST', path, { body: { mode: 'signin', password: PASSWORD } })
}

it.each([
  ['a password set by a mailed code', resetPassword],
  ['an accepted invite', joinByInvite],
])('accepts %s as a proof', async (_, prove) => {
  await signUpAsEva()
  // Reads the records directly. One entry in the list also shows that the proof has opened no
  // second account for the address.
  const eva = () => platform.records.of(USERS).list({ email: EVA }).map(hasProvedAddress)
  expect(eva()).toEqual([false])
  await prove()
  expect(eva()).toEqual([true])
})

it('imports a long list of guests completely only after the host has proved their address', async () => {
  const eva = callerWith(await signUpAsEva())
  const webinar = { title: 'First', session_type: 'webinar', scheduled_start: '2099-01-01T10:00:00Z' }
  const { id } = await eva('POST', '/entities/scheduled-meeting', webinar)
  // Ten more than the 500 guests that are let in before the proof.
  const rows = Array.from({ length: 510 }, (_, index) => ({ email: `guest-${index}@example.org` }))
  const importAll = () => eva('POST', `/rooms/webinars/${id}/registrants/import`, { rows })
  // Having a webinar is no reason to ask; only the import that goes over the limit is.
  expect(await askedFor(eva)).toBeNull()
  const { summary, invalidRows } = await importAll()
  expect([summary.registered, summary.rejected, await askedFor(eva)]).toEqual([500, 10, 'guests'])
  expect(invalidRows[0].reason).toContain('confirm your email address')
  await eva('POST', '/auth/address-code')
  await eva('POST', '/auth/confirm-address', { code: await readSixDigits(platform, EVA) })
  // The same list again: the 500 from before are duplicates, and the ten that were rejected now
  // get in.
  expect((await importAll()).summary).toMatchObject({ registered: 10, duplicate: 500 })
  expect(await askedFor(eva)).toBeNull()
})

it('lets the owner of an address in, whatever second factor a stranger has set up there', async () => {
  const stranger = callerWith(await signUpAsEva())
  const { challenge } = await stranger('POST', '/auth/mfa/settings/start', { action: 'set_totp' })
  const path = '/auth/mfa/settings'
  const { setupKey } = await stranger('POST', `${path}/verify`, { challenge, password: PASSWORD })
  // Computes the code from the setup key as an app would. If a new step begins before the request
  // arrives, the code still counts, because one step back is accepted.
  const code = codeOfStep(fromBase32(setupKey), stepAt(Date.now()))
  expect((await stranger('POST', `${path}/totp/confirm`, { challenge, code })).stage).toBe('done')
  expect(await askedFor(stranger)).toBe('second-factor')

  await resetPassword()
  const body = { email: EVA, password: 'another password' }
  // The answer already holds the user after the password alone, so the stranger's app is not asked
  // for.
  expect((await platform.call('POST', '/api/auth/login', { body })).body.user.email).toBe(EVA)
})

it('sends no contract from an unproved address', async () => {
  const sender = { origin: platform.origin, token: await signUpAsEva() }
  await expect(sendTestContract(sender)).rejects.toThrow('sender address unproved')
  // The refused attempt is enough for the profile to name the contract as the reason.
  expect(await askedFor(callerWith(sender.token))).toBe('contract')
  await resetPassword()
  // Signs in with the new password to get a token for the second attempt.
  const token = (
    await platform.call('POST', '/api/auth/login', { body: { email: EVA, password: 'another password' } })
  ).body.token
  expect((await sendTestContract({ ...sender, token })).copyId).toBeTruthy()
})

it('asks hosts who plan follow-up mails for the proof, because nobody could answer these', async () => {
  const eva = callerWith(await signUpAsEva())
  const { id } = await eva('POST', '/entities/scheduled-meeting', { title: 'First', session_type: 'webinar' })
  // The campaign is the only thing here that calls for a proof, so the reason must be `follow-up`.
  await eva('POST', '/entities/follow-up-campaign', { campaign_name: 'Thanks', folder_id: id })
  expect(await askedFor(eva)).toBe('follow-up')
})

it('lets nobody guess the code', async () => {
  const eva = callerWith(await signUpAsEva())
  await eva('POST', '/auth/address-code')
  const code = await readSixDigits(platform, EVA)
  const wrong = code === '000000' ? '000001' : '000000'
  // Five wrong codes use up the tries for an hour.
  for (let tries = 0; tries < 5; tries += 1) await eva('POST', '/auth/confirm-address', { code: wrong })
  // The right code is refused as well now, so a guesser can't learn that it was right.
  expect((await eva('POST', '/auth/confirm-address', { code })).code).toBe('ADDRESS_CODE_RATE_LIMITED')
})
