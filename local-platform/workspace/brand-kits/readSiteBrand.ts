/*
 * Derives a brand kit from the text of a page and its style sheets, by matching patterns instead
 * of parsing HTML or CSS. The caller first asks `styleSheetsOf` for addresses, loads them, and
 * passes the texts to `readSiteBrand`. Colors and fonts are then ranked by how often they occur,
 * and gaps are filled with derived or fixed values.
 */
import { parseUrl } from '@/lib/links/parseUrl'
import { contrastRatio, hexToHsl, mixHex } from '@/lib/look/hexColors'

/** Pages come from strangers, so the text and all patterns here have a limited length. */
const LONGEST_TEXT = 1_000_000
const MAX_COLORS = 20_000
const GENERIC_FONTS =
  /^(?:inherit|initial|unset|var|serif|sans-serif|monospace|system-ui|ui-|-apple|arial|helvetica)|icon|awesome/i

type Attributes = Partial<Record<string, string>>

/** The attributes of a page's `meta` or `link` tags. */
function tagsOf(html: string, name: 'meta' | 'link'): Attributes[] {
  const tags = html.slice(0, LONGEST_TEXT).match(new RegExp(`<${name}\\s[^<>]{1,1000}>`, 'gi')) ?? []
  return tags.slice(0, 200).map((tag) => {
    // Only quoted values are found. Names become lower case, so `REL="icon"` is read as `rel`.
    const pairs = tag.matchAll(/\s([\w-]{1,20})=["']([^"']*)["']/g)
    return Object.fromEntries(Array.from(pairs, ([, key = '', value]) => [key.toLowerCase(), value]))
  })
}

/**
 * Resolves relative addresses against the site, so `/a.css` becomes a full address. What does not
 * parse or is not https is left out.
 */
const addressesOf = (html: string, site: URL, relation: RegExp): string[] =>
  tagsOf(html, 'link')
    .filter(({ rel = '', href }) => relation.test(rel) && href)
    .map(({ href = '' }) => parseUrl(href.replaceAll('&amp;', '&'), site.href)?.href ?? '')
    .filter((address) => address.startsWith('https:'))

/** The style sheets that a page links to. */
export const styleSheetsOf = (html: string, site: URL): string[] => addressesOf(html, site, /stylesheet/i)

function mostUsedFirst(values: readonly string[]): string[] {
  // The map keeps the order of first appearance and the sort is stable, so of two equally frequent
  // values the earlier one wins.
  const counts = new Map<string, number>()
  for (const value of values) counts.set(value, (counts.get(value) ?? 0) + 1)
  return [...counts].toSorted(([, one], [, other]) => other - one).map(([value]) => value)
}

/** Grays, near-whites and near-blacks say nothing of a brand. */
function isVivid(color: string): boolean {
  const [, saturation, lightness] = hexToHsl(color)
  return saturation > 0.35 && lightness > 0.15 && lightness < 0.8
}

function differsInHue(one: string, other: string): boolean {
  const apart = Math.abs(hexToHsl(one)[0] - hexToHsl(other)[0])
  // Hue is a circle from 0 to 1. Hues of 0.98 and 0.02 are 0.04 apart, not 0.96, and so count as
  // the same.
  return Math.min(apart, 1 - apart) > 0.06
}

/**
 * `#0af` becomes `#00aaff`, so both spellings are counted together. The lookahead skips longer
 * runs such as `#e11d48ff`, which would otherwise be cut to a wrong color.
 */
const colorsIn = (source: string): string[] =>
  (source.match(/#(?:[\da-f]{6}|[\da-f]{3})(?![\w-])/gi) ?? [])
    .slice(0, MAX_COLORS)
    .map((color) => (color.length === 4 ? color.replaceAll(/\w/g, '$&$&') : color).toLowerCase())
    .filter(isVivid)

const fontsIn = (source: string): string[] =>
  Array.from(source.matchAll(/font-family:\s{0,3}["']?([a-z][\w -]{1,40})/gi), ([, family = '']) =>
    family.trim(),
  ).filter((family) => !GENERIC_FONTS.test(family))

/** A kit from the colors and fonts that a site uses most; null for a site without a color of its own. */
export function readSiteBrand(site: URL, html: string, styleSheets: readonly string[]) {
  const source = [html, ...styleSheets].map((part) => part.slice(0, LONGEST_TEXT)).join('\n')
  const theme = tagsOf(html, 'meta').find(({ name }) => name === 'theme-color')?.content ?? ''
  // A vivid theme color comes first, however rarely the site uses it.
  const [primary, ...others] = [...colorsIn(theme), ...mostUsedFirst(colorsIn(source))]
  if (!primary) return null
  const accent =
    others.find((color) => differsInHue(color, primary)) ?? mixHex(primary, '#ffffff', 0.45).toLowerCase()
  const background = mixHex(primary, '#05070d', 0.88).toLowerCase()
  // The second most used font becomes the heading font. With one font it serves for both, and with
  // none both are Inter.
  const [body = 'Inter', heading = body] = mostUsedFirst(fontsIn(source))
  const mood = contrastRatio(primary, '#ffffff') < 3 ? 'Bright' : 'Deep'
  return {
    style_description: `${mood} colors from ${site.hostname}, with headings in ${heading}.`,
    colors: { primary, accent, background, text: '#ffffff', secondary_text: '#a8b0bf' },
    fonts: { heading, body, caption: body },
    source_preview_url: addressesOf(html, site, /icon/i)[0] ?? '',
  }
}
