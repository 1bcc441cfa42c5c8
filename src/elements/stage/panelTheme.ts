import type { CSSProperties } from 'react'
import { parseBrandColor, readableInkOn } from '@/lib/branding/brandColors'
import { themeOfGround, themeSurfaces } from '@/lib/look/themeSurfaces'

/** A host's two colors as a whole theme, so that every control inside a panel stays readable. */
export function panelTheme(colors: { primaryColor: string; backgroundColor?: string }) {
  const ground = parseBrandColor(colors.backgroundColor ?? '') || parseBrandColor('#0a0a1a')
  const primary = parseBrandColor(colors.primaryColor) || parseBrandColor('#8b5cf6')
  const style = {
    ...themeSurfaces(ground),
    '--background': ground,
    '--foreground': readableInkOn(ground),
    '--primary': primary,
    '--ring': primary,
    '--primary-foreground': readableInkOn(primary),
  }
  return { name: themeOfGround(ground), style: style as CSSProperties }
}
