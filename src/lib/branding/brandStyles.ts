import { AGENCY_FONTS } from '@protocol/partners/agency'
import { themeOfGround, themeSurfaces } from '../look/themeSurfaces'
import { parseBrandColor, readableInkOn } from './brandColors'
import { sanitizeBrandUrl } from './sanitizeBrandUrl'
import { sanitizeCustomCss } from './sanitizeCustomCss'
import { setSiteTitle } from './tabTitle'
import type { WhiteLabelBranding } from './whiteLabel'

/** The theme's backgrounds, each with its text color, which agencies seldom choose. */
const THEME_COLORS = [
  {
    ground: 'primary',
    groundVariable: '--primary',
    ink: 'primaryForeground',
    inkVariable: '--primary-foreground',
  },
  { ground: 'background', groundVariable: '--background', ink: 'foreground', inkVariable: '--foreground' },
  {
    ground: 'accent',
    groundVariable: '--accent',
    ink: 'accentForeground',
    inkVariable: '--accent-foreground',
  },
  {
    ground: 'sidebarBg',
    groundVariable: '--sidebar-background',
    ink: '',
    inkVariable: '--sidebar-foreground',
  },
] as const

const BRAND_FONTS: readonly string[] = AGENCY_FONTS
const STYLE_MARK = 'data-halvo-whitelabel'
const ICON_MARK = 'data-halvo-whitelabel-icon'
const STYLE_NAMES = ['colors', 'sidebar', 'font', 'custom-css'] as const

/** The page's icon before a brand replaced it. `isCreated`: the page had no link for one. */
let formerIcon: { address: string | null; isCreated: boolean } | null = null

/** Whether the page was dark before a brand's background decided that. Null while no brand has. */
let wasDark: boolean | null = null

function writeStyle(name: (typeof STYLE_NAMES)[number], css: string): void {
  for (const old of document.head.querySelectorAll(`style[${STYLE_MARK}="${name}"]`)) old.remove()
  if (!css) return
  const style = document.createElement('style')
  style.setAttribute(STYLE_MARK, name)
  style.textContent = css
  document.head.append(style)
}

function colorRules(colors: WhiteLabelBranding['colors']): string {
  const background = parseBrandColor(colors?.background)
  const surfaces = Object.entries(background ? themeSurfaces(background) : {})
  const brandLines = THEME_COLORS.flatMap(({ ground, groundVariable, ink, inkVariable }) => {
    const groundColor = parseBrandColor(colors?.[ground])
    const inkColor = parseBrandColor(colors?.[ink]) || (groundColor && readableInkOn(groundColor))
    return [
      ...(groundColor ? [`  ${groundVariable}: ${groundColor};`] : []),
      ...(inkColor ? [`  ${inkVariable}: ${inkColor};`] : []),
    ]
  })
  // Otherwise links and marks would keep the product's purple.
  if (parseBrandColor(colors?.primary)) brandLines.push('  --color-highlight: hsl(var(--primary));')
  const success = parseBrandColor(colors?.success)
  if (success) brandLines.push(`  --success: ${success};`)
  // The brand's own colors come last and win.
  const lines = [...surfaces.map(([variable, color]) => `  ${variable}: ${color};`), ...brandLines]
  return lines.length > 0 ? `:root {\n${lines.join('\n')}\n}` : ''
}

/** A brand's sidebar may be light in a dark page, or dark in a light one: it gets its own theme. */
function sidebarRule(colors: WhiteLabelBranding['colors']): string {
  const ground = parseBrandColor(colors?.sidebarBg)
  if (!ground) return ''
  const ink = readableInkOn(ground)
  const isDark = themeOfGround(ground) === 'dark'
  const theme = {
    ...themeSurfaces(ground),
    '--sidebar-background': 'inherit',
    '--sidebar-foreground': 'inherit',
    '--background': ground,
    '--foreground': ink,
    '--border': `${ink} / 0.1`,
    '--input': `${ink} / 0.2`,
    '--field': `${ink} / 0.04`,
    '--ink-darkest': isDark ? 0.77 : 0,
    '--ink-lightest': isDark ? 1 : 0.5,
    color: 'hsl(var(--sidebar-foreground))',
  }
  const lines = Object.entries(theme).map(([name, value]) => `  ${name}: ${value};`)
  return `.bg-sidebar {\n${lines.join('\n')}\n}`
}

/** The theme's class decides lines, shadows and colored texts, so it must fit the background. */
function applyTheme(ground: string): void {
  if (!ground) return
  const { classList } = document.documentElement
  wasDark ??= classList.contains('dark')
  classList.toggle('dark', themeOfGround(ground) === 'dark')
}

function restoreTheme(): void {
  if (wasDark !== null) document.documentElement.classList.toggle('dark', wasDark)
  wasDark = null
}

function fontRules({ fontFamily, font_family, fonts }: WhiteLabelBranding): string {
  const font = fontFamily || font_family || fonts?.body || fonts?.heading
  if (!font || !BRAND_FONTS.includes(font)) return ''
  return (
    `:root { --halvo-brand-font-family: "${font}", Inter, ui-sans-serif, system-ui, sans-serif; }\n` +
    'body { font-family: var(--halvo-brand-font-family); }'
  )
}

function createIconLink(): HTMLLinkElement {
  const link = document.createElement('link')
  link.rel = 'icon'
  link.setAttribute(ICON_MARK, '1')
  document.head.append(link)
  return link
}

const findIconLink = () => document.head.querySelector<HTMLLinkElement>('link[rel~="icon"]')

function applyIcon(address: string): void {
  if (!address) return
  const existing = findIconLink()
  formerIcon ??= { address: existing?.getAttribute('href') ?? null, isCreated: !existing }
  const link = existing ?? createIconLink()
  link.setAttribute('href', address)
}

function restoreIcon(): void {
  const link = findIconLink()
  if (link && formerIcon?.isCreated) {
    if (link.hasAttribute(ICON_MARK)) link.remove()
  } else if (link && formerIcon) {
    if (formerIcon.address === null) link.removeAttribute('href')
    else link.setAttribute('href', formerIcon.address)
  }
  formerIcon = null
}

/** Dresses the document in an active brand: colors, font, own style sheet, tab title and tab icon. */
export function applyBrandStyles(branding: WhiteLabelBranding | null): void {
  if (!branding?.isWhiteLabeled) return
  restoreTheme()
  applyTheme(parseBrandColor(branding.colors?.background))
  writeStyle('colors', colorRules(branding.colors))
  writeStyle('sidebar', sidebarRule(branding.colors))
  writeStyle('font', fontRules(branding))
  writeStyle('custom-css', sanitizeCustomCss(branding.customCss || branding.custom_css))
  const appName = branding.appName || branding.app_name
  if (appName) setSiteTitle(appName)
  applyIcon(sanitizeBrandUrl(branding.faviconUrl || branding.favicon_url))
}

/** Gives the document its own look, title and icon back. */
export function removeBrandStyles(): void {
  for (const name of STYLE_NAMES) writeStyle(name, '')
  restoreTheme()
  setSiteTitle(null)
  restoreIcon()
}
