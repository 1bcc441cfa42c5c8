/*
 * Checks through requests to one running platform what visitors learn about an event and what the
 * personal link in a registrant's mail opens. A single platform and one signed-in host serve all
 * cases, so whatever a case writes is still there for those after it. Events and people that no
 * case creates, such as "Product tour" or Paul, are looked up by title, name or mail address. The
 * cases on personal links depend on their order: the last one decides on Paul and then deletes his
 * registration, while the table before it expects him to be pending.
 */
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { readLandingContent } from '@/public/model/landing/landingContent'
import { webinarToLandingEvent } from '@/public/model/landing/landingEvent'
import { startTestPlatform, type TestPlatform } from '../startTestPlatform'

let platform: TestPlatform
let host: string
beforeAll(async () => {
  platform = await startTestPlatform({ seed: 'checks' })
  host = await platform.signIn()
})
afterAll(() => platform.stop())

/**
 * Hands back only the body, so a case that checks a status code uses `platform.call` itself.
 * Without a token the request is made as a stranger, not as the host.
 */
const call = async (method: string, path: string, body?: object, token?: string) =>
  (await platform.call(method, path, { body, token })).body

async function idOf(title: string): Promise<string> {
  // The first match counts, so an event created by a case shouldn't reuse a title that is looked
  // up here. With no match, reading `id` throws and the case fails at once.
  const [session] = await call('GET', `/api/entities/scheduled-meeting?title=${title}`, undefined, host)
  return session.id
}

/** The personal link as somebody finds it in their mail. */
async function linkOf(email: string): Promise<URLSearchParams> {
  const messages: { to: string; text: string }[] = await call('GET', '/local/outbox')
  const mail = messages.find(({ to, text }) => to === email && text.includes('/Viewer?'))
  // Takes the first address in the text, up to the next white space, so the personal link has to
  // come before any other link in that mail. Without a mail, `new URL('')` throws instead of
  // giving a link with no parameters.
  return new URL(/http\S+/.exec(mail?.text ?? '')?.[0] ?? '').searchParams
}

describe('the public state of an event', () => {
  it.each([
    ['Product tour', { status: 'published', registration_state: 'open', registration_not_required: false }],
    ['Winter sale', { status: 'cancelled' }],
    ['Spring plans', { status: 'draft' }],
    ['Studio basics', { status: 'ended', replay_status: 'ready', replay_access: 'registration' }],
  ])('%s', async (title, expected) => {
    const id = await idOf(title)
    const state = await call('GET', `/api/auth/webinar/${id}/public?state_only=true`, undefined, host)
    expect(state).toMatchObject({ title, registration_target_id: id, ...expected })
  })

  it('shows the picture that the host has chosen for a live stream, or for an event', async () => {
    const start = '2037-03-02T14:00:00.000Z'
    const stream = await call(
      'POST',
      '/api/entities/scheduled-meeting',
      {
        title: 'Drop',
        session_type: 'live_stream',
        scheduled_start: start,
        streaming_settings: { thumbnail_url: '/drop.png' },
      },
      host,
    )
    const { webinar } = await call('GET', `/api/auth/webinar/${stream.id}/public`)
    expect(webinarToLandingEvent(webinar)).toMatchObject({ hero_image_url: '/drop.png' })

    // Events keep these under other names than sessions do: `titleOf` falls back to `name`, and
    // `readSchedule` to `date_time_start`.
    const yoga = { name: 'Yoga', status: 'scheduled', date_time_start: start, cover_image_url: '/yoga.png' }
    const { id } = await call('POST', '/api/entities/event', yoga, host)
    expect(readLandingContent(await call('GET', `/api/entities/event/${id}`)).image).toBe('/yoga.png')
  })

  it('tells strangers nothing that the host keeps for the team, and 404 of what does not exist', async () => {
    const replay = { replay_access: 'registration', replay_share_token: 'for-guests' }
    const secrets = { passcode: 'hush', host_email: 'h@example.com', streaming_settings: { streamKey: 'k' } }
    const { id } = await call(
      'POST',
      '/api/entities/scheduled-meeting',
      { title: 'Quiet', session_type: 'webinar', ...secrets, ...replay },
      host,
    )
    const { webinar } = await call('GET', `/api/auth/webinar/${id}/public`)
    expect(webinar).toMatchObject({ id, title: 'Quiet' })
    // Searching the whole body as text finds a secret at any depth. The stream key is looked for
    // by its field name, because its value "k" is also a letter of ordinary words.
    expect(JSON.stringify(webinar)).not.toMatch(/hush|h@example|streamKey|for-guests/)
    const { status } = await platform.call('GET', '/api/auth/webinar/nothing/public')
    expect(status).toBe(404)
  })

  it('shows a landing page in the state of its session', async () => {
    const linked_meeting_id = await idOf('Product tour')
    const page = await call('POST', '/api/entities/event', { status: 'published', linked_meeting_id }, host)
    // Has no `linked_meeting_id`, so there is no session whose state it could show.
    const lost = await call(
      'POST',
      '/api/entities/event',
      { status: 'published', landingPageSlug: 'lost' },
      host,
    )
    const stateOf = ({ id }: { id: string }) => call('GET', `/api/auth/webinar/${id}/public?state_only=true`)
    expect(await stateOf(page)).toMatchObject({
      status: 'published',
      registration_target_id: linked_meeting_id,
    })
    expect(await stateOf(lost)).toMatchObject({ session_unavailable: true })

    const mark = (status: string) => call('PUT', `/api/entities/event/${page.id}`, { status }, host)
    await mark('cancelled')
    expect(await stateOf(page)).toMatchObject({ page_unavailable: true })
    await mark('scheduled')
    // The mark has to be gone, not just false, once the page is back.
    expect((await stateOf(page)).page_unavailable).toBeUndefined()
  })
})

describe('a personal link', () => {
  const lookUp = async (email: string, name?: string) => {
    // `name` replaces only the room; the token stays the one from the mail.
    const link = await linkOf(email)
    const path = `${name ?? link.get('room')}/${link.get('r')}`
    return call('GET', `/api/auth/registration-by-token/${path}`)
  }

  it.each([
    [
      'rita@example.com',
      { registrant: { name: 'Rita' }, meeting: { title: 'Product tour' }, pending: false },
    ],
    ['paul@example.com', { pending: true, waitlisted: false }],
    ['wanda@example.com', { pending: false, waitlisted: true }],
    ['carl@example.com', { success: false, code: 'WEBINAR_CANCELLED' }],
  ])('of %s', async (email, expected) => {
    expect(await lookUp(email)).toMatchObject(expected)
  })

  it('follows what the host decides, and is worth nothing elsewhere or made up', async () => {
    const [paul] = await call('GET', '/api/entities/webinar-registration?name=Paul', undefined, host)
    const decide = (status: string) =>
      call('PUT', `/api/entities/webinar-registration/${paul.id}`, { status }, host)
    await decide('registered')
    expect(await lookUp('paul@example.com')).toMatchObject({ success: true, pending: false })
    await decide('rejected')
    expect(await lookUp('paul@example.com')).toMatchObject({ rejected: true })
    // Paul is rejected at this point, yet under another room's name the same token must not reveal
    // it. `toEqual` allows no further fields.
    expect(await lookUp('paul@example.com', 'demo')).toEqual({
      success: false,
      code: 'REGISTRATION_NOT_ON_LIST',
    })
    await call('DELETE', `/api/entities/webinar-registration/${paul.id}`, undefined, host)
    // The mail outlives the registration, so its link can still be tried.
    expect(await lookUp('paul@example.com')).toMatchObject({ code: 'REGISTRATION_NOT_ON_LIST' })
    const madeUp = await platform.call('GET', '/api/auth/registration-by-token/show/e30.AAAA')
    expect(madeUp).toMatchObject({ status: 404, body: { message: 'There is no such registration.' } })
  })
})
