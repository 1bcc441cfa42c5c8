/*
 * Runs the entry, renewal and voice token requests against a fake server, together with the store
 * of admission grants that they share. A test usually puts grants in the store, sends requests,
 * then looks at what was sent and which grants remain. The store keeps grants in memory as well as
 * in sessionStorage, so each test starts with empty storages and freshly loaded modules. Loading
 * them again in mid-test shows what outlives a reload of the page.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { setAuthToken } from '@/lib/session/tokenStore'
import { fakeApi, refusal, tokenOf } from '@/lib/testing/fakeApi'
import { setTelehealthVisitRoom } from '../clinic/telehealthVisitRoom'
import { getRegistrationDeviceId } from '../registration/registrationDevice'
import { storeRoomPasswordToken } from '../roomPassword'

const ENTRY = 'POST /agora/rtc-token'
const RENEWAL = 'POST /agora/rtc-token/renew'

interface Modules {
  grants: typeof import('../admissionGrants')
  tokens: typeof import('./fetchRtcToken')
  renewals: typeof import('./renewRtcToken')
  voice: typeof import('./fetchVoiceToken')
}

/** Loads the modules anew, as a reload of the page does. */
async function reload(): Promise<Modules> {
  // Without this the imports below would return the instances already loaded, with their grants
  // still in memory. The helpers imported at the top stay the old instances, so the room password,
  // for one, reaches the new modules through sessionStorage.
  vi.resetModules()
  return {
    grants: await import('../admissionGrants'),
    tokens: await import('./fetchRtcToken'),
    renewals: await import('./renewRtcToken'),
    voice: await import('./fetchVoiceToken'),
  }
}

/**
 * Tests go through this variable, because a function kept from before a reload would still work on
 * the old module's memory.
 */
let page: Modules
beforeEach(async () => {
  localStorage.clear()
  sessionStorage.clear()
  page = await reload()
})

test('enters with everything that the device holds, and keeps the grant for the uid that the server names', async () => {
  const sent = fakeApi({
    [ENTRY]: () => ({ token: 'media', appId: 'app', uid: 1_234_567, admissionGrant: 'new' }),
  })
  setAuthToken(tokenOf('ana'))
  storeRoomPasswordToken('demo', 'opened')
  page.grants.rememberAdmissionGrant('demo', 7, 'held')
  page.grants.rememberAdmissionGrant('visit', 7, 'visiting')
  setTelehealthVisitRoom('visit')

  // The empty `webinarId` is there to be dropped: the body expected below has no such field.
  const result = await page.tokens.fetchRtcToken('demo', 7, { participantId: 'p1', webinarId: '' })
  expect(result).toMatchObject({
    token: 'media',
    uid: 1_234_567,
    mediaChannel: 'demo',
    code: null,
    err: null,
  })
  // The device id read here comes from another instance of its module. It matches because the
  // request has already stored the id in localStorage.
  expect(sent[0]?.body).toEqual({
    channelName: 'demo',
    uid: 7,
    participantId: 'p1',
    registrationDevice: getRegistrationDeviceId(),
    roomPasswordToken: 'opened',
    admissionGrant: 'held',
    visitAdmissionGrant: 'visiting',
  })
  expect(Object.fromEntries(sent[0]?.headers ?? [])).toMatchObject({
    Authorization: `Bearer ${tokenOf('ana')}`,
    'X-Halvo-Admission': 'held',
    'X-Halvo-Visit-Admission': 'visiting',
  })
  // The server answered with uid 1234567 instead of 7, so the new grant is filed under that one.
  // Asking with a string finds what was stored under a number.
  expect(page.grants.getAdmissionGrantFor('demo', '1234567')).toBe('new')
  expect(page.grants.getAdmissionGrantFor('demo', 7)).toBeNull()
  page = await reload()
  expect(page.grants.admissionGrantHeaders('demo')).toEqual({ 'X-Halvo-Admission': 'new' })
})

test('a place that expired is asked for anew, once and without the old grant', async () => {
  const sent = fakeApi({
    [ENTRY]: () => refusal(403, { code: 'ADMISSION_GRANT_REQUIRED', reason: 'place_expired' }),
  })
  page.grants.rememberAdmissionGrant('demo', 7, 'old')
  page.grants.rememberAdmissionGrant('another', 7, 'stays')
  const result = await page.tokens.fetchRtcToken('demo', 7)
  // The fake refuses every time, so only the missing grant ends the retries: the second request
  // shows none, and its refusal is returned as it is.
  expect(result).toMatchObject({ token: null, status: 403, reason: 'place_expired' })
  expect(sent.map(({ headers }) => headers.get('X-Halvo-Admission'))).toEqual(['old', null])
  expect(page.grants.listLiveAdmissionGrants()).toBe('stays')
})

test('the grant of a meeting that ended comes back for the next one, also after a reload', async () => {
  const sent = fakeApi({
    [ENTRY]: () => refusal(403, { code: 'ADMISSION_GRANT_REQUIRED', reason: 'meeting_ended' }),
  })
  page.grants.rememberAdmissionGrant('demo', 7, 'ended')
  // With `preserveEndedAdmission` the refused grant is retired instead of cleared, and no second
  // request follows.
  await page.tokens.fetchRtcToken('demo', 7, { preserveEndedAdmission: true })
  expect(page.grants.getLiveAdmissionGrant('demo')).toBeNull()

  page = await reload()
  // After a reload the retired grant is shown only on request: this call goes without it, the next
  // one sends it.
  await page.tokens.fetchRtcToken('demo', 7, { preserveEndedAdmission: true })
  await page.tokens.fetchRtcToken('demo', 7, { preserveEndedAdmission: true, reuseRetiredAdmission: true })
  expect(sent.map(({ headers }) => headers.get('X-Halvo-Admission'))).toEqual(['ended', null, 'ended'])

  // Without `preserveEndedAdmission` the same refusal clears the room's grants, the retired one
  // too, so nothing stays in storage.
  await page.tokens.fetchRtcToken('demo', 7, { reuseRetiredAdmission: true })
  expect(sessionStorage).toHaveLength(0)
})

test('a refused grant takes none along that has come since', async () => {
  fakeApi({
    [ENTRY]: () => {
      // Stores a newer grant while the request is still under way. The live grant then differs
      // from the refused "ended", which is why the refusal leaves it alone.
      page.grants.rememberAdmissionGrant('demo', 7, 'of the next meeting')
      return refusal(403, { code: 'ADMISSION_GRANT_REQUIRED', reason: 'meeting_ended' })
    },
  })
  page.grants.rememberAdmissionGrant('demo', 7, 'ended')
  await page.tokens.fetchRtcToken('demo', 7)
  expect(page.grants.getLiveAdmissionGrant('demo')).toBe('of the next meeting')
})

test('a refusal says all that its caller needs to route it', async () => {
  // Only a literal true counts for `seatMoved`, so "yes" reads as false. Retry-After is in
  // seconds, so 5 becomes 5,000 ms, and a reply without error text gets the fallback message.
  fakeApi({
    [ENTRY]: () =>
      refusal(429, { code: 'REGISTRATION_SEAT_IN_USE', seatMoved: 'yes' }, { 'Retry-After': '5' }),
  })
  expect(await page.tokens.fetchRtcToken('demo')).toEqual({
    token: null,
    appId: null,
    uid: null,
    admissionGrant: null,
    code: 'REGISTRATION_SEAT_IN_USE',
    reason: null,
    seatMoved: false,
    status: 429,
    retryAfterMs: 5_000,
    recoverySessionId: null,
    clinicSelectionRequired: false,
    registrationRefusal: null,
    registrationEmailsEnabled: undefined,
    clinics: [],
    err: 'Failed to get Agora token',
  })
})

test('an abort ends the request with an answer of its own', async () => {
  const caller = new AbortController()
  fakeApi({
    [ENTRY]: () => {
      // The abort comes while the answer is being made. The request then throws before the token
      // is accepted, so the late grant is never stored.
      caller.abort()
      return { token: 'too late', admissionGrant: 'too late' }
    },
  })
  const result = await page.tokens.fetchRtcToken('demo', 7, { signal: caller.signal })
  expect(result).toMatchObject({ token: null, status: 0, code: null, err: 'Agora token request canceled' })
  expect(page.grants.getLiveAdmissionGrant('demo')).toBeNull()
})

test('a renewal shows the held grant and keeps the new one; a screen share leaves it alone', async () => {
  const sent = fakeApi({
    // Naming the grant after the uid shows which renewal's answer was kept.
    [RENEWAL]: ({ body }) => ({ token: 'media', admissionGrant: `for ${(body as { uid: number }).uid}` }),
  })
  page.grants.rememberAdmissionGrant('demo', 1_234_567, 'held')
  // This uid counts as a screen share and has no grant of its own, so the request shows the room's
  // live one.
  const share = await page.renewals.renewRtcToken('demo', 999_123_456)
  expect(share).toMatchObject({ token: 'media', mediaChannel: 'demo', err: null })
  expect(page.grants.getAdmissionGrantFor('demo', 1_234_567)).toBe('held')

  await page.renewals.renewRtcToken('demo', 1_234_567)
  expect(page.grants.getAdmissionGrantFor('demo', 1_234_567)).toBe('for 1234567')
  // The second "held" proves that the share's answer, "for 999123456", did not replace the
  // person's grant.
  expect(sent.map(({ headers }) => headers.get('X-Halvo-Admission'))).toEqual(['held', 'held'])
})

test('refused renewals and voice tokens say why', async () => {
  fakeApi({
    // This refusal carries no error text, so the renewal reports its own message, while the voice
    // refusal below passes on the server's.
    [RENEWAL]: () => refusal(403, { code: 'SCREEN_SHARE_BLOCKED', reason: 'demoted_from_admin' }),
    'POST /agora/rtc-token/voice': () => refusal(403, { error: 'Not here' }),
  })
  expect(await page.renewals.renewRtcToken('demo', 7)).toEqual({
    token: null,
    appId: null,
    status: 403,
    err: 'Failed to renew Agora token',
    code: 'SCREEN_SHARE_BLOCKED',
    reason: 'demoted_from_admin',
  })
  expect(await page.voice.fetchVoiceToken('demo', 7)).toEqual({
    token: null,
    code: null,
    err: 'Not here',
    status: 403,
  })
})

test('requests about no single room show four grants at most, each once', () => {
  // Rooms a and b share "grant-a", which leaves five different grants for six rooms. Repeats are
  // dropped before the limit of four applies, so "grant-e" still fits and "grant-f" does not.
  for (const room of ['a', 'b', 'c', 'd', 'e', 'f']) {
    page.grants.rememberAdmissionGrant(room, 7, `grant-${room === 'b' ? 'a' : room}`)
  }
  expect(page.grants.listLiveAdmissionGrants()).toBe('grant-a,grant-c,grant-d,grant-e')
})

test('a browser without storage keeps its grants as long as the page lives', () => {
  // Reading the property itself throws, as in a browser that blocks storage, so the grants can
  // live only in the module's memory.
  vi.spyOn(window, 'sessionStorage', 'get').mockImplementation(() => {
    throw new Error('Blocked')
  })
  page.grants.rememberAdmissionGrant('demo', 7, 'held')
  expect(page.grants.getAdmissionGrantFor('demo', 7)).toBe('held')
  expect(page.grants.retireAdmissionGrant('demo')).toBe(true)
  // Within the same page the retired grant comes back without the reuse flag that is needed after
  // a reload.
  expect(page.grants.getRetiredAdmissionGrant('demo', 7)).toBe('held')
  // Nothing live is left to retire, hence false the second time.
  expect(page.grants.retireAdmissionGrant('demo')).toBe(false)
})
