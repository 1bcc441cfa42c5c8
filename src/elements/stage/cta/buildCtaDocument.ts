import { choiceOf, isRecord } from '@protocol/fields'
import {
  createCtaDefaults,
  ctaEntryAnimation,
  ctaHasFreeTextBlock,
  type CtaPayload,
  readCta,
} from '@/elements/records/cta/cta'
import { escapeHtml } from '@/lib/safety/escapeHtml'
import { safeLink } from '@/lib/safety/safeLink'
import { ctaStyles } from './ctaStyles'

/** A frame inherits the page's content security policy, which allows only scripts of the build. */
const SIZE_REPORTER = '<script src="/frames/cta-size.js"></script>'

/** The defaults on stage are empty: what a record lacks is not shown. */
const NOTHING_SAID: CtaPayload = { ...createCtaDefaults('blank'), buttons: [] }

const wrap = (tag: string, className: string, html: string) =>
  html && `<${tag} class="${className}">${html}</${tag}>`
const line = (tag: string, className: string, words: string) => wrap(tag, className, escapeHtml(words.trim()))

function picture(className: string, address: string): string {
  const source = safeLink(address)
  return source ? `<img class="${className}" src="${escapeHtml(source)}" alt="">` : ''
}

/** The target of a button: a web page, a mail address or a phone number; null for others. */
export const ctaButtonLink = (url: string): string | null =>
  safeLink(/^[\w-]+\.\w/.test(url.trim()) ? `https://${url.trim()}` : url, { contact: true })

function button(name: string, { text, url, enabled }: { text: string; url: string; enabled?: boolean }) {
  if (enabled === false || !text.trim()) return ''
  const link = ctaButtonLink(url)
  const target = link ? ` href="${escapeHtml(link)}" target="_blank" rel="noopener noreferrer"` : ''
  return `<a class="button-${name}"${target}>${escapeHtml(text)}</a>`
}

function price({ enabled, price: now, originalPrice, currency }: CtaPayload['pricing']): string {
  // Prices are free text: "Free" and "€49" get no sign.
  const signed = (amount: string) => (/^\s*\d/.test(amount) ? currency + amount.trim() : amount)
  if (!enabled) return ''
  return wrap('p', 'price', line('strong', 'now', signed(now)) + line('s', 'before', signed(originalPrice)))
}

function content(cta: CtaPayload): string {
  const { enabled: hasDate, date, time } = cta.eventDetails
  const copy = [
    line('h1', 'headline', cta.headline.text),
    line('p', 'tagline', cta.tagline.text),
    line('p', 'body', cta.bodyText.text),
    hasDate ? line('p', 'when', [date, time].filter(Boolean).join(' · ')) : '',
  ]
  const buttons = [
    ...cta.buttons.map((one, index) => button(String(index), one)),
    button('second', cta.secondaryButton),
  ]
  return [
    wrap('div', 'copy', copy.join('')),
    wrap('ul', 'list', cta.listItems.map((item) => line('li', 'item', item)).join('')),
    price(cta.pricing),
    wrap('div', 'buttons', buttons.join('')),
  ].join('')
}

function card(cta: CtaPayload, mode: string): string {
  const text = ctaHasFreeTextBlock(cta)
    ? `${picture('backdrop', cta.background.imageUrl)}<div class="shade"></div><div data-cta-free-area><div class="content" data-cta-free-text>${content(cta)}</div></div>`
    : wrap('div', 'content', content(cta))
  const side = choiceOf(cta.image.position, ['left', 'top'], 'right')
  return `<main class="card ${mode} picture-${side}">${text}${picture('picture', cta.image.url)}</main>`
}

/**
 * The HTML document of a classic call to action, with every text escaped and every address checked; empty without
 * a record. With `resizeToContent` it posts its height to its parent as "halvo-cta-size".
 */
export function buildCtaDocument(
  data: unknown,
  displayMode = 'centered',
  { resizeToContent = false } = {},
): string {
  if (!isRecord(data)) return ''
  const cta = readCta(data, NOTHING_SAID)
  const mode = choiceOf(displayMode, ['horizontal', 'vertical'], 'centered')
  const animation = ctaEntryAnimation(data, mode)
  const key = escapeHtml(`${animation} ${mode} ${cta.position}`)
  const marks =
    animation && ` data-cta-preview-animation="${animation}" data-cta-preview-animation-key="${key}"`
  const head = `<meta charset="utf-8"><style>${ctaStyles(cta, mode, resizeToContent)}</style>`
  const script = resizeToContent ? SIZE_REPORTER : ''
  return `<!doctype html><html><head>${head}</head><body${marks}>${card(cta, mode)}${script}</body></html>`
}
