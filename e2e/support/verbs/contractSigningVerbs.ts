import { expect } from '@playwright/test'
import { codeIn, readMessage } from '../outbox'
import type { Visitor } from '../people/Visitor'

/** What somebody does who was sent a contract. */
export const contractSigningVerbs = (visitor: Visitor) => ({
  /** Opens an invitation's link and passes the code that comes by e-mail. */
  async opensContract({ link, email }: { link: string; email: string }) {
    await visitor.opens(link)
    await visitor.presses('Email me a code')
    await visitor.reads('Enter your code')
    await expect.poll(() => readMessage(visitor.platform, email)).not.toContain('/contracts/v1/sign/')
    await visitor.fills('6-digit code', codeIn(await readMessage(visitor.platform, email)))
    await visitor.presses('Verify and open')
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
