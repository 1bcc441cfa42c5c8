/*
 * Walks through the admin console as people with different roles use it: a new owner on the tour,
 * a host with the palette, notifications and quick launch, and a co-host on a phone. Each test
 * signs somebody in, prepares or breaks what the server answers where needed, and only then opens
 * the page that depends on it. The last test is driven by a table: for each kind of record it
 * creates one, opens its editor, deletes the record through the API and saves twice.
 */
import type { Page } from '@playwright/test'
import { expect, test } from './support/test'

test.use({ seed: 'checks' })

/**
 * This gives a locator, not a list, so the expectation that uses it looks again until the buttons
 * have settled.
 */
const sections = (page: Page) =>
  page.getByRole('navigation', { name: 'Admin navigation' }).getByRole('button')

test('a new host takes the tour and stays the owner under another contact address', async ({ person }) => {
  const olga = await person('Olga', { signedIn: 'other@example.com' })
  await olga.opens('/Onboarding')
  // The name agrees with the front of the address Olga signed in with. After she gives "Olga Lind"
  // on the tour, the dashboard greets her as Olga.
  await olga.reads('Welcome to Halvo, Other!')
  await olga.presses("Let's Get Started")
  // The form is sent empty first, to see that it is refused and stays open for the fields below.
  await olga.presses('Continue')
  await olga.reads('Organization name is required')
  await olga.fills('Organization Name', 'Harbor Yoga')
  await olga.fills('Your Name', 'Olga Lind')
  await olga.fills('Contact Email', 'hello@harbor.example')
  await olga.presses('Continue')
  await olga.presses('Camera')
  await olga.reads('Camera Off')
  await olga.presses('Next')
  await olga.presses('Poll')
  await olga.reads('You activated Poll!')
  await olga.presses('Next')
  await olga.presses('Get Started')

  await olga.reads('Harbor Yoga')
  await olga.reads('Hey Olga,')
  // The contact address given above is not the one she signed in with. That "Monetize" is still
  // offered shows that she kept the owner's role, as the co-host's list of sections further down
  // has no such entry.
  await expect(olga.button('Monetize')).toBeVisible()
  // With the tour finished, its address leads back to the dashboard.
  await olga.opens('/Onboarding')
  await expect(olga.page).toHaveURL('/Dashboard')
})

test('the palette and the notifications lead through the console, and the way back to the room stays', async ({
  person,
}) => {
  const ada = await person('Ada', { signedIn: 'ada@example.com' })
  await ada.enters()
  const hana = await person('Hana', { signedIn: true })
  const { page } = hana
  // The label "meeting" becomes the link "Back to Meeting". The link is looked for after the
  // palette has changed the section, so it has to outlast that change.
  await hana.opens('/Dashboard?returnTo=/demo&returnLabel=meeting')
  await hana.presses(/^Search sessions/)
  await page.getByRole('combobox').fill('monet')
  // Waiting for the count makes sure the results have arrived before the arrow key moves through
  // them.
  await hana.reads('1 match')
  // The first row hands the words to the assistant.
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('heading', { level: 1 })).toHaveText('Monetize')
  await expect(page.getByRole('link', { name: 'Back to Meeting' })).toBeVisible()

  await hana.presses('Notifications')
  // Four notifications are shown three to a page. Pressing one opens the section it is about and
  // marks it as read, which leaves the 3 unread expected below.
  await hana.reads('1–3 of 4')
  await hana.presses('A thousand guests')
  await expect(page).toHaveURL('/Dashboard?tab=rooms')
  await expect(hana.button('Notifications')).toHaveAccessibleDescription('3 unread')
  await hana.presses('Notifications')
  // Each notification has its own delete button, so the search is narrowed to the row first.
  const told = page.getByRole('listitem').filter({ hasText: 'A thousand guests' })
  await told.getByRole('button', { name: 'Delete notification' }).click()
  await hana.doesNotRead('A thousand guests')
  await hana.presses('Mark all as read')
  await expect(hana.button('Mark all as read')).toBeHidden()
})

test('the quick launch says why it cannot enter a room, and goes live in a room of its own', async ({
  person,
}) => {
  const hana = await person('Hana', { signedIn: true })
  const { page } = hana
  await hana.opens('/Dashboard')
  // The shortcut can work only once the console is listening for keys, so the test waits for the
  // button before it presses one.
  await expect(hana.button('Go Live')).toBeVisible()
  await page.keyboard.press('g')
  // The name is typed key by key and contains an "l", which outside the field is the shortcut for
  // going live. Inside it, the letters have to remain text.
  await hana.field('Room name or link').pressSequentially('nowhere-ml')
  await page.keyboard.press('Enter')
  await hana.reads(/No room called “nowhere-ml”/)
  // Moving the focus out of the text field lets the next "l" act as the shortcut.
  await hana.button(/^Start a meeting/).focus()
  await page.keyboard.press('l')
  // The room id has to be 24 hexadecimal digits, so it cannot be the name typed above. The
  // expression also fixes the order of the parameters.
  await expect(page).toHaveURL(/\/Studio\?roomId=[\da-f]{24}&type=livestream.*configureStreaming=1/)
})

test('a co-host is shown their own sections and, on a phone, their own room', async ({ person }) => {
  const cole = await person('Cole', { signedIn: 'cole@example.com', phone: true })
  await cole.opens('/Dashboard?tab=orders')
  await cole.reads(
    "Your workspace role can't open this section. Ask your workspace owner for what you need from it.",
  )
  await cole.presses('Open admin navigation')
  // Given an array, `toHaveText` requires the same number of buttons in the same order, so a
  // section too many fails as well as one missing.
  await expect(sections(cole.page)).toHaveText([
    'Dashboard',
    'Rooms',
    'Referrals & Rewards',
    'Settings',
    'Support',
  ])
  await cole.presses('Support')
  await cole.presses('Open room selection')
  // One entry in the array means that exactly one room may be listed.
  await expect(cole.page.getByRole('dialog').getByRole('link')).toHaveText([/^Team Standup/])
})

test('opened from an iPhone’s home screen, news keeps below the clock, where it can be pressed away', async ({
  person,
}) => {
  const cole = await person('Cole', { signedIn: 'cole@example.com', phone: true })
  const { page } = cole
  const iPhone = await cole.context.newCDPSession(page)
  // A desktop browser has no inset of its own. The override goes through the Chromium DevTools
  // protocol, so this test needs a Chromium browser.
  await iPhone.send('Emulation.setSafeAreaInsetsOverride', { insets: { top: 47 } })
  // The route has to be in place before the dashboard opens, or the first request would get the
  // server's own answer.
  await page.route('**/api/platform-announcements/active', (route) =>
    route.fulfill({ json: [{ id: 'news', message: 'Maintenance tonight' }] }),
  )
  await cole.opens('/Dashboard')
  // A button that is not on the page yet gives `undefined`, which the polls below take as a reason
  // to try again.
  const topOf = async (name: string) => (await cole.button(name).boundingBox())?.y
  await expect.poll(() => topOf('Dismiss announcement')).toBe(47)
  // The sum is 106: with the announcement above it, the menu button still has to begin higher than
  // that.
  expect(await topOf('Open admin navigation')).toBeLessThan(47 + 45 + 14)
  await cole.presses('Dismiss announcement')
  // With the announcement gone, the menu button itself has to keep clear of the 47 pixels at the
  // top.
  await expect.poll(() => topOf('Open admin navigation')).toBeGreaterThan(46)
})

test('a workspace that could not be loaded is asked for again', async ({ person, platform }) => {
  // The fault ends after two answers, so the request made by "Try again" can succeed. It is set
  // before Ada opens the page, so that her first attempt meets it.
  await platform.fault({ on: 'GET /team/account', status: 500, times: 2 })
  const ada = await person('Ada', { signedIn: 'ada@example.com' })
  await ada.opens('/Dashboard')
  await ada.reads("Couldn't verify your workspace access")
  await ada.page.getByRole('main').getByRole('button', { name: 'Try again' }).click()
  await expect(ada.button('Monetize')).toBeVisible()
})

test('a webinar that is about to start raises the alarm until it is marked as ended', async ({
  person,
  platform,
}) => {
  const hana = await person('Hana', { signedIn: true })
  // Times are counted from now, so the webinar is two minutes away whenever the test runs. It ends
  // at minute 62, an hour after its start.
  const inMinutes = (count: number) => new Date(Date.now() + count * 60_000).toISOString()
  const webinar = {
    title: 'Launch day',
    session_type: 'webinar',
    status: 'scheduled',
    scheduled_start: inMinutes(2),
    scheduled_end: inMinutes(62),
  }
  await platform.call('POST', '/api/entities/scheduled-meeting', webinar, hana.token)
  await hana.opens('/Dashboard')
  const alarm = hana.page.getByRole('region', { name: 'Webinar' }).getByText(/^Launch day at/)
  await expect(alarm).toBeVisible()
  // The first button asks for confirmation, and the second, with its slightly different label,
  // gives it.
  await hana.presses('Mark ended')
  await hana.presses('Mark as ended')
  await hana.doesNotRead(/Launch day/)
})

test('what a colleague deletes while somebody edits it can be kept as a new one', async ({
  person,
  platform,
}) => {
  test.slow()
  const hana = await person('Hana', { signedIn: true })
  const { page } = hana
  const call = <T>(method: string, path: string, body?: object) =>
    platform.call<T>(method, `/api${path}`, body, hana.token)
  // The webinar, the recording and the room found here are parents for some of the records below.
  // Each may be undefined as far as the types know, hence the `?.` where their ids are used.
  const [webinar] = await call<{ id: string }[]>(
    'GET',
    '/entities/scheduled-meeting?title=Pricing teardown live',
  )
  const [recording] = (
    await call<{ recordings: { id: string }[] }>('GET', '/recording/user/list?videoOnly=1')
  ).recordings
  const [room] = (await call<{ data: { id: string }[] }>('GET', '/rooms')).data
  // Returns a function instead of clicking at once, because the table is built before any of its
  // records exist. The role is that of the element which holds one record in the list.
  const editOf = (role: 'listitem' | 'article') => async () => {
    await page.getByRole(role).filter({ hasText: 'Old one' }).getByRole('button', { name: 'Edit' }).click()
  }

  interface Edited {
    kind: string
    /**
     * Fields added to, or put in place of, the common body `{ name: 'Old one' }`. Kinds that go by
     * a title repeat "Old one" there, so that their row can be found.
     */
    record?: object
    /** The address of its editor, or of the list from which `edit` opens it. */
    at: (id: string) => string
    edit?: () => Promise<void>
    name: string
    save: string
    /**
     * The label of the save button once the record is gone, where the editor changes it from
     * saving to creating. Left out, it is the same as `save`.
     */
    saveAnew?: string
  }
  const edited: Edited[] = [
    {
      kind: '/rooms',
      record: { roomName: 'Old one' },
      at: () => '/Dashboard?tab=rooms',
      // Here the button's label includes the record's name, so no row has to be found first.
      edit: () => hana.presses('Edit Old one'),
      name: 'Room name',
      save: 'Save changes',
    },
    {
      kind: '/commerce/products',
      record: { price: 12 },
      at: () => '/Dashboard?tab=products',
      edit: editOf('listitem'),
      name: 'Name *',
      save: 'Save Changes',
      saveAnew: 'Create Product',
    },
    {
      kind: '/entities/brand-kit',
      at: (id) => `/Dashboard/brand-kit/${id}/edit`,
      name: 'Name',
      save: 'Save',
    },
    {
      kind: '/room-presets',
      at: () => '/Dashboard?tab=presets',
      edit: editOf('article'),
      name: 'Preset name',
      save: 'Save preset',
    },
    {
      kind: '/entities/event',
      record: { status: 'draft' },
      at: (id) => `/Dashboard?tab=event-landing&edit=${id}`,
      name: 'Campaign name',
      save: 'Save Changes',
    },
    {
      kind: '/entities/scheduled-meeting',
      record: { title: 'Old one', session_type: 'webinar', status: 'draft', room_id: 'show' },
      at: (id) => `/Dashboard?tab=schedule&edit=${id}`,
      name: 'Title',
      save: 'Save as draft',
    },
    {
      kind: '/entities/scheduled-meeting',
      record: {
        title: 'Old one',
        session_type: 'meeting',
        status: 'draft',
        room_id: room?.id,
        scheduled_start: '2037-03-02T14:00:00Z',
      },
      at: (id) => `/Dashboard?tab=schedule&edit=${id}`,
      name: 'Title',
      save: 'Save Changes',
      saveAnew: 'Create Meeting',
    },
    {
      kind: '/entities/repurposed-clip',
      record: { title: 'Old one', recording_id: recording?.id, start_time_seconds: 0, end_time_seconds: 2 },
      at: () => '/Dashboard?tab=clips',
      edit: () => hana.presses('Edit clip Old one'),
      name: 'Clip Title *',
      save: 'Save Clip Draft',
    },
    {
      kind: '/entities/contract',
      record: { fileUrl: '/contract.pdf' },
      at: () => '/Dashboard?tab=signed-contracts',
      // The contracts are folded away, so the section has to be opened before the edit button can
      // be pressed.
      edit: async () => {
        await page.getByText('Earlier contracts and signing evidence').click()
        await hana.presses('Edit contract Old one')
      },
      name: 'Contract name *',
      save: 'Save changes',
    },
    {
      kind: '/entities/scheduled-meeting',
      record: {
        title: 'Old one',
        session_type: 'webinar',
        status: 'draft',
        scheduled_start: '2037-03-02T14:00:00Z',
      },
      // Webinars and meetings appear more than once in the table because they can be edited in
      // different places: `edit=` opens the schedule form, and `manage=` leads to settings inside
      // the webinar's own pages.
      at: (id) => `/Dashboard?tab=schedule&manage=${id}`,
      edit: () =>
        page.getByRole('navigation', { name: 'Webinar' }).getByRole('button', { name: 'Settings' }).click(),
      name: 'Title',
      save: 'Save Changes',
    },
    {
      kind: '/entities/follow-up-campaign',
      record: { folder_id: webinar?.id, email_subject: 'Hello', email_body: 'Thank you.' },
      // The address ignores the campaign's id, because a campaign is edited within the webinar it
      // belongs to, the same one that `folder_id` names.
      at: () => `/Dashboard?tab=schedule&manage=${webinar?.id}`,
      edit: async () => {
        await hana.presses('Follow-ups')
        await editOf('listitem')()
      },
      name: 'Campaign Name',
      save: 'Save Campaign',
    },
    {
      kind: '/entities/event',
      record: { title: 'Old one', status: 'scheduled', date_time_start: '2037-03-02T14:00:00Z' },
      at: (id) => `/NewEvent?edit=${id}`,
      name: 'Title',
      save: 'Save Changes',
      saveAnew: 'Schedule event',
    },
  ]
  // The records take turns, as all of them use the same page.
  for (const { kind, record, at, edit, name, save, saveAnew = save } of edited)
    await test.step(kind, async () => {
      const answer = await call<{ id?: string; data?: { id?: string; _id?: string } }>('POST', kind, {
        name: 'Old one',
        ...record,
      })
      // The endpoints answer in different shapes: the id stands at the top, or under `data` as
      // `id` or `_id`.
      const id = answer.id ?? answer.data?.id ?? answer.data?._id ?? ''
      await hana.opens(at(id))
      await edit?.()
      // The editor has to be open and filled in before the record is deleted. Deleted earlier, it
      // could not be opened at all.
      await hana.fills(name, 'Kept one')
      await call('DELETE', `${kind}/${id}`)
      // The first save meets the missing record and has to keep the form with its text. The second
      // one creates a new record from it.
      await hana.presses(save)
      await hana.reads('This was deleted meanwhile. Save again to keep yours as a new one.')
      await hana.presses(saveAnew)
      // The field disappears when the editor closes, which tells that the save is through before
      // the list is fetched.
      await expect(hana.field(name)).toHaveCount(0)
      // Searching the answer as text works for every kind, whatever the shape of its list and
      // whether it uses a name or a title.
      expect(JSON.stringify(await call('GET', kind))).toContain('Kept one')
    })
})
