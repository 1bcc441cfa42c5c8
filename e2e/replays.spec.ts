/*
 * Checks who may watch a replay: anyone, registrants, the host, or nobody once it is private.
 * `findEvent` looks up a seeded event and returns its addresses together with functions that
 * change its settings, so a test can tighten access while a visitor's page is open. A reload then
 * shows what the visitor is still allowed. Playback is proved by the video's own clock having
 * moved, not by a button's label.
 */
import { openOnOtherSite } from './support/openOnOtherSite'
import type { Visitor } from './support/people/Visitor'
import { expect, test } from './support/test'

test.use({ seed: 'checks' })

const videoOf = ({ page }: Visitor) => page.locator('video')
const seesItPlay = (visitor: Visitor) =>
  expect
    .poll(() => videoOf(visitor).evaluate((video: HTMLVideoElement) => video.currentTime))
    .toBeGreaterThan(0)

/**
 * Signs in through the platform and not as the visitor, so even a stranger's test can change the
 * event. The token stays inside the returned functions, and the visitor's browser isn't signed in
 * by this.
 */
async function findEvent({ platform }: Visitor, title: string) {
  const { token } = await platform.signIn()
  const path = '/api/entities/scheduled-meeting'
  const [event] = await platform.call<{ id: string; replayRecordingId: string }[]>(
    'GET',
    `${path}?title=${title}`,
    undefined,
    token,
  )
  return {
    page: `/PostEventReplay?webinar_id=${event?.id}`,
    landingPage: `/EventLanding?id=${event?.id}`,
    managePage: `/Dashboard?tab=schedule&manage=${event?.id}`,
    change: (changes: object) => platform.call('PUT', `${path}/${event?.id}`, changes, token),
    share: (settings: object) =>
      platform.call('PUT', `/api/recording/${event?.replayRecordingId}/share`, settings, token),
  }
}

test('a stranger watches and saves an open replay, and gets nothing once it is private', async ({
  person,
}) => {
  const sam = await person('Sam')
  const event = await findEvent(sam, 'Open house')
  await sam.opens(event.page)
  await expect(sam.page).toHaveURL(/\/recording\/open-house$/)
  await sam.page.getByRole('button', { name: /^Play/ }).first().click()
  await seesItPlay(sam)
  await sam.page.getByRole('tab', { name: 'Chat' }).click()
  await expect(sam.button('Download Chat Transcript')).toBeVisible()
  const saving = sam.page.waitForEvent('download')
  await sam.presses('Download')
  expect((await saving).suggestedFilename()).toBe('Open house.webm')
  // Kept from the time when the replay was open, to be asked for again at the end. Hiding the page
  // wouldn't be enough if this address still gave out the video.
  const file = (await videoOf(sam).getAttribute('src')) ?? ''

  await event.share({ requiresAuth: true })
  await sam.page.reload()
  await sam.reads('Sign in to watch')

  await event.share({ isPublic: false })
  await sam.page.reload()
  await sam.reads('Recording unavailable')
  await sam.doesNotRead('Open house')
  // `page.request` shares the browser's cookies, so this is refused even with whatever the visitor
  // gathered while watching.
  expect((await sam.page.request.get(file)).status()).toBe(404)
})

test('the host watches the replay that is for registrants', async ({ person }) => {
  const hana = await person('Hana', { signedIn: true })
  await hana.opens((await findEvent(hana, 'Studio basics')).managePage)
  await hana.page.getByRole('link', { name: 'Watch Replay' }).click()
  await hana.page.getByRole('button', { name: /^Play/ }).first().click()
  await seesItPlay(hana)
})

test('a registrant reaches the replay by e-mail address, and by passcode when one is asked', async ({
  person,
}) => {
  const remy = await person('Remy')
  const event = await findEvent(remy, 'Studio basics')
  await remy.opens(event.page)
  await remy.fills('Email', 'nobody@example.com')
  await remy.presses('Watch Replay')
  await remy.presses('Try a different email')
  await remy.fills('Email', 'Remy@example.com')
  await remy.presses('Watch Replay')
  await seesItPlay(remy)
  await remy.page.reload()
  await remy.reads("You're in. Enjoy the replay!")

  // The passcode is added after Remy has already been let in. The reload must ask for it all the
  // same, so access remembered from before doesn't outlast the stricter setting.
  await event.change({ require_passcode: true, passcode: 'tulip' })
  await remy.page.reload()
  await remy.fills('Passcode', 'rose')
  await remy.presses('Watch Replay')
  await remy.reads("That passcode didn't work.")
  await remy.fills('Passcode', 'tulip')
  await remy.presses('Watch Replay')
  await seesItPlay(remy)
})

test('the event page on the host’s own site opens the replay in a new tab: browsers let no other page into that frame', async ({
  person,
  platform,
}) => {
  const remy = await person('Remy')
  const { landingPage } = await findEvent(remy, 'Studio basics')
  const frame = await openOnOtherSite(remy, platform.origin + landingPage)
  await frame.getByRole('button', { name: /^Already registered/ }).click()
  // The event page can hold more than one field labelled 'Email'; the last is the one in the form
  // just opened.
  await frame.getByLabel('Email').last().fill('remy@example.com')
  await remy.page.keyboard.press('Enter')
  // Until then, the page's only link of that name leads to the form.
  await expect(frame.getByText('Replay access confirmed')).toBeVisible()
  // Listening starts before the click, since the new tab could open before a later listener is in
  // place.
  const opening = remy.page.waitForEvent('popup')
  await frame
    .getByRole('link', { name: /^Watch/ })
    .last()
    .click()
  // The new tab shows the replay page's own form, so being confirmed inside the frame doesn't
  // carry over to it.
  await expect((await opening).getByRole('button', { name: 'Watch Replay' })).toBeVisible()
})
