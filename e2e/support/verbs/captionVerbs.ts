import { expect } from '@playwright/test'
import type { Visitor } from '../people/Visitor'

export const captionVerbs = (visitor: Visitor) => ({
  /** Speaks a sentence into the room's transcription, which must be running. */
  async speaks(text: string, { room = 'demo', language = 'en-US', everyMs = 20 } = {}) {
    await visitor.platform.call('POST', '/local/say', {
      room,
      speaker: visitor.name,
      text,
      language,
      everyMs,
    })
  },

  /** Switches captions on, and waits until the agent listens. */
  async turnsCaptionsOn(language?: string) {
    const { page } = visitor
    await visitor.presses('Captions')
    if (language) {
      await page.getByRole('combobox', { name: 'My language' }).click()
      await page.getByRole('option', { name: language }).click()
    }
    const started = page.waitForResponse(/stt\/ensure-auto/)
    await page.getByRole('switch', { name: 'Turn live captions on' }).click()
    expect((await started).ok()).toBe(true)
    await visitor.presses('Close live captions panel')
  },

  /** The lines of the caption bar. */
  captions: () => visitor.page.getByRole('region', { name: 'Live captions' }).getByRole('paragraph'),
})
