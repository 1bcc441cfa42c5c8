/*
 * Runs the entity routes over HTTP against one test platform that all tests here share. It is
 * started once with the seed for checks and stopped at the end, so records of earlier tests stay,
 * and expectations have to allow for them. Most tests create records as the host, then ask again
 * as a colleague, a stranger or nobody, and compare status and fields. Where a request could not
 * make the record, a test writes to the platform's storage directly.
 */
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { TEAM_MEMBERS } from '../../accounts/users/users'
import { startTestPlatform, type TestPlatform } from '../../startTestPlatform'
import { entityKind } from './entityRules'

let platform: TestPlatform
let host: string
beforeAll(async () => {
  platform = await startTestPlatform({ seed: 'checks' })
  host = await platform.signIn()
})
afterAll(() => platform.stop())

/**
 * Gives back only the body and does not look at the status, so a refused creation shows up later
 * as a missing id. The default token is read at each call, after beforeAll has set it.
 */
const create = async (name: string, body: object, token = host) =>
  (await platform.call('POST', `/api/entities/${name}`, { token, body })).body

describe('records', () => {
  it('keeps fields that a change does not name, and its owner whatever a change says', async () => {
    const folder = await create('element-folder', { name: 'Intro', color: 'red' })
    // Two of these three fields are not the caller's to set. Only the color may change, while the
    // name stays because the change leaves it out.
    const body = { color: 'blue', owner_id: 'somebody', id: 'f'.repeat(24) }
    await platform.call('PUT', `/api/entities/element-folder/${folder.id}`, { token: host, body })
    const { body: stored } = await platform.call('GET', `/api/entities/element-folder/${folder.id}`, {
      token: host,
    })
    expect(stored).toMatchObject({ id: folder.id, name: 'Intro', color: 'blue', ownerId: folder.ownerId })
  })

  it('keeps the types of a follow-up campaign’s fields, also when it is changed', async () => {
    const { id: folder_id } = await create('scheduled-meeting', { title: 'Launch', session_type: 'webinar' })
    const { id } = await create('follow-up-campaign', { folder_id, name: 'Thanks', email_body: 'Hello' })
    // Three values have the wrong type on purpose: null and a list both become an empty text, and
    // the text '24' becomes the number 24. The email body is not named and has to survive.
    const body = { target_audience: null, name: ['Taken'], send_delay_hours: '24', status: 'sent' }
    const path = `/api/entities/follow-up-campaign/${id}`
    const changed = (await platform.call('PUT', path, { token: host, body })).body
    const fields = { targetAudience: '', name: '', emailBody: 'Hello', sendDelayHours: 24, status: 'sent' }
    expect(changed).toMatchObject(fields)
  })

  it('is shared with colleagues, but not with strangers and guests', async () => {
    const { id } = await create('brand-kit', { name: 'Spring' })
    const path = `/api/entities/brand-kit/${id}`
    // Without an email the token stays undefined, so the request is sent as a visitor who is not
    // signed in.
    const statusFor = async (method: string, email?: string) => {
      const token = email && (await platform.signIn(email))
      return (
        await platform.call(method, path, { token, body: method === 'PUT' ? { name: 'Taken' } : undefined })
      ).status
    }
    expect(await statusFor('GET', 'ada@example.com')).toBe(200)
    expect(await statusFor('PUT', 'ada@example.com')).toBe(200)
    // Strangers and guests get 404 for changes and deletions too, not 403, so the answer does not
    // tell them that the kit exists.
    for (const method of ['GET', 'PUT', 'DELETE']) {
      expect(await statusFor(method, 'other@example.com')).toBe(404)
      expect(await statusFor(method, 'remy@example.com')).toBe(404)
      // Visitors may read the kit of a published page here, so an unused one is simply not found.
      expect(await statusFor(method)).toBe(method === 'GET' ? 404 : 401)
    }
  })

  it('lists everything, and filters by either spelling, in order and by page', async () => {
    const orders = async (query: string) => {
      const { body } = await platform.call('GET', `/api/entities/element?${query}`, { token: host })
      return body.map((element: { order: number }) => element.order)
    }
    // Counted before anything is added, because the seed and earlier tests leave elements behind.
    // Four elements in r1 and one in r2 make the five more that are expected.
    const seeded = await orders('')
    // Made one after the other, so the order of creation is 10, 9, 1, 30. Only the 1 is switched
    // off.
    for (const order of [10, 9, 1, 30]) await create('element', { room_id: 'r1', order, isOn: order > 5 })
    await create('element', { room_id: 'r2', order: 5 })
    expect(await orders('')).toHaveLength(seeded.length + 5)
    // Both spellings name the same field and count as one condition.
    expect(await orders('room_id=r1&roomId=r1&sort=order')).toEqual([1, 9, 10, 30])
    // Downwards the room holds 30, 10, 9, 1. Skipping one and taking two leaves 10 and 9.
    expect(await orders('roomId=r1&sort=-order&skip=1&limit=2')).toEqual([10, 9])
    // The newest comes first, so this is the order of creation backwards, without the 1. The
    // element in r2 has no such field and is left out as well.
    expect(await orders('is_on=true&sort=-created_date')).toEqual([30, 9, 10])
  })

  // Sorting or filtering by a field tells something about its value even when the answer leaves
  // the field out. Such a query is therefore refused with 400 instead of being ignored.
  it.each(['element?sort=data', 'element?data=x', 'scheduled-meeting?sort=-replay_share_token'])(
    'lets nobody find out hidden fields by sorting: %s',
    async (query) => {
      const token = await platform.signIn('silvia@example.com')
      expect((await platform.call('GET', `/api/entities/${query}`, { token })).status).toBe(400)
    },
  )

  it('lists a library of any size while others are served', async () => {
    const token = await platform.signIn('other@example.com')
    // The folder only serves to learn the id of the account that shall own the scenes. It is not
    // the host's account, so the host's lists stay small.
    const { ownerId } = await create('element-folder', { name: 'Scenes' }, token)
    const scenes = platform.records.of(entityKind('webinar-scene'))
    // Twenty scenes of 600,000 characters make 12 million, enough for a listing in one go to hold
    // up other requests noticeably.
    for (let name = 0; name < 20; name += 1) scenes.create({ ownerId, name, data: 'x'.repeat(600_000) })

    let heard = 0
    let isListed = false
    const listing = platform.call('GET', '/api/entities/webinar-scene?sort=-name', { token })
    // The loop below needs a flag, because a promise cannot be asked whether it is settled. The
    // answer itself is awaited after the loop.
    void listing.finally(() => (isListed = true))
    while (!isListed) {
      await platform.call('GET', '/health')
      heard += 1
    }
    const names = (await listing).body.map(({ name }: { name: number }) => name)
    expect(names).toEqual(Array.from({ length: 20 }, (_, index) => 19 - index))
    // Each count is a health request answered while the listing was under way. A listing that
    // blocked the process would let hardly any through.
    expect(heard).toBeGreaterThan(4)
  })

  it('deletes by a request that says it is JSON and has no body', async () => {
    const { id } = await create('element-folder', { name: 'Old' })
    // Fastify by default refuses an empty body that is announced as JSON, so this would fail
    // without special treatment. The second call gets 404 because the first has really deleted the
    // folder.
    const headers = { 'Content-Type': 'application/json' }
    const remove = () =>
      platform.call('DELETE', `/api/entities/element-folder/${id}`, { token: host, headers })
    expect([(await remove()).status, (await remove()).status]).toEqual([200, 404])
  })

  it('ignores an id or time of creation in a request, in any spelling', async () => {
    const forged = {
      _id: 'forged',
      ID: 'forged',
      created_date: 'forged',
      updatedDate: 'forged',
      owner_id: 'forged',
    }
    // Searching the whole answer as text finds the value under any spelling and at any depth.
    expect(JSON.stringify(await create('element', forged))).not.toContain('forged')
  })

  it.each([
    ['element', { type: 'contract', shared_source_element_id: 'forged', StageScope: 'forged' }],
    ['contract', { SIGNED_AT: 'forged', signers: [{ ipAddress: 'forged', Signature_Data: 'forged' }] }],
    ['scheduled-meeting', { title: 'Talk', own_room_id: 'forged', RegistrantCount: 'forged' }],
    ['event', { title: 'Talk', landing_page_slug: 'talk', OWN_SESSION_ID: 'forged', user_id: 'forged' }],
  ])('ignores fields of the kind %s that only the platform writes', async (name, forged) => {
    const made = await create(name, forged)
    const path = `/api/entities/${name}/${made.id}`
    // The same body is sent to create and to change, because both ways have to drop these fields.
    const { body: changed } = await platform.call('PUT', path, { token: host, body: forged })
    // A refused change would contain no forged value either. The matching id shows that the record
    // really came back.
    expect(changed.id).toBe(made.id)
    expect(JSON.stringify([made, changed])).not.toContain('forged')
  })

  it.each(['attribution-link', 'link-click', 'attribution', 'co-host', 'auction-payment'])(
    'lets nobody write a record of the kind %s',
    async (name) => {
      const answer = await platform.call('POST', `/api/entities/${name}`, { token: host, body: { name } })
      expect(answer.status).toBe(403)
    },
  )

  it('connects no record to a room or session of another account', async () => {
    const token = await platform.signIn('other@example.com')
    const session = await create('scheduled-meeting', { title: 'Mine', room_id: 'demo' })
    const post = (name: string, body: object) =>
      platform.call('POST', `/api/entities/${name}`, { token, body })
    expect((await post('scheduled-meeting', { room_id: 'demo' })).status).toBe(404)
    expect((await post('lead-capture', { webinar_id: session.id })).status).toBe(404)
    const own = (await post('scheduled-meeting', { title: 'Theirs' })).body
    // The capital letter and the space at the end must not get around the check: this still means
    // the room 'demo' of the other account.
    const moved = await platform.call('PUT', `/api/entities/scheduled-meeting/${own.id}`, {
      token,
      body: { roomId: 'Demo ' },
    })
    expect(moved.status).toBe(404)
  })

  // Cole signs in once and keeps the same token, while his place in the team is changed in
  // storage. Each request must therefore go by his present role and rooms, and the order of the
  // steps matters.
  it('limits colleagues to their team role and their rooms', async () => {
    const cole = await platform.signIn('cole@example.com')
    const ask = (method: string, path: string, body?: object) =>
      platform.call(method, `/api/entities/${path}`, { token: cole, body })
    const names = async (name: string) =>
      (await ask('GET', name)).body.map((one: { name: string }) => one.name)
    const kit = await create('brand-kit', { name: 'Shared' })
    const { ownerId } = kit
    // Written to storage directly, because a request for this kind is refused even to the host.
    const attribution = platform.records.of(entityKind('attribution')).create({ ownerId, roomId: 'lobby' })
    const session = await create('scheduled-meeting', { room_id: 'lobby' })
    await create('webinar-registration', {
      firstName: 'Lena',
      email: 'lena@example.com',
      webinar_id: session.id,
    })
    expect(await names('webinar-registration')).toEqual([])
    expect((await ask('POST', 'scheduled-meeting', { room_id: 'lobby' })).status).toBe(404)

    // A team place lists rooms by id, so the name 'lobby' has to be looked up first.
    const { id } = (await platform.call('GET', '/api/element/meeting-by-name?name=lobby')).body.meeting
    const members = platform.records.of(TEAM_MEMBERS)
    const place = members.find({ email: 'cole@example.com' })!.id
    // With the room and the role of admin he sees the registration. As a cohost of the same room
    // he no longer does, so the role decides here and not the room.
    members.update(place, { roomIds: [id], role: 'admin' })
    expect(await names('webinar-registration')).toEqual(['Lena'])
    members.update(place, { role: 'cohost' })
    expect(await names('webinar-registration')).toEqual([])
    expect(await names('brand-kit')).toContain('Shared')
    expect((await ask('PUT', `scheduled-meeting/${session.id}`, { title: 'Ours' })).status).toBe(200)
    // He may change the session in his own room, but not move it to a room that is not his.
    expect((await ask('PUT', `scheduled-meeting/${session.id}`, { room_id: 'demo' })).status).toBe(404)
    expect((await ask('PUT', `brand-kit/${kit.id}`, { name: 'Mine' })).status).toBe(403)
    const poll = await create('element', { type: 'poll', name: 'Of no room' })
    expect((await ask('GET', `element/${poll.id}`)).status).toBe(200)
    // He can see an element of no room but not change it. The code sets this apart from a refusal
    // because of his role.
    expect((await ask('PUT', `element/${poll.id}`, { name: 'Mine' })).body.code).toBe('OTHER_ROOMS')
    expect((await ask('GET', 'auction-payment')).status).toBe(403)
    expect((await ask('DELETE', `attribution/${attribution.id}`)).status).toBe(404)
  })

  it.each([
    ['an id that is none', 'GET', '/api/entities/element/undefined', undefined, 400],
    ['a kind that does not exist', 'GET', '/api/entities/user', undefined, 404],
    ['a body that breaks off', 'POST', '/api/entities/element', '{"name": "Half', 400],
    ['a list instead of a record', 'POST', '/api/entities/element', [1], 400],
    [
      'a balance that somebody gives to themselves',
      'POST',
      '/api/entities/user-token-balance',
      { amount: 9 },
      403,
    ],
  ])('refuses %s with a sentence', async (_, method, path, body, status) => {
    const answer = await platform.call(method, path, { token: host, body })
    // The pattern wants two words with a space between them, so a bare code as message would fail.
    expect(answer).toMatchObject({ status, body: { message: expect.stringMatching(/\w+ \w+/) } })
  })
})
