import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import type { Page } from '@playwright/test'
import type axe from 'axe-core'

const source = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')

const TOLD_PER_RULE = 4

/**
 * This rule treats every word inside a button as its label: the figures of a card, a shortcut, a
 * person's initials.
 */
const OFF = { 'label-content-name-mismatch': { enabled: false } }

/** Barriers that keep people with disabilities from using what a page shows now: what breaks which rule, and where. */
export async function findBarriers(page: Page): Promise<string[]> {
  // The content policy forbids script tags, so the library is run by the browser's own tools.
  if (!(await page.evaluate(() => 'axe' in window))) await page.evaluate(source)
  const violations = await page.evaluate(async (rules) => {
    const { axe: checker } = window as unknown as { axe: typeof axe }
    // Previews of brands are left out. They have the colors that people chose, readable or not.
    const results = await checker.run(
      { exclude: ['[data-own-colors]'] },
      { resultTypes: ['violations'], rules },
    )
    return results.violations
      .filter(({ impact }) => impact === 'serious' || impact === 'critical')
      .map(({ id, help, nodes }) => ({
        rule: `${id} (${help})`,
        places: nodes.map(({ html, any: [check] }) => {
          // The contrast is all that one must know of a color: "4.1 instead of 4.5:1, #a64dff on #191639".
          const { contrastRatio, expectedContrastRatio, fgColor, bgColor } = check?.data ?? {}
          const colors =
            contrastRatio && `${contrastRatio} instead of ${expectedContrastRatio}, ${fgColor} on ${bgColor} `
          return `${colors || ''}${html.slice(0, 240)}`
        }),
      }))
  }, OFF)
  return violations.flatMap(({ rule, places }) => [
    ...places.slice(0, TOLD_PER_RULE).map((place) => `Barrier: ${rule}: ${place}`),
    ...(places.length > TOLD_PER_RULE ? [`Barrier: ${rule}: ${places.length - TOLD_PER_RULE} more`] : []),
  ])
}
