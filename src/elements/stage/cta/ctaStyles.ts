/*
 * Turns a classic call to action into the one style sheet of its document. The design is first
 * measured roughly at its own font sizes, and from that comes --px, the length of one design pixel
 * in the current frame. Nearly all sizes are multiples of --px, so the card shrinks as a whole.
 * Fixed layout rules come first and read custom properties that the rules of the record set after
 * them. Values of a record are matched against a pattern, looked up in a map, stripped or clamped
 * before they are written.
 */
import interFile from '@fontsource-variable/inter/files/inter-latin-wght-normal.woff2?url'
import {
  type CtaDisplayMode,
  type CtaPayload,
  type CtaTextStyle,
  normalizeCtaTextLayout,
} from '@/elements/records/cta/cta'
import { webFontAddress } from '@/lib/look/webFonts'
import { clamp } from '@/lib/numbers'

// Every value of a record passes one of these three readers before it becomes CSS.
const COLOR = /^(?:#[\da-f]{3,8}|[a-z]{3,20}|(?:rgb|hsl)a?\([\d\s%,./]+\))$/i
/**
 * The whole value must match, and it is not trimmed: " #fff" gives the fallback. A semicolon or
 * brace can therefore never end the declaration early.
 */
const color = (value: string, fallback = 'transparent') => (COLOR.test(value) ? value : fallback)
/**
 * Quotes, brackets and backslashes are dropped, because the name is written between quotes in
 * textRule. A name of which nothing is left becomes Inter.
 */
const family = (font: string) => font.replaceAll(/[^\p{L}\p{N} -]/gu, '').trim() || 'Inter'

/** A length of the design. It shrinks with the frame, so that a phone and a preview show the whole card. */
const scaled = (pixels: number) => `calc(var(--px)*${clamp(pixels, 0, 2000)})`

/**
 * Maps and not plain objects: a stored name such as "constructor" finds nothing here and so
 * reaches the fallback, where an object would return an inherited member.
 */
const WEIGHTS = new Map(
  Object.entries({ normal: 400, medium: 500, semibold: 600, bold: 700, extrabold: 800 }),
)
/**
 * The values place flex items. The keys are valid for text-align as well, so textRule uses this
 * map only to check a name.
 */
const ALIGNMENTS = new Map(Object.entries({ left: 'flex-start', center: 'center', right: 'flex-end' }))
const BUTTON_TEXT_SIZES = new Map(Object.entries({ sm: 13, md: 15, lg: 18 }))
const PICTURE_SIDES = new Map(Object.entries({ small: 80, medium: 130, large: 190 }))
/**
 * Accepts "45deg" or "to top left". Other notations, such as "0.25turn", lead to 135deg in
 * cardRules.
 */
const DIRECTION = /^(?:-?\d{1,3}deg|to(?: (?:top|bottom|left|right)){1,2})$/

/**
 * The side in design pixels, with the scale as a percentage: a large picture at 150 gives 190 *
 * 150 / 100 = 285. Without an address it is 0, so that naturalSize reserves no room.
 */
const pictureSide = ({ image }: CtaPayload) =>
  image.url ? ((PICTURE_SIDES.get(image.size) ?? 130) * clamp(image.scale, 25, 200)) / 100 : 0

/** The approximate width and height that the design needs at its own font sizes. */
function naturalSize(cta: CtaPayload, mode: CtaDisplayMode): [number, number] {
  // The assumed width of the text column, used only to guess where lines wrap; no rule sets it.
  const columnWidth = { horizontal: 420, vertical: 230, centered: 470 }[mode]
  // Counts an average letter as 0.56 of the font size. In a centered card, 40 letters at size 32
  // take 716.8 of 470 pixels, so 2 lines of 32 * 1.35, together 86.4. Empty text takes no height.
  const heightOf = ({ text, size }: CtaTextStyle) =>
    Math.ceil((text.length * size * 0.56) / columnWidth) * size * 1.35
  const copy = heightOf(cta.headline) + heightOf(cta.tagline) + heightOf(cta.bodyText)
  const date = cta.eventDetails.enabled ? 34 : 0
  const list = cta.listItems.length * 25
  const price = cta.pricing.enabled ? 50 : 0
  const buttons = cta.buttons.length + Number(cta.secondaryButton.enabled)
  const padding = cta.padding.top + cta.padding.bottom
  const picture = pictureSide(cta)
  if (mode === 'horizontal') {
    // In a band the parts stand side by side, so list, price and each button add width. An absent
    // list or price is 0 and adds nothing.
    const width = 490 + picture + (list && 190) + (price && 130) + buttons * 150
    // Copy and list are neighbors here, so only the taller one counts.
    return [width, padding + Math.max(copy + date + 12, list, 56)]
  }
  const stack = padding + copy + date + list + price + 30
  // Buttons are stacked in this mode and each adds its own row. The centered card below puts them
  // in one row, and a picture adds height there only when it is at the top.
  if (mode === 'vertical') return [280, stack + picture + buttons * 58]
  return [520 + picture, stack + 58 + (cta.image.position === 'top' ? picture : 0)]
}

function textRule(selector: string, style: CtaTextStyle): string {
  // The font shorthand demands this order: style, weight, size with line height, then family. An
  // unknown weight becomes 400.
  const font = `${style.italic ? 'italic ' : ''}${WEIGHTS.get(style.weight) ?? 400} ${scaled(style.size)}/1.25`
  const alignment = ALIGNMENTS.has(style.alignment) ? style.alignment : 'center'
  return `${selector}{font:${font} "${family(style.font)}",Inter,system-ui,sans-serif;color:${color(style.color, '#fff')};text-align:${alignment}}`
}

function buttonRules({ buttons, secondaryButton: second }: CtaPayload): string[] {
  const shape = (button: { size: string; borderRadius: number; textColor: string }) =>
    `font-size:${scaled(BUTTON_TEXT_SIZES.get(button.size) ?? 15)};border-radius:${scaled(button.borderRadius)};color:${color(button.textColor, '#fff')}`
  // The index must match the class that the document gives the button. A button that is not drawn
  // still uses up its number, so the rules of later ones stay in step.
  const primaries = buttons.map((button, index) => {
    const plain = color(button.bgColor, '#00c853')
    // A second color that can't be read falls back to the first, which makes the gradient an even
    // fill.
    const fill = button.useGradient
      ? `linear-gradient(135deg,${plain},${color(button.gradientColor2, plain)})`
      : plain
    // Hover replaces the whole background, gradient included, and only on a button that has a
    // target.
    return `.button-${index}{${shape(button)};background:${fill}}.button-${index}[href]:hover{background:${color(button.hoverColor, plain)}}`
  })
  // An inset shadow draws the outline without taking room, so both kinds of button keep the same
  // size.
  const outline = `box-shadow:inset 0 0 0 1.5px ${color(second.borderColor, '#fff')}`
  return [...primaries, `.button-second{${shape(second)};background:${color(second.bgColor)};${outline}}`]
}

function cardRules(cta: CtaPayload): string[] {
  const { background, padding, image } = cta
  const base = color(background.color, '#6a1fbf')
  const direction = DIRECTION.test(background.gradientDirection) ? background.gradientDirection : '135deg'
  const gradient = `linear-gradient(${direction},${base},${color(background.gradientColor2, base)})`
  // CSS expects top, right, bottom, left. The index that map also passes is ignored by scaled.
  const sides = [padding.top, padding.right, padding.bottom, padding.left].map(scaled).join(' ')
  // The free space around the text is shared by x and y as percentages: x = 20 gives the columns
  // 20fr auto 80fr, and 50 centers the block. The text itself sits in the middle cell.
  const { x, y, scrim } = normalizeCtaTextLayout(cta.textLayout)
  return [
    `.card{background:${background.type === 'solid' ? base : gradient};padding:${sides};color:${color(cta.headline.color, '#fff')};--accent:${color(cta.theme.accentColor, '#00c853')};--align:${ALIGNMENTS.get(cta.headline.alignment) ?? 'center'}}`,
    `.centered{border-radius:${scaled(cta.theme.borderRadius)}}`,
    `.backdrop{opacity:${clamp(background.imageOpacity, 0, 100) / 100}${background.blur ? ';filter:blur(8px);scale:1.08' : ''}}`,
    `.shade{background:${color(background.overlayColor)}}`,
    `.picture{--side:${scaled(pictureSide(cta))};object-fit:${image.fit === 'contain' ? 'contain' : 'cover'};border-radius:${scaled(image.borderRadius)}${image.shadow ? ';box-shadow:0 8px 24px #0006' : ''}}`,
    `[data-cta-free-area]{grid-template:${y}fr auto ${100 - y}fr/${x}fr auto ${100 - x}fr}`,
    scrim ? '[data-cta-free-text]{background:#0007;backdrop-filter:blur(6px);padding:.9em 1.3em}' : '',
  ]
}

/**
 * The same for every design. It relies on --px from the root, --accent and --align from the card,
 * and --side from the picture. Gaps are in em and shrink with the body font. The isolated card
 * keeps backdrop and shade, at z-index -1, above its own background but below its content.
 */
const LAYOUT = `
*{box-sizing:border-box;margin:0}
body{background:transparent;font:${scaled(14)}/1.35 Inter,system-ui,sans-serif;overflow-wrap:anywhere;-webkit-font-smoothing:antialiased}
html{scrollbar-width:none}
.card{position:relative;isolation:isolate;display:flex;align-items:center;justify-content:center;gap:1.6em;overflow:hidden}
.backdrop,.shade{position:absolute;inset:0;z-index:-1;width:100%;height:100%;object-fit:cover}
.picture{flex:none;width:var(--side);height:var(--side)}
.content,.copy{display:flex;flex-direction:column;min-width:0}
.content{flex:1;gap:1.15em;align-items:var(--align)}
.copy{gap:.35em;align-self:stretch;white-space:pre-line}
h1{letter-spacing:-.02em;text-wrap:balance}
.when{align-self:var(--align);margin-top:.3em;padding:.25em .9em;border-radius:2em;background:#ffffff24;font-weight:600}
ul{display:grid;gap:.4em;padding:0;list-style:none}
li{display:flex;gap:.6em}
li::before{content:"";flex:none;width:.4em;height:.75em;margin:.2em .2em 0;border:solid var(--accent);border-width:0 .15em .15em 0;rotate:45deg}
.price{display:flex;align-items:baseline;gap:.6em;white-space:nowrap}
.price strong{font-size:2.1em;line-height:1.1;letter-spacing:-.02em}
.price s{font-size:1.15em;opacity:.65}
.buttons{display:flex;flex-wrap:wrap;justify-content:var(--align);gap:.7em}
a{padding:.75em 1.6em;font-weight:600;text-align:center;text-decoration:none;transition:translate .16s}
a[href]:hover{translate:0 -1px}
a:focus-visible{outline:2px solid #fff;outline-offset:2px}
.picture-left>.picture,.picture-top>.picture{order:-1}
.vertical,.centered.picture-top{flex-direction:column}
.vertical .content,.centered.picture-top .content{flex:none;width:100%}
.vertical .buttons{flex-direction:column;align-self:stretch}
.horizontal .content{flex-direction:row;align-items:center;justify-content:center;gap:2.4em}
.horizontal .copy{align-self:center}
.horizontal .buttons{flex:none;flex-wrap:nowrap}
.horizontal .picture{max-height:76vh}
.horizontal:has(.picture) .content{flex:0 1 auto}
[data-cta-free-area]{flex:1;align-self:stretch;display:grid;min-width:0}
.card [data-cta-free-text]{grid-area:2/2;width:auto;border-radius:1em}`

/** On a phone a band shows only its words in one row, and price and buttons in a second. */
const narrowBand = ({ eventDetails }: CtaPayload) => `@media (max-width:560px) and (min-height:110px){
:root{--px:min(1px,100vw/480,100vh/${eventDetails.enabled ? 166 : 136})}
.card{padding-block:0}
.card .content{flex-wrap:wrap;gap:.7em 1.2em}
.copy{width:100%;gap:.15em}
.body,.list,.picture{display:none}}`

/**
 * Only the starting state of each entry; the animation ends at the body's normal look. The names
 * must be those that ctaEntryAnimation returns, or the attribute on the body matches no rule.
 */
const ENTRIES = {
  fade: 'opacity:0',
  zoom: 'opacity:0;scale:.8',
  bounce: 'opacity:0;scale:.3',
  'slide-left': 'opacity:0;translate:-100% 0',
  'slide-right': 'opacity:0;translate:100% 0',
  'slide-up': 'opacity:0;translate:0 -100%',
  'slide-down': 'opacity:0;translate:0 100%',
  'slide-centered': 'opacity:0;translate:0 12%;scale:.9',
}

/** Only in a preview does the document play its entry: on stage the overlay moves the whole frame. */
const MOTION = Object.entries(ENTRIES).map(([name, from]) => {
  // The control point at 1.56 lets a bounce overshoot its final size before it settles.
  const curve = name === 'bounce' ? '.34,1.56,.64,1' : '.22,1,.36,1'
  // Needs the attribute on the body and the preview root as its child. The root exists only in the
  // shell of fillCtaFrame, so a document shown directly stays still.
  return `@keyframes ${name}{from{${from}}}@media (prefers-reduced-motion:no-preference){body[data-cta-preview-animation="${name}"]:has(>#cta-preview-root){animation:${name} .4s cubic-bezier(${curve})}}`
})

/** The style sheet of a design's document. With `resizeToContent` the card is as high as its content. */
export function ctaStyles(cta: CtaPayload, mode: CtaDisplayMode, resizeToContent: boolean): string {
  const lines = [cta.headline, cta.tagline, cta.bodyText]
  // Texts in the same font share one sheet, and fonts without an address are left out.
  const fontSheets = new Set(lines.map(({ font }) => webFontAddress(family(font))).filter(Boolean))
  // At least 1, since both lengths are divisors in the next step.
  const [width, height] = naturalSize(cta, mode).map((length) => Math.max(1, Math.round(length)))
  // A card 520 wide in a frame of 260 pixels gives --px = 0.5px, so size 40 is drawn as 20. When
  // the frame follows the content, its height must not count, or each would depend on the other.
  // The clamp in the root rule keeps a card from growing beyond its own size.
  const fit = resizeToContent ? `100vw/${width}` : `min(100vw/${width},100vh/${height})`
  // The order matters: browsers ignore an import that follows other rules, and the rules of the
  // record and of the narrow band must come after the layout to override it.
  return [
    ...[...fontSheets].map((address) => `@import url("${address}");`),
    `@font-face{font-family:Inter;font-weight:100 900;font-display:swap;src:url("${interFile}")}`,
    `:root{--px:clamp(${resizeToContent ? '.72px' : '.4px'},${fit},1px)}`,
    LAYOUT,
    resizeToContent ? '.card:has(.backdrop){min-height:50vw}' : '.card{min-height:100vh}',
    ...cardRules(cta),
    textRule('h1', cta.headline),
    textRule('.tagline', cta.tagline),
    textRule('.body', cta.bodyText),
    ...buttonRules(cta),
    mode === 'horizontal' ? narrowBand(cta) : '',
    ...MOTION,
  ].join('\n')
}
