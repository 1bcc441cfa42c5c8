import { expect } from '@playwright/test'
import type { Visitor } from '../people/Visitor'

/** The menu entries that ask first, each with the button that confirms it. */
const CONFIRMED_BY: Record<string, string> = {
  'Remove from meeting': 'Remove',
  Ban: 'Ban',
  'Make host': 'Make host',
}

/** What people do in the Attendees panel. Each verb opens it. */
export const peopleVerbs = (visitor: Visitor) => {
  const panel = () => visitor.page.getByRole('complementary', { name: 'Attendees' })
  const verbs = {
    rowOf: (name: string) => panel().getByRole('listitem', { name, exact: true }),

    async opensPeople() {
      if (await panel().isVisible()) return
      const name = /^Attendees/
      await visitor.page.getByRole('tab', { name }).or(visitor.button(name)).first().click()
      await expect(panel()).toBeVisible()
    },

    async admits(name: string) {
      await verbs.opensPeople()
      await verbs.rowOf(name).getByRole('button', { name: 'Admit', exact: true }).click()
    },

    /** Picks an entry of somebody's menu, or of one of its submenus, and confirms it. */
    async actsOn(name: string, entry: string, choice?: string) {
      await verbs.opensPeople()
      await visitor.presses(`Actions for ${name}`)
      await visitor.page.getByRole('menuitem', { name: entry, exact: true }).click()
      if (choice) await visitor.page.getByRole('menuitemcheckbox', { name: choice, exact: true }).click()
      if (CONFIRMED_BY[entry]) await visitor.presses(CONFIRMED_BY[entry])
    },
  }
  return verbs
}
