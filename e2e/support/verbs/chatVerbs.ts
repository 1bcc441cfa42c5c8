import { expect } from '@playwright/test'
import type { Visitor } from '../people/Visitor'

/** What people do in a room's chat and with its questions. */
export const chatVerbs = (visitor: Visitor) => {
  const { page } = visitor
  const composer = page.getByRole('textbox', { name: 'Message', exact: true })
  const messageOf = (words: string) => page.locator('[data-chat-message]').filter({ hasText: words })
  const verbs = {
    composer,
    messageOf,

    /** Opens a tab of the side panel, from the rail, from another tab or on a phone. */
    async opensTab(label: string) {
      const name = new RegExp(`^(Open )?${label}`)
      const tab = page.getByRole('tab', { name })
      const opener = page.getByRole('button', { name: /^(Chat|Panels|Open panels)/ }).first()
      await expect(tab.or(opener).first()).toBeVisible()
      if (!(await tab.isVisible())) await opener.click()
      await tab.click()
    },

    /** Writes into the conversation on screen; opens the chat when it is closed. */
    async says(words: string) {
      if (!(await composer.isVisible())) await verbs.opensTab('Chat')
      await composer.fill(words)
      await composer.press('Enter')
      await expect(composer, `${visitor.name} has sent "${words}"`).toHaveValue('')
    },

    /** Waits for a message in the open conversation. It must appear exactly once. */
    async readsInChat(words: string) {
      await expect(messageOf(words), `${visitor.name} reads "${words}"`).toHaveCount(1, { timeout: 20_000 })
    },

    async opensPrivateChatWith(name: string) {
      await visitor.presses('New private message')
      await visitor.presses(`Message ${name} privately`)
    },

    /** Shows "Everyone", or the private conversation with somebody. */
    async showsConversation(name: string) {
      await page.getByRole('group', { name: 'Conversations' }).getByRole('button', { name }).click()
    },

    async attaches(name: string, content: string | Buffer) {
      const choosing = page.waitForEvent('filechooser')
      await visitor.presses('Attach a file')
      await (await choosing).setFiles({ name, mimeType: '', buffer: Buffer.from(content) })
    },

    /** Presses a button of the first message that holds the words. */
    async actsOnMessage(words: string, action: string) {
      const message = messageOf(words).first()
      await message.hover()
      await message.getByRole('button', { name: action, exact: true }).click()
    },

    async asks(question: string, { anonymously = false } = {}) {
      await verbs.opensTab('Q&A')
      await visitor.presses('Ask Question')
      await visitor.fills('Your question', question)
      await page.getByRole('checkbox', { name: 'Ask anonymously' }).setChecked(anonymously)
      await visitor.presses('Submit Question')
      await expect(page.getByRole('listitem').filter({ hasText: question })).toBeVisible()
    },
  }
  return verbs
}
