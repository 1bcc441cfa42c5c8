import { expect } from '@playwright/test'
import type { Visitor } from '../people/Visitor'

interface NewElement {
  type: string
  name: string
  data: object
}

/** What a host does with stage elements. */
export const elementVerbs = (visitor: Visitor) => {
  const { page } = visitor
  const elementCard = (name: string) =>
    page.locator('.element-card').filter({ has: page.getByTitle(name, { exact: true }) })
  const pressCard = async (name: string, becomesActive: boolean) => {
    await verbs.findsElement(name)
    await elementCard(name).locator(`button[aria-pressed=${!becomesActive}]`).click()
    await expect(elementCard(name).locator(`button[aria-pressed=${becomesActive}]`)).toBeVisible()
  }
  const verbs = {
    elementCard,

    /** Stores an element in the account's library, without a folder. Do it before the panel is opened. */
    hasElement: (element: NewElement) =>
      visitor.platform.call<{ id: string }>('POST', '/api/entities/element', element, visitor.token),

    /** Opens the sidebar with the room's elements, unless it is open. */
    async opensElements() {
      const create = visitor.button('New element')
      if (await create.isVisible()) return
      await expect(visitor.button('Elements').or(visitor.button('More')).first()).toBeVisible()
      if (!(await visitor.button('Elements').isVisible())) await visitor.presses('More')
      await visitor.presses('Elements')
      await expect(create).toBeVisible()
    },

    /** Unfolds folders until the element's card is there. */
    async findsElement(name: string) {
      await verbs.opensElements()
      await expect(async () => {
        const folded = page.getByRole('button', { name: /^Expand / })
        while (!(await elementCard(name).isVisible()) && (await folded.count()) > 0)
          await folded.first().click()
        await expect(elementCard(name)).toBeVisible({ timeout: 500 })
      }, `${visitor.name} finds the element "${name}"`).toPass()
    },

    /** Opens the creation dialog, and waits until it has a folder. */
    async opensComposer() {
      await verbs.opensElements()
      await visitor.presses('New element')
      await expect(visitor.button(/^Folder: /)).toBeVisible()
    },

    /** Opens the editor of a new element; `kind` is its name in the creation dialog, such as "Timer". */
    async startsElement(kind: string) {
      await verbs.opensComposer()
      const isWendros = kind === 'CTA' || kind === 'Talking Point'
      await visitor.presses(isWendros ? `Build ${kind} with Stream Wendro` : `Create ${kind}`)
      if (isWendros) await visitor.presses('Set it up by hand')
    },

    /** Describes a new element in the creation dialog, which closes once the element is on stage. */
    async asksWendro(sentence: string) {
      await verbs.opensComposer()
      await visitor.fills('Ask Stream Wendro', sentence)
      await visitor.presses('Generate')
      await expect(page.getByRole('dialog', { name: 'New element' })).toBeHidden()
    },

    /** Picks an entry of the element's menu, such as "Preview (only you)". */
    async picksForElement(name: string, entry: string) {
      await verbs.findsElement(name)
      await visitor.presses(`${name} actions`)
      await page.getByRole('menuitem', { name: entry, exact: true }).click()
    },

    editsElement: (name: string) => verbs.picksForElement(name, 'Edit'),
    putsOnStage: (name: string) => pressCard(name, true),
    takesOffStage: (name: string) => pressCard(name, false),
  }
  return verbs
}
