/*
 * Tests the API client against a fake API that records the requests sent. Entity clients are
 * checked for the paths, queries and idempotency keys they send, for the ids they skip and for the
 * answers they read as lists. Entities with endpoints of their own and the account calls follow,
 * mostly by what a given answer or refusal turns into.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { apiClient } from '@/lib/api/apiClient'
import { logger } from '@/lib/logging/logger'
import { fakeApi, fakeApiAnswer, refusal } from '@/lib/testing/fakeApi'

/**
 * 24 hexadecimal digits, the form of a stored record's id; ids of another form are skipped, as a
 * test below shows.
 */
const ID = '65f0c1d2e3a4b5c6d7e8f901'
const { entities } = apiClient

beforeEach(() => {
  // Silences warnings, which some of the failures provoked here may log.
  vi.spyOn(logger, 'warn').mockImplementation(() => {})
})

describe('entity clients', () => {
  // Identity matters, not just equality: a proxy that built a client at each access would fail
  // here. The service role shares the very same clients.
  it('hands out one client for each entity, to everybody', () => {
    expect(entities.BrandKit).toBe(entities.BrandKit)
    expect(apiClient.asServiceRole.entities.BrandKit).toBe(entities.BrandKit)
    expect(entities.Event).not.toBe(entities.BrandKit)
  })

  // Entity names turn from PascalCase into kebab-case in the path: `WebinarQuestion` becomes
  // `webinar-question`. Calls are wrapped in functions so that they run after the fake API is in
  // place.
  it.each([
    [
      'list',
      () => entities.WebinarQuestion.list('-createdAt', 20),
      'GET /entities/webinar-question?sort=-createdAt&limit=20',
    ],
    ['get', () => entities.Event.get(ID), `GET /entities/event/${ID}`],
    ['create', () => entities.AuctionBid.create({ amount: 5 }), 'POST /entities/auction-bid'],
    ['update', () => entities.Event.update(ID, { title: 'x' }), `PUT /entities/event/${ID}`],
    ['delete', () => entities.Event.delete(ID), `DELETE /entities/event/${ID}`],
    [
      'upvote',
      () => entities.WebinarQuestion.upvote(ID, 'v1'),
      `POST /entities/webinar-question/${ID}/upvote`,
    ],
  ])('%s sends its request', async (_operation, call, expected) => {
    const sent = fakeApiAnswer([])
    await call()
    expect(sent.map(({ method, path }) => `${method} ${path}`)).toEqual([expected])
  })

  // The server can recognize a repeated create by its key. After a lost answer the record may
  // exist already, so the next identical create has to carry the old key, while a create after a
  // success is a new wish with a new key.
  it('gives each new record a key of its own, and a request that had no answer the same one again', async () => {
    // The one-time rejection is used up first, whatever the order of the chain: the first call
    // fails, later ones succeed.
    const lost = vi.fn().mockResolvedValue({ id: ID }).mockRejectedValueOnce(new TypeError('Failed to fetch'))
    const sent = fakeApi({ 'POST /entities/event': lost, '*': () => ({}) })
    const create = () => entities.Event.create({ title: 'x' })
    await expect(create()).rejects.toThrow()
    await create()
    // Two equal creates under way at once are two records, so they must not share a key.
    await Promise.all([create(), create()])
    // A delete or an update between the lost create and the next one ends the reuse: the same data
    // then gets a new key.
    for (const change of [() => entities.Event.delete(ID), () => entities.Event.update(ID, { title: 'y' })]) {
      lost.mockRejectedValueOnce(new TypeError('Failed to fetch'))
      await expect(create()).rejects.toThrow()
      await change()
      await create()
    }
    const posted = sent.filter(({ method }) => method === 'POST')
    const keys = posted.map(({ headers }) => headers.get('Idempotency-Key'))
    // Each key is replaced by the place where it first occurs, so a repeat shows as an earlier
    // number. The second 0 is the retry of the lost create; 2 and 3 are the parallel pair; 4 to 7
    // are the failed and repeated creates around the delete and the update, all with different
    // keys.
    expect(keys.map((key) => keys.indexOf(key))).toEqual([0, 0, 2, 3, 4, 5, 6, 7])
  })

  // `webinar_id` is also sent as `webinarId`, and `isLive` as `is_live`. An undefined value is
  // left out, but `false` is a real condition and must stay. The sort order is not doubled.
  it('filters by every field given, in both spellings', async () => {
    const sent = fakeApiAnswer([{ id: ID }])
    await expect(
      entities.WebinarScene.filter({ webinar_id: 'demo', isLive: false, tag: undefined }, 'order_index'),
    ).resolves.toHaveLength(1)
    const query = new URLSearchParams(sent[0]?.path.split('?')[1])
    expect(Object.fromEntries(query)).toEqual({
      webinar_id: 'demo',
      webinarId: 'demo',
      isLive: 'false',
      is_live: 'false',
      sort: 'order_index',
    })
  })

  it('changes nothing for an id that names no stored record, and says so', async () => {
    const sent = fakeApiAnswer({})
    // The third id begins with a valid one, so matching just the start would let it through and
    // change the path.
    for (const id of ['', 'overlay-17', `${ID}/../x`, undefined as unknown as string]) {
      await expect(entities.Event.get(id)).resolves.toBeNull()
      // The given fields come back with `skipped`, so a caller can go on with its local data and
      // still tell that nothing was stored.
      await expect(entities.Event.update(id, { title: 'x' })).resolves.toEqual({
        title: 'x',
        id,
        skipped: true,
      })
      await expect(entities.Event.delete(id)).resolves.toEqual({ success: true, skipped: true })
      await expect(entities.Event.upvote(id, 'v1')).resolves.toEqual({ success: true, skipped: true })
    }
    expect(sent).toEqual([])
  })

  // In the last row no field holds a list; an answer that reports success with a total of 0 counts
  // as empty.
  it.each([
    ['a list', [{ id: ID }], 1],
    ['a list in data', { data: [] }, 0],
    ['an empty page', { success: true, total: 0 }, 0],
  ])('reads %s', async (_name, answer, length) => {
    fakeApiAnswer(answer)
    await expect(entities.Event.list()).resolves.toHaveLength(length)
  })

  // Here `data` is present but is a record. Reading it as empty would hide a broken answer behind
  // an empty page.
  it('takes a broken list for an error, never for an empty page', async () => {
    fakeApiAnswer({ success: true, data: { items: [] } })
    await expect(entities.Event.list()).rejects.toThrow(
      'Event.list() returned a malformed non-array response',
    )
  })
})

describe('entities with endpoints of their own', () => {
  // The fake API gives the same two users whatever is asked, Bob first, so the order and the
  // matches seen here are made in the client.
  it('searches and sorts the first 200 users', async () => {
    const ada = { id: '1', name: 'Ada', email: 'ada@example.com', adminRole: 'viewer' }
    const sent = fakeApiAnswer({ users: [{ ...ada, id: '2', name: 'Bob', email: 'bob@example.com' }, ada] })
    await expect(entities.User.list('name')).resolves.toMatchObject([{ name: 'Ada' }, { name: 'Bob' }])
    await expect(entities.User.filter({ email: 'ada@example.com' })).resolves.toMatchObject([{ id: '1' }])
    // `full_name` is compared with `name` and `admin_role` with `adminRole`. Both users are
    // viewers, so the name decides.
    await expect(entities.User.filter({ full_name: 'Bob', admin_role: 'viewer' })).resolves.toHaveLength(1)
    expect(sent[1]?.path).toBe('/admin/users?limit=200')
  })

  // A 404 counts as no log at all: a list becomes empty and a single entry null. Creating an entry
  // is refused.
  it('reads a missing audit log as an empty one, and never writes to it', async () => {
    fakeApiAnswer(refusal(404, { message: 'Not found' }))
    await expect(entities.AuditLog.list()).resolves.toEqual([])
    await expect(entities.AuditLog.get(ID)).resolves.toBeNull()
    await expect(entities.AuditLog.create({})).rejects.toThrow('read-only')
  })

  // The leniency ends at 404; a 403 must reach the caller, or a lack of rights would look like an
  // empty log.
  it('passes other refusals of the audit log on', async () => {
    fakeApiAnswer(refusal(403, { message: 'Staff only' }))
    await expect(entities.AuditLog.list()).rejects.toThrow('Staff only')
  })

  // The field stays `firstName` in the body. The server's own message wins; without one, the error
  // names the status, as with 503.
  it("sends a lead as the visitor's form has it and tells why it was refused", async () => {
    const sent = fakeApiAnswer(refusal(409, { message: 'This form is closed' }))
    await expect(entities.LeadSubmission.create({ firstName: 'Ada' })).rejects.toThrow('This form is closed')
    expect(sent[0]).toMatchObject({ path: '/leads/submit', body: { firstName: 'Ada' } })
    fakeApiAnswer(refusal(503, {}))
    await expect(entities.LeadSubmission.create({})).rejects.toThrow('Lead submit failed: 503')
    await expect(entities.LeadSubmission.update(ID, {})).rejects.toThrow('does not support updates')
  })

  // The records carry `_id` and no `id`, yet `get` finds them. An unknown id gives null, not an
  // error.
  it('finds an asset by its id', async () => {
    fakeApiAnswer({
      data: [
        { _id: 'b', name: 'B' },
        { _id: 'a', name: 'A' },
      ],
    })
    await expect(entities.AssetLibrary.list('-name')).resolves.toMatchObject([{ name: 'B' }, { name: 'A' }])
    await expect(entities.AssetLibrary.get('a')).resolves.toMatchObject({ name: 'A' })
    await expect(entities.AssetLibrary.get('c')).resolves.toBeNull()
  })
})

describe('the own account', () => {
  // The profile may sit in `user`, in `data` or bare. The token passed to `me` takes the place of
  // the stored one in the header.
  it.each([
    ['user', { success: true, user: { id: ID, email: 'ada@example.com' } }],
    ['data', { success: true, data: { id: ID, email: 'ada@example.com' } }],
    ['the answer itself', { id: ID, email: 'ada@example.com' }],
  ])('finds the profile in %s', async (_place, answer) => {
    const sent = fakeApiAnswer(answer)
    await expect(apiClient.auth.me({ authToken: 'other-token' })).resolves.toMatchObject({
      email: 'ada@example.com',
    })
    expect(sent[0]?.headers.get('Authorization')).toBe('Bearer other-token')
  })

  // `{ success: true }` is a valid answer but names nobody, so `me` rejects.
  it('never takes an answer without a profile for a signed-in user', async () => {
    fakeApiAnswer({ success: true })
    await expect(apiClient.auth.me()).rejects.toThrow('profile')
  })

  // Logging a page view is a side matter: even a 500 resolves, so callers need no handler of their
  // own.
  it('keeps a failed page-view note to itself', async () => {
    fakeApiAnswer(refusal(500, {}))
    await expect(apiClient.appLogs.logUserInApp('Dashboard')).resolves.toBeUndefined()
  })
})
