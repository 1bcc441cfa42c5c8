import { expect } from '@playwright/test'
import type { Visitor } from '../people/Visitor'
import { elementVerbs } from './elementVerbs'

/** What a host does in the production panel. Its features must be switched on: `ENABLED_FEATURES`. */
export const productionVerbs = (visitor: Visitor) => {
  const { page } = visitor
  const sceneCard = (name: string) => page.getByRole('article', { name, exact: true })
  return {
    sceneCard,

    async opensProduction() {
      await elementVerbs(visitor).opensElements()
      await page.locator('section > header').getByRole('button', { name: 'Elements', exact: true }).click()
      await visitor.presses('Production')
    },

    opensProductionTab: (name: 'Scenes' | 'Overlays' | 'Audio') =>
      page.getByRole('tab', { name, exact: true }).click(),

    /** Adds a scene from a starter; its canvas editor is left open. */
    async addsScene(starter: string, name: string) {
      await visitor.presses('Add Scene')
      const dialog = page.getByRole('dialog')
      await dialog.getByRole('button', { name: starter }).click()
      await dialog.getByLabel('Scene Name').fill(name)
      await visitor.presses('Save Scene')
      await expect(page.getByRole('dialog', { name, exact: true })).toBeVisible()
    },

    pressesOnScene: (name: string, button: string) =>
      sceneCard(name).getByRole('button', { name: button }).click(),
  }
}
