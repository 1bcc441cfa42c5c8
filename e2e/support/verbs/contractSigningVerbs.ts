import { expect } from '@playwright/test'
import { codeIn, readMessage } from '../outbox'
import type { Visitor } from '../people/Visitor'
import { elementVerbs } from './elementVerbs'

/** What somebody does who was sent a contract. */
export const contractSigningVerbs = (visitor: Visitor) => ({
  /** Opens an invitation's link and passes the code that comes by email. */
  async opensContract({ link, email }: { link: string; email: string }) {
    await visitor.opens(link)
    await visitor.presses('Email me a code')
    await visitor.reads('Enter your code')
    await expect.poll(() => readMessage(visitor.platform, email)).not.toContain('/contracts/v1/sign/')
    await visitor.fills('6-digit code', codeIn(await readMessage(visitor.platform, email)))
    await visitor.presses('Verify and open')
  },

  /** A host launches a template of the element library in the running session. */
  async launchesContract(name: string) {
    await elementVerbs(visitor).opensElements()
    await visitor.page.getByRole('region', { name: 'Contracts' }).getByRole('button', { name }).click()
    await visitor.presses('Launch in session')
  },

  /** Signs the contract on stage with typed marks. */
  async signsOnStage(confirm = 'Sign') {
    await visitor.presses('Sign')
    const dialog = visitor.page.getByRole('dialog', { name: /^Sign / })
    await dialog
      .getByRole('textbox', { name: /email/i })
      .first()
      .fill(`${visitor.name.toLowerCase()}@example.com`)
    await visitor.fills('Type your signature', visitor.name)
    for (const initials of await visitor.field('Type your initials').all())
      await initials.fill(visitor.name.charAt(0))
    await dialog.getByLabel(/agree to sign electronically/).check()
    await dialog.getByRole('button', { name: confirm, exact: true }).click()
  },

  /** Draws a looping line on the pad of the signing dialog. */
  async drawsSignature() {
    const { page } = visitor
    await page.getByRole('radiogroup', { name: 'How to add your signature' }).getByLabel('Draw').check()
    const pad = page.getByLabel('Draw your signature', { exact: true })
    await pad.hover()
    const { x = 0, y = 0, width = 0, height = 0 } = (await pad.boundingBox()) ?? {}
    const moveTo = (step: number) =>
      page.mouse.move(
        x + width * (0.2 + step / 60 + 0.05 * Math.cos(step)),
        y + height * (0.5 + (0.3 - step / 160) * Math.sin(step)),
      )
    await moveTo(0)
    await page.mouse.down()
    for (let step = 1; step < 32; step++) await moveTo(step)
    await page.mouse.up()
    await visitor.reads(/Signature ready/)
  },
})
