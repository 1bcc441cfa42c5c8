/*
 * Checks brand kits through HTTP calls to a platform that the tests share, signed in with the
 * host's token. The first test moves the default mark between two kits and then looks for the kit
 * in a live session and on public event pages. The others put pages in place with the `webPage`
 * fault and ask for a kit made from their address.
 */
import { expect, it } from 'vitest'
import { startLiveTest } from '../../live/startLiveTest'
import { ROOMS } from '../rooms/roomRecord'

const test = startLiveTest()

const ask = (method: string, path: string, body?: object) =>
  test.platform.call(method, `/api/${path}`, { token: test.host().settings.token, body })
const create = async (kit: object): Promise<string> => (await ask('POST', 'entities/brand-kit', kit)).body.id

it('has one default, which cannot be deleted and is used for rooms and events without a kit of their own', async () => {
  const first = await create({ name: 'First', is_global_default: true })
  const logos = { square_logo_url: 'https://www.example.com/square.png' }
  const second = await create({ name: 'Second', colors: { secondary_text: '#123456' }, logos })
  await ask('PUT', `entities/brand-kit/${second}`, { is_global_default: true })
  // An update without `is_global_default` must keep the mark. The 409 below depends on this, and
  // on the update before it having taken the mark from the first kit, which can then be deleted.
  await ask('PUT', `entities/brand-kit/${second}`, { name: 'Renamed' })

  expect((await ask('DELETE', `entities/brand-kit/${second}`)).status).toBe(409)
  expect((await ask('DELETE', `entities/brand-kit/${first}`)).status).toBe(200)
  const { snapshot } = (await (await test.host().enter()).snapshot()).body
  expect(snapshot.brandKit).toMatchObject({ brandKitId: second, secondaryTextColor: '#123456' })
  const plan = { title: 'Calm', session_type: 'webinar', scheduled_start: '2099-01-01T10:00:00Z' }
  const { id } = (await ask('POST', 'entities/scheduled-meeting', plan)).body
  const shown = JSON.stringify((await ask('GET', `auth/webinar/${id}/public`)).body)
  for (const part of ['#123456', logos.square_logo_url]) expect(shown).toContain(part)

  // This kit is not the default, so its color on the page shows that the room's choice comes
  // before the default.
  const defaultBrandKitId = await create({ name: 'Room', colors: { primary: '#1f4d3a' } })
  const rooms = test.platform.records.of(ROOMS)
  const room_id = rooms.find({ roomPermalink: 'demo' })!.id
  rooms.update(room_id, { defaultBrandKitId })
  const meeting = { ...plan, session_type: 'meeting', require_registration: true, room_id }
  const { id: meetingId } = (await ask('POST', 'entities/scheduled-meeting', meeting)).body
  const page = (await ask('GET', `auth/webinar/${meetingId}/public`)).body
  expect(JSON.stringify(page), 'a meeting has the kit of its room').toContain('#1f4d3a')
})

it("reads a kit from a site's page and style sheets", async () => {
  const site = (url: string, body: string) => test.fault({ switch: 'webPage', url, body })
  await site(
    'https://www.example.com/',
    '<meta name="theme-color" content="#E11D48"><link rel="stylesheet" href="/a.css"><link rel="icon" href="/i.png">',
  )
  // `#333` is gray and is dropped, and `#e21d49` is too close in hue to the theme color, so `#0af`
  // becomes the accent. Lato is named twice and Poppins once, which makes Lato the body font and
  // Poppins the heading font.
  await site(
    'https://www.example.com/a.css',
    'body{color:#333;font-family:"Lato",arial}p{font-family:Lato;color:#e21d49}h1{font-family:Poppins;color:#0af}',
  )
  expect(
    (await ask('POST', 'brand-kit/generate', { mode: 'url', data: 'http://www.example.com' })).body.data,
  ).toMatchObject({
    colors: { primary: '#e11d48', accent: '#00aaff' },
    fonts: { heading: 'Poppins', body: 'Lato' },
    source_preview_url: 'https://www.example.com/i.png',
  })
})

it.each(['https://127.0.0.1/', 'file:///etc/passwd', 'https://gray.example.com/'])(
  'makes no brand kit from %s',
  async (data) => {
    // The gray page loads, but has no vivid color to build a kit from. The other addresses get a
    // vivid color, so they would yield a kit if their page were read.
    await test.fault({ switch: 'webPage', url: data, body: data.includes('gray') ? '#333' : '#e11d48' })
    expect([400, 422]).toContain((await ask('POST', 'brand-kit/generate', { mode: 'url', data })).status)
  },
)
