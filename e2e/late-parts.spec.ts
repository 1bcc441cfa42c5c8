/*
 * Blocks, delays or replaces single requests and checks what a person then reads, keeps and can
 * still do. A route catches only requests made after it is set, so each test sets its route before
 * the step that loads the part in question. Where the part is to arrive after all, the test lifts
 * the block and expects the page to recover without being opened again.
 */
import { expect, test } from './support/test'

test('a menu that did not load says so, opens at the next press, and gives the focus back', async ({
  person,
}) => {
  const hana = await person('Hana', { signedIn: true })
  const menu = '**/assets/WaysOutMenu-*.js'
  await hana.page.route(menu, (route) => route.abort())
  // Starts listening before Hana enters, since the load can fail during the entry and a later wait
  // would miss it.
  const refused = hana.page.waitForEvent('requestfailed', (request) => request.url().includes('WaysOutMenu'))
  await hana.enters()
  await refused
  await hana.presses('Leave')
  await hana.reads('Something went wrong. Please try again.')
  // From here the file can be had, so the next press must ask for it again and not repeat the old
  // failure.
  await hana.page.unroute(menu)

  await hana.button('Leave').focus()
  await hana.page.keyboard.press('Enter')
  await expect(hana.page.getByRole('menuitem', { name: 'Leave Meeting' })).toBeFocused()
  await hana.page.keyboard.press('Escape')
  await expect(hana.button('Leave')).toBeFocused()
  await hana.leaves()
})

test('a part that comes late knows what has happened meanwhile', async ({ person }) => {
  const [hana, gus] = [await person('Hana', { signedIn: true }), await person('Gus')]
  // The promise hands its resolve to give at once, as an executor runs synchronously. Until give
  // is called, the route below holds the chat code back.
  let give = () => {}
  const given = new Promise<void>((resolve) => (give = resolve))
  await hana.page.route('**/assets/ChatService-*.js', async (route) => {
    await given
    await route.continue()
  })
  await hana.enters()
  await gus.enters()
  await gus.says('Can you hear me?')
  await gus.readsInChat('Can you hear me?')
  give()
  await expect(hana.button(/^Chat, 1 unread/)).toBeVisible()
})

test('a form keeps what was entered when a part of it is gone since a new release', async ({ person }) => {
  const hana = await person('Hana', { signedIn: true })
  await hana.opens('/NewEvent')
  await hana.fills('Title', 'Spring fair')
  // Set only when the form is open and filled, so the form itself loads normally and just the zone
  // part is answered with 404.
  await hana.page.route('**/assets/Timezone*.js', (route) => route.fulfill({ status: 404 }))
  await hana.page.getByRole('button', { name: /^Timezone/ }).click()
  await hana.reads(/^This could not be loaded/)
  await expect(hana.field('Title')).toHaveValue('Spring fair')
})

test('a prejoin screen that was opened before a new release is loaded anew, once', async ({ person }) => {
  const gus = await person('Gus')
  const release = { id: 'newer', builtAt: '2999-01-01T00:00:00.000Z' }
  await gus.page.route('**/build-info.json*', (route) => route.fulfill({ json: release }))
  // The page itself says that it is seen again: whatever a test runs in it counts as a touch.
  await gus.context.addInitScript(() => {
    // An init script runs in each new document, so the event goes on after the reload too and a
    // second reload would get its chance.
    setInterval(() => document.dispatchEvent(new Event('visibilitychange')), 500)
  })
  await gus.opens('/demo')
  await gus.page.waitForURL(/_hv=/)
  // The answer still names a newer release after the reload. Now the page must say so in words
  // instead of loading once more.
  await gus.reads('A new version is ready')
  await expect(gus.button('Join')).toBeVisible()
})

test('a page that can load nothing while the server starts again stays, and goes on by itself', async ({
  person,
}) => {
  const hana = await person('Hana', { signedIn: true })
  await hana.opens('/Members')
  await expect(hana.page.getByRole('heading', { level: 1 })).toBeVisible()
  await hana.page.route('**/*', (route) => route.abort('connectionrefused'))
  await hana.page.evaluate(() => {
    // pushState fires no popstate, so the event is sent by hand to make the page notice the new
    // address without fetching a document.
    history.pushState(null, '', '/UserEvents')
    dispatchEvent(new PopStateEvent('popstate'))
  })
  await hana.reads('Updating Halvo Studio')
  await hana.page.unroute('**/*')
  await expect(hana.page.getByRole('link', { name: 'New Event' }).first()).toBeVisible()
})
