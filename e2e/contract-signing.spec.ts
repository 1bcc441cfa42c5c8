/*
 * Covers the signer's side of a contract: on a phone, by keyboard alone on an agency's domain, and
 * as the second of two signers. The contracts are sent, and partly signed, by helpers that talk to
 * the platform directly, so the browser is used just for the signer under test. Each test opens
 * the link that sendTestContract returned.
 */
import { readFile } from 'node:fs/promises'
import type { Locator } from '@playwright/test'
import {
  sendTestContract,
  signAsTestHost,
  signByTestLink,
} from '../local-platform/contracts/testing/sendTestContract'
import { SCREEN_SIZES } from './support/people/Visitor'
import { expect, test } from './support/test'

test('a client signs on a phone although an answer is lost, and takes the signed PDF', async ({
  person,
  platform,
}) => {
  const sender = { origin: platform.origin, token: (await platform.signIn()).token }
  const { copyId, signers } = await sendTestContract(sender, { name: 'Studio lease' })
  // With the host's signature already there, Ada's is the last one. That completes the contract,
  // which is why her download is named SIGNED.
  await signAsTestHost(sender, copyId)
  const ada = await person('Ada', { phone: true })
  await ada.opensContract(signers[0])
  await ada.reads('Your turn to sign')
  // The page takes the token out of its address once it has opened. After the reload at the end it
  // therefore sends her back to her invitation email.
  expect(ada.page.url()).not.toContain(signers[0].token)

  // Turned, the phone still shows more document than headers.
  await ada.page.setViewportSize({ width: 844, height: 390 })
  const topOf = async (thing: Locator) => (await thing.boundingBox())?.y ?? 0
  const preview = ada.page.getByRole('region', { name: 'Contract preview' })
  // The distance from the top of the preview to the "Sign" button is the height left for the
  // document: more than 195 of 390 is over half of the screen. It is polled because the layout
  // follows the turn with a delay.
  await expect
    .poll(async () => (await topOf(ada.button('Sign'))) - (await topOf(preview)))
    .toBeGreaterThan(195)
  await ada.page.setViewportSize(SCREEN_SIZES.phone)

  await ada.presses('Sign')
  const dialog = ada.page.getByRole('dialog')
  await ada.drawsSignature()
  await ada.fills('Type your initials', 'AL')
  await dialog.getByLabel(/agree to sign electronically/).check()
  await platform.fault({ on: 'POST /contracts-v1/sign/*/commands', loseAnswer: 'cut', times: 1 })
  await dialog.getByRole('button', { name: 'Sign', exact: true }).click()
  await ada.reads("You're all set")

  const download = ada.page.waitForEvent('download')
  await ada.presses('Download signed PDF')
  expect((await download).suggestedFilename()).toBe('Studio lease SIGNED.pdf')
  // Read as latin1, every byte becomes one character, so binary data can't spoil the match.
  expect(await readFile(await (await download).path(), 'latin1')).toMatch(/^%PDF-/)

  await ada.page.reload()
  await ada.reads('Open your invitation email to come back')
})

test('on an agency’s plain domain, a client reads a long contract and signs it by keyboard alone', async ({
  person,
  platform,
}) => {
  const sender = { origin: platform.origin, token: (await platform.signIn()).token }
  const { signers } = await sendTestContract(sender, { pageCount: 30 })
  const ada = await person('Ada')
  const { page } = ada
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key)
  }
  // Plain HTTP on a name other than localhost is no secure context, and browser functions such as
  // crypto.subtle are absent there. The check of isSecureContext below makes sure that the test
  // really runs under this condition.
  const link = signers[0].link.replace(platform.origin, `http://brand.example.com:${platform.port}`)
  await ada.opensContract({ ...signers[0], link })
  await expect(ada.button('Sign')).toBeVisible()
  expect(await page.evaluate(() => isSecureContext)).toBe(false)

  const sheetOf = (number: number) => page.getByLabel(`Contract document, page ${number}`, { exact: true })
  // A width of 0 marks a sheet that isn't drawn. Page 30 is drawn only after the jump to the end,
  // and page 1 then gives its drawing up.
  await expect(sheetOf(30)).toHaveAttribute('width', '0')
  // Screen readers read on to pages that aren't drawn yet.
  await expect(page.getByRole('region', { name: 'PDF page 30' })).toContainText(/confidential/)
  await page.getByRole('region', { name: 'Contract preview' }).focus()
  await press('End')
  await expect(sheetOf(30)).not.toHaveAttribute('width', '0')
  await expect(sheetOf(1)).toHaveAttribute('width', '0')

  await press('Tab', 'Enter')
  await expect(page.getByRole('heading', { name: 'Sign contract' })).toBeFocused()
  await press('Escape')
  await expect(ada.button('Sign')).toBeFocused()
  // Moves from the close button past name and address to the modes, then past "Clear" to the pad.
  await press('Enter', 'Tab', 'Tab', 'Tab', 'Tab', 'ArrowRight', 'Tab', 'Tab')
  // Space starts the stroke and ends it, with three moves in between. The counts of Tab are part
  // of the test: one more control in the dialog shifts every key after it.
  await press('Space', 'Shift+ArrowRight', 'Shift+ArrowUp', 'Shift+ArrowRight', 'Space')
  await ada.reads(/Signature ready/)
  await press('Tab', 'Tab', 'Tab', 'A', 'L')
  await page.getByLabel(/agree to sign electronically/).focus()
  await press('Space', 'Enter')

  await expect(page.getByRole('heading', { name: 'Your signature is recorded' })).toBeFocused()
  await expect(page.getByRole('img', { name: 'Signature', exact: true })).toBeAttached()
})

test('whoever signs next reads each entry whole in its field, as the signed PDF will have it', async ({
  person,
  platform,
}) => {
  const sender = { origin: platform.origin, token: (await platform.signIn()).token }
  const roles = ['Client', 'Witness'].map((name) => ({ name, kind: 'signer' }) as const)
  const { signers } = await sendTestContract(sender, { roles })
  // Six times 28 characters and 26 more make 194, far more than fits on one line of a field at its
  // usual size.
  const company = `${'Studio for Sound and Light, '.repeat(6)}to whom 9,000 EUR are owed`
  await signByTestLink(platform.origin, signers[0], { 'client:text': company })
  const eve = await person('Eve')
  await eve.opensContract(signers[1]!)
  const entry = eve.page.getByRole('figure', { name: /^Text, Client/ }).getByText(company)
  const isWhole = () =>
    entry.evaluate((text) => {
      // A range measures the letters themselves, while the box of the element could be smaller
      // than text that runs out of it. One pixel is allowed for rounding, and the height must be
      // above 0 because text without a layout would otherwise pass.
      const letters = document.createRange()
      letters.selectNodeContents(text)
      const [seen, field] = [letters.getBoundingClientRect(), text.parentElement!.getBoundingClientRect()]
      return seen.height > 0 && seen.top >= field.top - 1 && seen.bottom <= field.bottom + 1
    })
  await expect.poll(isWhole).toBe(true)
})
