import type { CSSProperties } from 'react'
import { type AnyRecord, firstText } from '@protocol/fields'
import { useGoogleFonts } from '@/lib/look/webFonts'

/** Loads the faces of a brand kit, and returns the style that puts them to use. */
export function useBrandFonts(kit: AnyRecord): CSSProperties {
  const [heading, body] = ['heading', 'body'].map((use) => firstText(kit.fonts, use) || 'Inter')
  useGoogleFonts([heading, body])
  const stackOf = (family = '') => `${JSON.stringify(family)}, Inter, system-ui, sans-serif`
  return { fontFamily: stackOf(body), '--landing-heading-font': stackOf(heading) } as CSSProperties
}
