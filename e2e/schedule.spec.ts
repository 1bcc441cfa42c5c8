/*
 * Exercises scheduling in a browser set to New York: the webinar wizard, a weekly series across a
 * clock change, dragging and cancelling in the calendar, and the edit page for a slow or unknown
 * event. The interface does the work under test, while platform.call prepares or inspects records
 * with Hana's token. The two calendar tests set Hana's clock to around the start of next March, so
 * their dates lie ahead whenever they run, and the clock must be set before the page is opened.
 */
import type { Page } from '@playwright/test'
import { expect, test } from './support/test'

test.use({ seed: 'checks' })

const IN_NEW_YORK = { signedIn: true, timezoneId: 'America/New_York' }

/** Turns the calendar forward until it shows a month. */
async function turnTo(page: Page, month: string) {
  const heading = page.getByRole('region', { name: 'Calendar' }).getByRole('heading')
  // The loop only goes forward, so the calendar has to stand at or before the wanted month.
  while ((await heading.textContent()) !== month)
    await page.getByRole('button', { name: 'Next month' }).click()
}

/** Sets the clocks of a page and of the server's answers to it. Pages go by the server's clock if theirs is far off. */
async function moveTo(page: Page, time: Date) {
  // Fixes what the page reads as the current time, while its timers go on running.
  await page.clock.setFixedTime(time)
  await page.route('**/api/**', async (route) => {
    // The request really goes to the server. Only the Date header of the answer is replaced, in
    // the format HTTP uses, and body, status and the other headers pass through as they were.
    const response = await route.fetch()
    await route.fulfill({ response, headers: { ...response.headers(), date: time.toUTCString() } })
  })
}

test('a webinar goes through the wizard, survives a failed save, and its public page opens', async ({
  person,
  platform,
}) => {
  const hana = await person('Hana', IN_NEW_YORK)
  await hana.opens('/Dashboard?tab=new-session')
  await hana.presses('Set up a webinar')
  await hana.presses('Next')
  await hana.reads('Please enter a webinar title')
  await hana.fills('Title', 'Pricing without fear')

  // Escape with a title already typed must ask before anything is thrown away. Keep editing
  // returns to the same step with the title intact.
  await hana.page.keyboard.press('Escape')
  await hana.presses('Keep editing')
  await hana.presses('Next')
  await hana.presses('Company')
  await hana.fills('Your own question', 'Team size')
  await hana.presses('Next')
  await hana.fills('Button text', 'Count me in')
  await hana.presses('Step 5: Review')
  // The review has to list both the ready-made field that was switched on and the question typed
  // by hand.
  await hana.reads('Name, Email, Company, Team size')

  // Fails exactly one save. The wizard has to keep its input, so that pressing the same button
  // again succeeds.
  await platform.fault({ on: 'POST /entities/scheduled-meeting', status: 400, times: 1 })
  await hana.presses('Schedule webinar')
  await expect(hana.page.getByRole('dialog').getByRole('alert')).toBeVisible()
  await hana.presses('Schedule webinar')
  await hana.reads('Session scheduled.')

  const path = '/api/entities/scheduled-meeting?title=Pricing without fear'
  const saved = (await platform.call('GET', path, undefined, hana.token)) as { id: string }[]
  // The refused attempt must not have left a record behind, so two clicks still make one webinar.
  expect(saved).toHaveLength(1)
  const gus = await person('Gus', { phone: true })
  await gus.opens(`/Register?webinar_id=${saved[0]?.id}`)
  await expect(gus.page.getByRole('heading', { name: 'Pricing without fear' })).toBeVisible()
  await expect(gus.field(/Team size/)).toBeVisible()
  await expect(gus.button(/Count me in/)).toBeVisible()
})

test('a weekly series keeps its wall-clock time over a clock change', async ({ person, platform }) => {
  const hana = await person('Hana', IN_NEW_YORK)
  await platform.call('PUT', '/api/team/account', { timezone: 'America/New_York' }, hana.token)
  // Month index 2 is March, and its day 0 is the day before 1 March. At 17:00 UTC it is noon in
  // New York, so "Tomorrow 9am" below means 1 March, and the weekly dates up to 16 March are 1, 8
  // and 15 March.
  const year = new Date().getFullYear() + 1
  // New York changes its clocks between 7 and 14 March, London in the month's last week. It is the last day of February.
  await moveTo(hana.page, new Date(Date.UTC(year, 2, 0, 17)))
  await hana.opens('/Dashboard?tab=new-session&type=meeting')
  await hana.fills('Title', 'Coffee')
  await hana.presses('Tomorrow 9am')
  await hana.page.getByRole('combobox', { name: 'Repeats' }).click()
  await hana.page.getByRole('option', { name: 'Weekly' }).click()
  await hana.presses('Create Meeting')
  // Choosing Weekly makes the end date compulsory, so the first attempt is turned down.
  await hana.reads('Choose a series end date on or after the first meeting.')
  await hana.button(/^Last day of the series/).click()
  await hana.page
    .getByRole('grid')
    .getByRole('button', { name: /March 16/ })
    .click()
  await hana.presses('Create Meeting')
  await hana.reads('Session scheduled.')

  // Ada's clock is not moved. From the real month, turnTo has between 3 pages (December) and 14
  // pages (January) to turn.
  const ada = await person('Ada', { signedIn: 'ada@example.com', timezoneId: 'Europe/London' })
  await ada.opens('/Dashboard?tab=schedule')
  const startsSeenBy = async ({ page }: { page: Page }) => {
    await page.getByRole('tab', { name: 'Calendar' }).click()
    await turnTo(page, `March ${year}`)
    return page.getByRole('button', { name: /Coffee/ }).locator('time')
  }
  const inNewYork = await startsSeenBy(hana)
  await expect(inNewYork).toHaveText([/9:00/, /9:00/, /9:00/])
  // Nine in New York is 14:00 in London before the American change and 13:00 after it. 1 March
  // lies before it and 15 March after it, while 8 March is the day of the change itself in some
  // years, so either hour is right there.
  await expect(await startsSeenBy(ada)).toHaveText([/2:00/, /[12]:00/, /1:00/])

  // Opens the third meeting of the series, yet the form has to show the date of the first.
  await inNewYork.last().click()
  await expect(hana.button(/^Date/)).toContainText('Mar 1,')
})

test('a meeting is dragged to another day, and a cancellation without an answer is looked up', async ({
  person,
  platform,
}) => {
  const hana = await person('Hana', IN_NEW_YORK)
  const { page } = hana
  const year = new Date().getFullYear() + 1
  // 14:00 UTC on 4 March is 9:00 in New York, still in winter time. By 16 March summer time has
  // begun, so the drag has to keep 9:00 on the clock and not the UTC hour.
  const meeting = {
    title: 'Retro',
    room_id: 'demo',
    timezone: 'America/New_York',
    scheduled_start: `${year}-03-04T14:00:00Z`,
  }
  const { id } = await platform.call<{ id: string }>(
    'POST',
    '/api/entities/scheduled-meeting',
    meeting,
    hana.token,
  )
  // Installs a clock that can be moved on, which the cancellation below needs. A fixed time would
  // not do.
  await page.clock.install({ time: `${year}-03-01T17:00:00Z` })
  await hana.opens('/Dashboard?tab=schedule')
  await page.getByRole('tab', { name: 'Calendar' }).click()
  // Waits for this notice, because it moves the calendar, which would disturb a drag.
  await expect(page.getByText('Welcome to the checks workspace')).toBeVisible()
  const target = page.getByRole('group', { name: /March 16$/ })
  await hana.button(/Retro/).dragTo(target)
  await expect(target.getByRole('button', { name: /9:00.*Retro/ })).toBeVisible()

  // One answer to the cancellation is held back, so the page cannot know whether it took effect.
  await platform.fault({ on: `PUT /entities/scheduled-meeting/${id}`, loseAnswer: 'hold', times: 1 })
  await page.getByRole('tab', { name: /Upcoming/ }).click()
  await hana.presses('More actions for Retro')
  await page.getByRole('menuitem', { name: 'Cancel event' }).click()
  // The same words name the menu item and then the button that confirms it. The role tells them
  // apart.
  await hana.presses('Cancel event')
  await expect(hana.button('Cancel event')).toBeDisabled()
  // Fires the page's timers for eight seconds without the test waiting that long. After that the
  // page stops waiting for the answer and offers to look it up.
  await page.clock.runFor(8000)
  await hana.presses('Check status')
  await hana.reads('Event cancelled.')
  await expect(hana.button('More actions for Retro')).toBeHidden()
})

test('the event to edit cannot be saved before it has arrived, and an unknown one is told', async ({
  person,
  platform,
}) => {
  const hana = await person('Hana', IN_NEW_YORK)
  const path = '/api/entities/event?title=The craft of speaking live'
  const [event] = await platform.call<{ id: string }[]>('GET', path, undefined, hana.token)
  // Holds an empty function until the promise below puts its own `resolve` here. That happens at
  // once, before any request can be waiting.
  let letArrive = () => {}
  const arrival = new Promise<void>((resolve) => (letArrive = resolve))
  await hana.page.route('**/api/entities/event?*', async (route) => {
    await arrival
    await route.continue()
  })
  await hana.opens(`/NewEvent?edit=${event?.id}`)
  await hana.reads('Edit Event')
  // The heading is there but the event is still held back. A save button now could overwrite the
  // event with an empty form.
  await expect(hana.button(/Save Changes|Schedule event/)).toHaveCount(0)
  letArrive()
  await expect(hana.field('Title')).toHaveValue('The craft of speaking live')

  // The route still applies, but its promise is already fulfilled, so this request passes without
  // delay.
  await hana.opens('/NewEvent?edit=nothing')
  await hana.reads('This event does not exist.')
  await expect(hana.button(/Save Changes|Schedule event/)).toHaveCount(0)
})
