/*
 * Has a host type requests in plain words and checks that a poll, a timer and a banner reach the
 * guest in working order.
 */
import { expect, test } from './support/test'

test.use({ seed: 'checks' })

test('a host types three sentences, and a guest gets three elements to use', async ({ person, platform }) => {
  test.slow()
  const hana = await person('Hana', { signedIn: true })
  const gus = await person('Gus')
  await hana.enters('demo')
  await gus.enters('demo')

  // After an outage, the typed text is still there.
  await platform.fault({ on: 'POST /integrations/invoke-llm', status: 503, times: 1 })
  await hana.opensComposer()
  await hana.fills('Ask Stream Wendro', 'Ask viewers which drink they want: tea, coffee or cocoa')
  await hana.presses('Generate')
  await hana.reads('AI features are currently unavailable.')
  // Pressed again without typing: the failed request must have kept the text, and the fault was
  // good for one call only.
  await hana.presses('Generate')
  await hana.reads('Added to the meeting and saved.')
  await gus.reads('Which drink do you want?')
  await gus.presses(/^Cocoa/)
  // Gus's single vote is the whole count, hence 100%.
  await expect(hana.page.locator('[data-element-kind=poll]')).toContainText('100%')
  await hana.takesOffStage('Which drink do you want?')

  await hana.asksWendro('Set a ten minute break timer')
  // Expects a running timer: a standing 10:00 does not match, 09:59 does.
  await expect(gus.page.locator('[data-element-kind=timer]')).toContainText(/09:[0-5]\d/)

  await hana.asksWendro('20% off banner with code LIVE20, linking to example.com/shop')
  // The banner lives in an iframe, which ordinary page locators do not look into.
  const banner = gus.page.frameLocator('[data-element-kind=cta] iframe')
  await expect(banner.getByText('Use code LIVE20')).toBeVisible()
  await expect(banner.getByRole('link', { name: 'Claim Offer' })).toHaveAttribute(
    'href',
    'https://example.com/shop',
  )
})
