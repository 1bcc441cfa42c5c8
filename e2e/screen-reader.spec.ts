/*
 * Follows a meeting the way a screen reader would, through the polite live region and the keyboard
 * focus. Gus causes most of the events and Hana's page has to announce them. Each announcement is
 * awaited together with the action behind it, since it may be replaced before the action has
 * finished.
 */
import { expect, test } from './support/test'

test('somebody who sees nothing hears what happens in a meeting, and keeps their place by keyboard', async ({
  person,
}) => {
  const hana = await person('Hana', { signedIn: true })
  const data = { question: 'Tea?', options: [{ text: 'Yes' }, { text: 'No' }] }
  await hana.hasElement({ type: 'poll', name: 'Tea', data })
  const { page } = hana
  // Asks for presence, not visibility, because live regions are often hidden from sight. The words
  // double as the message on failure, to tell which announcement was missing.
  const hears = (words: string) =>
    expect(page.locator('[aria-live=polite]').getByText(words, { exact: true }), words).toBeAttached({
      timeout: 15_000,
    })

  await hana.opens('/demo')
  await hana.fills('Your name', 'Hana')
  await page.keyboard.press('Enter')
  await hana.isInside()
  // After entering, focus has to land on the stage and not be lost with the form that held it.
  await expect(page.getByRole('main', { name: 'Stage' })).toBeFocused()

  const gus = await person('Gus')
  await Promise.all([gus.enters(), hears('Gus has joined')])
  await Promise.all([gus.presses('Raise Hand'), hears('Gus has raised a hand')])

  await gus.presses('Q&A')
  await gus.presses('Ask Question')
  await gus.fills('Your question', 'When do we eat?')
  await Promise.all([gus.presses('Submit Question'), hears('New question: When do we eat?')])

  await page.getByRole('button', { name: 'Elements', exact: true }).focus()
  await page.keyboard.press('Enter')
  // Opened by keyboard, the panel has to take the focus, so that the next key acts inside it.
  await expect(page.getByRole('complementary', { name: 'Elements' })).toBeFocused()
  await Promise.all([hana.putsOnStage('Tea'), hears('On stage: Poll')])

  await Promise.all([gus.leaves(), hears('Gus has left')])
})
