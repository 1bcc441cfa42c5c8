/*
 * Builds real documents from records and parses them, so that the checks look at the page a
 * browser would make and not at strings. The first cases feed unruly text, addresses and old
 * records through the builder. The later ones call the record helpers directly: the choice of an
 * entry animation, the contrast of brand colors, and what survives when a template or a brand kit
 * is applied or taken away.
 */
import { expect, it } from 'vitest'
import {
  createCtaDefaults,
  ctaBrandKitPatch,
  ctaEntryAnimation,
  normalizeCtaConfig,
  readCta,
} from '@/elements/records/cta/cta'
import { chooseCtaTemplate, withoutCtaBrandKit } from '@/elements/records/cta/editCta'
import { contrastRatio } from '@/lib/look/hexColors'
import { buildCtaDocument } from './buildCtaDocument'

const parse = (cta: object) => new DOMParser().parseFromString(buildCtaDocument(cta, 'centered'), 'text/html')

/** Every text of a design, at any depth, replaced. */
const filledWith = (design: object, words: string): object =>
  JSON.parse(JSON.stringify(design), (_, value: unknown) =>
    typeof value === 'string' ? words : value === false || value,
  )

// Every string of the design is replaced and every false becomes true, so that parts which are
// switched off by default are drawn and tested too. Numbers stay as they are.
it('lets no text of a record become markup, style or script', () => {
  const attack = '"\';}</style><script>alert(1)</script><img src=x onerror=alert(1)>'
  const page = parse(filledWith({ ...createCtaDefaults(), listItems: ['a'] }, attack))
  // The replaced button address is no link, so the anchor is drawn without href.
  expect(page.querySelectorAll('script, img, [href], [onerror]')).toHaveLength(0)
  // Font names keep letters and digits, so "alert1" may remain in the sheet. What must not get
  // through is the bracket or an opening tag.
  expect(page.querySelector('style')?.textContent).not.toMatch(/alert\(|</)
  // The words are escaped and not removed: the visitor reads exactly what was typed.
  expect(page.querySelector('h1')?.textContent).toBe(attack)
})

it.each([
  ['https://example.com/a?b="c"', 'https://example.com/a?b=%22c%22'],
  ['example.com/offer', 'https://example.com/offer'],
  ['mailto:sales@example.com', 'mailto:sales@example.com'],
  ['tel:+12025550142', 'tel:+12025550142'],
  [' JavaScript:alert(1)', null],
  ['data:text/html,x', null],
])('a button to %s leads to %s', (url, href) => {
  // A missing anchor would give undefined, so null also proves that the button is still drawn,
  // only without a target.
  expect(
    parse({ buttons: [{ text: 'Go', url }] })
      .querySelector('a')
      ?.getAttribute('href'),
  ).toBe(href)
})

it('upgrades an older record, and shows nothing that it does not say', () => {
  const older = {
    headline: 'Sale',
    buttonText: 'Buy',
    buttonUrl: 'https://example.com',
    backgroundColor: '#111111',
    accentColor: '#222222',
    textColor: '#333333',
  }
  expect(normalizeCtaConfig(older)).toMatchObject({
    headline: { text: 'Sale', color: '#333333' },
    buttons: [{ text: 'Buy', url: 'https://example.com', enabled: true, bgColor: '#222222' }],
    background: { type: 'solid', color: '#111111' },
  })
  // An address without a button text draws no button, and no default words fill the gap.
  expect(parse({ headline: 'Sale', buttonUrl: 'https://example.com' }).body.textContent).toBe('Sale')
  expect(normalizeCtaConfig({ ...createCtaDefaults() })).toEqual(createCtaDefaults())
})

it.each([
  ['vertical', 'left', 'slide-left'],
  ['vertical', 'top', 'fade'],
  ['horizontal', 'bottom', 'slide-down'],
  ['centered', 'top', 'slide-centered'],
])('a %s design at the %s slides in as %s', (mode, position, name) => {
  expect(ctaEntryAnimation({ position, animation: { entry: 'slide' } }, mode)).toBe(name)
})

it('words and button of an offer in brand colors can be read, whatever the colors are', () => {
  const colors = { primary: '#b4532a', accent: '#e0a458', text: '#f6efe6', secondary_text: '#c9b8a6' }
  const { headline, tagline, buttons: [button] = [] } = ctaBrandKitPatch({ colors })
  // Each ink is measured against both brand colors, as either may lie behind it.
  for (const ink of [headline?.color, tagline?.color, button?.bgColor])
    for (const card of [colors.accent, colors.primary])
      expect(contrastRatio(ink ?? '', card)).toBeGreaterThan(3)
  expect(contrastRatio(button?.textColor ?? '', button?.bgColor ?? '')).toBeGreaterThan(3)
})

it('another template brings its words and keeps the look; a kit brings colors and keeps the words', () => {
  const design = readCta({
    headline: { text: 'Mine', font: 'Lato', color: '#010101' },
    buttons: [{ url: 'a.com' }, {}],
    listItems: ['x'],
  })
  const event = createCtaDefaults('event')
  const kit = ctaBrandKitPatch({
    id: 'kit',
    colors: { primary: '#020202', text: '#f3f3f3' },
    fonts: { heading: 'Oswald' },
  })
  // Arrays must match in length here: the second, empty button is gone, while the first keeps its
  // address.
  expect(chooseCtaTemplate(design, event, null)).toMatchObject({
    headline: { text: event.headline.text, font: 'Lato', color: '#010101' },
    buttons: [{ url: 'a.com' }],
    listItems: [],
  })
  // The kit names Oswald for headings, yet the font chosen in the design stays; only the color
  // changes.
  const branded = chooseCtaTemplate(design, event, kit)
  expect(branded).toMatchObject({
    headline: { font: 'Lato', color: '#f3f3f3' },
    background: { color: '#020202', gradientColor2: '#001233' },
  })
  expect(withoutCtaBrandKit(branded)).toMatchObject({
    brand_kit_id: null,
    headline: event.headline,
    theme: event.theme,
  })
})
