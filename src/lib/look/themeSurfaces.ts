import { readableInkOn } from '../branding/brandColors'

/**
 * The lightness of each surface, in percent, relative to the page's background. The steps are those
 * between the colors of `styles.css`.
 */
const STEPS = {
  dark: { '--card': 3.6, '--popover': 7.1, '--muted': 8.1, '--secondary': 12.1, '--accent': 15.1 },
  light: { '--card': 0, '--popover': 0, '--muted': -3, '--secondary': -6, '--accent': -7 },
} as const

export type ThemeName = keyof typeof STEPS

/** The theme that fits a background, given like a theme variable ("222 84% 5%"). */
export const themeOfGround = (ground: string): ThemeName =>
  readableInkOn(ground) === readableInkOn('0 0% 0%') ? 'dark' : 'light'

const percent = (value: number) => `${Math.round(Math.min(100, Math.max(0, value)) * 10) / 10}%`

/**
 * The colors of cards, menus and secondary texts for a page's background. A brand names only the
 * background, and the theme's own colors could be hard to see on it.
 */
export function themeSurfaces(ground: string): Record<string, string> {
  const [hue = 0, saturation = 0, lightness = 0] = ground.split(/\s+/).map(Number.parseFloat)
  const theme = themeOfGround(ground)
  const ink = readableInkOn(ground)
  const surfaces = Object.entries(STEPS[theme]).flatMap(([name, step]) => [
    [name, `${hue} ${percent(saturation * 0.7)} ${percent(lightness + step)}`],
    [`${name}-foreground`, ink],
  ])
  // The further the background is from black or white, the closer secondary texts must come to the
  // color of the main text.
  const secondText = theme === 'dark' ? 64 + lightness * 0.8 : 38 - (100 - lightness) * 0.7
  return {
    ...Object.fromEntries(surfaces),
    '--sidebar-background': `${hue} ${percent(saturation * 0.85)} ${percent(lightness + (theme === 'dark' ? 1.6 : -2))}`,
    '--sidebar-foreground': ink,
    '--muted-foreground': `${hue} ${percent(Math.min(saturation, 20))} ${percent(secondText)}`,
  }
}
