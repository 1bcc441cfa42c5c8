/*
 * Derives the surfaces for several page backgrounds and checks that the texts on them reach a
 * contrast above 4.5. The contrast is computed here from the HSL triples themselves, so the result
 * does not rest on the color arithmetic of the code under test.
 */
import { describe, expect, it } from 'vitest'
import { themeOfGround, themeSurfaces } from './themeSurfaces'

function luminance(triple: string): number {
  const [hue = 0, saturation = 0, lightness = 0] = triple.split(' ').map(Number.parseFloat)
  const light = lightness / 100
  const amplitude = (saturation / 100) * Math.min(light, 1 - light)
  const linear = (offset: number) => {
    // Hue in twelfths of the circle; the offsets 0, 8 and 4 give red, green and blue. For "0 100%
    // 50%" the shares come out as 1, 0 and 0.
    const sextant = (offset + hue / 30) % 12
    const share = light - amplitude * Math.max(-1, Math.min(sextant - 3, 9 - sextant, 1))
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
  }
  return 0.2126 * linear(0) + 0.7152 * linear(8) + 0.0722 * linear(4)
}

function contrast(one: string, other: string): number {
  const [dark = 0, light = 0] = [luminance(one), luminance(other)].toSorted((a, b) => a - b)
  return (light + 0.05) / (dark + 0.05)
}

describe.each([
  { name: 'the product’s own', ground: '222 84% 5%', theme: 'dark' },
  { name: 'black', ground: '0 0% 0%', theme: 'dark' },
  { name: 'deep green', ground: '160 60% 16%', theme: 'dark' },
  { name: 'white', ground: '0 0% 100%', theme: 'light' },
  { name: 'cream', ground: '35 80% 94%', theme: 'light' },
  { name: 'pale blue', ground: '210 60% 85%', theme: 'light' },
])('a brand whose pages are $name', ({ ground, theme }) => {
  const surfaces = themeSurfaces(ground)

  it(`takes the details of the ${theme} theme`, () => expect(themeOfGround(ground)).toBe(theme))

  it('can be read on every surface', () => {
    // A missing surface becomes an empty text, whose hue parses to NaN, so its contrast is NaN and
    // the expectation fails.
    for (const name of ['--card', '--popover', '--muted', '--secondary', '--accent'])
      expect(contrast(surfaces[name] ?? '', surfaces[`${name}-foreground`] ?? ''), name).toBeGreaterThan(4.5)
    for (const name of ['--card', '--popover', '--muted'])
      expect(contrast(surfaces[name] ?? '', surfaces['--muted-foreground'] ?? ''), name).toBeGreaterThan(4.5)
  })
})
