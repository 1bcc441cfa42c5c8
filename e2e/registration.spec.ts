/*
 * Covers the ways in which a visitor gets a place: registration with approval, a last seat, a
 * shared event page, an embedded page, reminder texts and the waiting screen. The host's part is
 * largely done through the API, with `listAsHost` reading back what the server stored. Faults and
 * an offline browser stand between visitor and server in several tests, which then check that
 * nothing is lost or doubled.
 */
import { openOnOtherSite } from './support/openOnOtherSite'
import { linkIn, readMessage } from './support/outbox'
import type { Visitor } from './support/people/Visitor'
import type { PlatformProcess } from './support/platform'
import { expect, test } from './support/test'

test.use({ seed: 'checks' })

/**
 * Signs in afresh for each call, so a test can look at stored records without opening a page for
 * the host.
 */
async function listAsHost(platform: PlatformProcess, path: string) {
  return platform.call<Record<string, string>[]>(
    'GET',
    `/api/entities/${path}`,
    undefined,
    (await platform.signIn()).token,
  )
}

async function registerPageOf(platform: PlatformProcess, title: string) {
  // The defaults cover an empty list: `id` becomes '' instead of the destructuring throwing.
  const [{ id = '' } = {}] = await listAsHost(platform, `scheduled-meeting?title=${title}`)
  return { id, address: `/Register?webinar_id=${id}` }
}

async function fillsInName(visitor: Visitor) {
  await visitor.fills('First Name', visitor.name)
  await visitor.fills('Last Name', 'Guest')
  await visitor.fills('Email Address', `${visitor.name.toLowerCase()}@example.com`)
}

test('a stranger registers on a phone, is approved, and finds the personal link in the mail', async ({
  person,
  platform,
}) => {
  const { id, address } = await registerPageOf(platform, 'Onboarding that pays for itself')
  const gus = await person('Gus', { phone: true })
  await gus.opens(address)
  await fillsInName(gus)
  await gus.field('Team size').selectOption('11–50')
  await gus.presses('Register')
  await gus.reads('Waiting for registration approval')

  // The path names the registrant by e-mail address, so this has to follow the registration that
  // created the entry.
  await platform.call(
    'PATCH',
    `/api/rooms/webinars/${id}/registrants/gus@example.com/approve`,
    {},
    (await platform.signIn()).token,
  )
  expect(linkIn(await readMessage(platform, 'gus@example.com'), '/Viewer')).toContain('&r=')
  await gus.page.reload()
  await gus.reads("You're Registered!")
})

test('the last seat is kept though its answer is lost, and the next visitor keeps what was typed', async ({
  person,
  platform,
}) => {
  const { address } = await registerPageOf(platform, 'The remote offsite playbook')
  const [gus, ivy] = [await person('Gus'), await person('Ivy')]
  // Both forms are open and filled in before either is sent. Ivy therefore still has hers when Gus
  // takes the last seat, and meets the refusal only on sending.
  for (const visitor of [gus, ivy]) {
    await visitor.opens(address)
    await fillsInName(visitor)
  }
  // Answers stay cut until the faults are deleted, so Gus's page has to reach its confirmation
  // without one from this route. Ivy's request comes after that and gets a real answer.
  await platform.fault({ on: 'POST /auth/pre-register', loseAnswer: 'cut' })
  await gus.presses('Register')
  await gus.reads("You're Registered!")
  await platform.call('DELETE', '/local/faults')
  await ivy.field('Email Address').press('Enter')
  await ivy.reads(/This event is full/)
  await expect(ivy.field('First Name')).toHaveValue('Ivy')
  // One entry shows that any repeated request didn't register Gus twice.
  expect(await listAsHost(platform, 'webinar-registration?email=gus@example.com')).toHaveLength(1)
})

test('an event page credits the first share link, whatever characters its token has', async ({
  person,
  platform,
}) => {
  const [page] = await listAsHost(platform, 'event?title=The craft of speaking live')
  const gus = await person('Gus')
  // In a cookie, ';' ends the value and what follows is read as an attribute. Stored as it is,
  // this token would be cut to 'a=b'; encoding it for the address alone doesn't prevent that.
  await gus.opens(`/EventLanding?id=${page?.id}&ref=${encodeURIComponent('a=b;path=/x')}`)
  // The first token must be stored before the second link is opened, or there would be nothing for
  // 'second' to lose against.
  await expect.poll(() => gus.page.evaluate(() => document.cookie)).toContain('halvo_ref_')
  await gus.opens(`/EventLanding?id=${page?.id}&ref=second`)
  await gus.fills('Full name', 'Gus van Dam')
  await gus.fills('Work email', 'gus@example.com')
  await gus.presses('Confirm my seat')
  await gus.reads("You're in.")
  // The single name field is split at its first space: 'Gus van Dam' leaves 'van Dam' as the last
  // name.
  expect(await listAsHost(platform, 'webinar-registration?email=gus@example.com')).toMatchObject([
    { lastName: 'van Dam', attributionType: 'tier1', attributionToken: 'a=b;path=/x' },
  ])
})

test('an open webinar is watched in the site in which its host has embedded the event page', async ({
  person,
  platform,
}) => {
  const [hana, gus] = [await person('Hana', { signedIn: true }), await person('Gus')]
  const plan = { title: 'Open talk', session_type: 'webinar', scheduled_start: new Date() }
  const { id, roomId } = await platform.call<Record<'id' | 'roomId', string>>(
    'POST',
    '/api/entities/scheduled-meeting',
    { ...plan, require_registration: false },
    hana.token,
  )
  await hana.opensWebinar(id, roomId)
  await hana.startsWebinar()
  // From here on the visitor works inside the embedded frame, so elements are looked up through
  // `frame` and not through the page.
  const frame = await openOnOtherSite(gus, `${platform.origin}/EventLanding?id=${id}`)
  await frame.getByLabel('Your name').fill('Gus')
  await frame.getByRole('button', { name: 'Join' }).click()
  await expect(frame.getByText('No messages yet')).toBeVisible()
})

test('a wrong address is told apart from a server that fails', async ({ person, platform }) => {
  const { address } = await registerPageOf(platform, 'Designing calm software')
  const gus = await person('Gus')
  await gus.opens('/Register?webinar_id=nothing')
  await gus.reads('Webinar Not Found')
  // The webinar exists and just its lookup fails, so the page mustn't claim that it wasn't found.
  // Once the fault is gone, the same page recovers without a reload.
  await platform.fault({ on: 'GET /auth/webinar/*', status: 500 })
  await gus.opens(address)
  await gus.reads('We could not load this event yet')
  await platform.call('DELETE', '/local/faults')
  await gus.presses('Try again')
  await gus.reads('Designing calm software')
})

test('somebody signs up for reminder texts', async ({ person, platform }) => {
  const gus = await person('Gus', { phone: true })
  await gus.opens('/text-updates')
  await gus.reads(/By tapping/)
  // Tall enough for a thumb.
  const link = gus.page.getByRole('link', { name: 'Privacy Policy' })
  // `boundingBox` gives null while the link isn't visible, so the height is polled until there is
  // a box to measure.
  await expect.poll(async () => (await link.boundingBox())?.height).toBeGreaterThanOrEqual(44)
  await gus.field(/Mobile number/).fill('2125550147')
  await gus.presses('Text Me Updates')
  await gus.reads('(212) 555-0147')
  // The ten digits typed in are stored with +1 in front, and the outbox is searched by that full
  // number.
  expect(await readMessage(platform, '+12125550147')).toContain('STOP')
})

test('who waits for a webinar keeps their place while the connection is gone', async ({
  person,
  platform,
}) => {
  const rita = await person('Rita', { phone: true })
  await rita.opens(linkIn(await readMessage(platform, 'rita@example.com'), '/Viewer'))
  await rita.field('Your name').waitFor()
  // Code that the next screen needs has to arrive before the connection goes. Otherwise joining
  // could fail on a missing script, which is not the loss of connection meant here.
  await rita.page.waitForLoadState('networkidle')
  await rita.context.setOffline(true)
  await rita.joins()
  await rita.reads('Reconnecting…', { timeout: 15_000 })
  await rita.context.setOffline(false)
  await rita.reads('Waiting for the host to start', { timeout: 15_000 })
  // A reloaded page skips the earlier screens, during which code could load.
  await rita.page.reload()
  await rita.reads('Waiting for the host to start')
  await rita.page.waitForLoadState('networkidle')
  await rita.context.setOffline(true)
  await rita.reads('Reconnecting…', { timeout: 15_000 })
})
