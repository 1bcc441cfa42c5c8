import { expect } from '@playwright/test'
import type { Visitor } from '../people/Visitor'

export const figureVerbs = (visitor: Visitor) => {
  /** The value that belongs to a label, such as the 3 of "Total rooms". */
  const figure = (label: string) =>
    visitor.page
      .locator('p, dt')
      .filter({ hasText: new RegExp(`^\\s*${label}\\s*$`), visible: true })
      .first()
      .locator('+ *')
  return {
    figure,

    /** Reads each of these figures on the page. */
    async readsFigures(figures: Record<string, string>) {
      for (const [label, value] of Object.entries(figures))
        await expect(figure(label), `${visitor.name} reads ${label}`).toHaveText(value)
    },
  }
}
