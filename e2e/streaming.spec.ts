/*
 * Follows one host from saving a stream destination to ending a live stream with it, on a platform
 * that sends nothing out. The stream starts with two destinations, and a third is added by hand
 * while it runs. Along the way the test checks that the page admits to the rehearsal and does not
 * store stream keys in the browser.
 */
import { SCREEN_SIZES } from './support/people/Visitor'
import { expect, test } from './support/test'

test.use({ seed: 'checks' })

test('a host saves a destination, picks it before a quick live stream, goes live and ends it', async ({
  person,
}) => {
  const hana = await person('Hana', { signedIn: true })
  await hana.opens('/Dashboard?tab=integrations')
  await hana.page.getByRole('article', { name: 'X Live' }).getByRole('button', { name: 'Connect' }).click()
  await hana.fills('RTMP Server URL', 'rtmps://x.example/live')
  await hana.fills('Stream Key', 'hush-saved')
  await hana.presses('Add Destination')
  await hana.reads('X Live destination saved')

  await hana.opens('/Dashboard')
  await hana.presses('Go Live')
  await hana.presses(/^Go live/)
  await hana.presses(/^Build nights/)
  await hana.presses('Continue with 2 destinations')
  await hana.joins()
  await hana.isInside()
  await hana.presses('Go Live')
  // This platform has no line to other services, and says so.
  await hana.reads('Rehearsal only: this installation sends nothing to outside servers.')

  await hana.presses('Streams: 2 active')
  await expect(hana.page.getByRole('listitem').filter({ hasText: 'X Live' })).toContainText(
    'sends nothing to outside servers',
  )
  // Nothing is sent, so no bitrate may be claimed.
  await hana.doesNotRead('4500 kbps')
  await hana.presses('Configure streams')
  await hana.page.getByRole('tab', { name: 'Facebook' }).click()
  await hana.fills('Stream Key', 'hush-typed')
  await hana.presses('Add Stream')
  await hana.reads('Currently streaming')
  await hana.page.keyboard.press('Escape')
  await expect(hana.button(/^Stream health: /)).toBeVisible()
  // Both keys begin with 'hush', so one search covers the saved and the typed one. It has to come
  // after both were entered.
  expect(await hana.page.evaluate(() => JSON.stringify([localStorage, sessionStorage]))).not.toContain('hush')

  await hana.page.setViewportSize(SCREEN_SIZES.phone)
  await hana.presses('End Stream')
  await expect(hana.button('Go Live')).toBeVisible()
  await hana.page.setViewportSize(SCREEN_SIZES.desk)
  // Zero shows that the end also reached the stream added later.
  await expect(hana.button('Streams: 0 active')).toBeVisible()
})
