/*
 * Describes as plain data which inputs the designer offers for each element type, and the limits
 * on them. The schema table keeps side-by-side fields in rows for layout, and designerFieldsOf
 * flattens those rows into one list. The checks and the preparation in designerContent.ts walk
 * that flat list and reach the values through the dotted keys. The kind of a field selects the
 * rule applied there, so changing a key, kind or limit changes both what is reported as wrong and
 * how typed content is converted.
 */
import type { AnyRecord } from '@protocol/fields'
import { text } from '@/lib/language/text'
import type { LiveElementType } from '../../../records/designed/liveElementCatalog'
import type { LiveColorRole } from '../../../records/designed/liveElementDesign'

/**
 * Members shared by the field kinds. The key is also the name under which a validation error is
 * returned, so it must be unique within one element type. For example, 'products.0.price' reads
 * the price of the first product, because the level "0" indexes the list.
 */
interface FieldBase {
  /** The path into the content; dots separate its levels. */
  key: string
  label: string
  /**
   * Takes effect for kinds other than list and number. Those two are judged earlier in fieldError,
   * by their min and by nullable, and never reach the test for an empty value.
   */
  required?: boolean
  placeholder?: string
  help?: string
  /** While this is false the field is neither shown nor checked. */
  showIf?: (content: AnyRecord) => boolean
}

/**
 * A list of objects that carry one text each. With item 'text', a typed "Europe" is prepared as {
 * text: 'Europe' }, and any other members of that entry are not carried over. Entries that are
 * blank after trimming are dropped.
 */
export interface ListFieldSpec extends FieldBase {
  kind: 'list'
  /** The key of each item's text, and its longest length. */
  item: string
  itemMax: number
  /**
   * Compared with the number of filled items, not with the length of the list. With a min of 2,
   * the texts "Yes", "" and "No" pass, while "Yes" and "" give the "Add at least" error.
   */
  min: number
  max: number
  add: string
  remove: string
}

/**
 * The draft may hold the typed text of such a field, so it is parsed twice: once to find errors
 * and once to get the number to store. Text that does not parse is left as typed by the
 * preparation, which is why validation has to come first.
 */
export interface NumberFieldSpec extends FieldBase {
  kind: 'number'
  min: number
  max: number
  step?: number
  integer?: boolean
  /**
   * Handed to parseNumberField as allowEmpty. It is set for the former price and the stock of a
   * product, two values that a product can go without.
   */
  nullable?: boolean
}

/**
 * The kind tells the members apart. Plain text is the case without a kind, so a spec such as
 * KICKER needs no kind but must state its max. Code that tests the kind first can then use members
 * such as item or nullable without a cast.
 */
export type DesignerFieldSpec =
  | (FieldBase & { kind?: undefined; max: number })
  | (FieldBase & { kind: 'url' | 'toggle' | 'autoHide' })
  | (FieldBase & { kind: 'select'; options: readonly string[] })
  | NumberFieldSpec
  | ListFieldSpec

/** A field, or several side by side. */
export type DesignerEntry = DesignerFieldSpec | { row: readonly DesignerFieldSpec[] }

/**
 * The product template starts with USD, so that code has to stay here for its value to be among
 * the choices.
 */
const DESIGNER_CURRENCIES = ['USD', 'EUR', 'GBP', 'CAD', 'AUD']

/**
 * The role type rejects a misspelled role, but an array is not checked for completeness: a role
 * added to LiveColorRole has to be added here by hand.
 */
export const DESIGNER_COLOR_ROLES: readonly { role: LiveColorRole; label: string }[] = [
  { role: 'background', label: text('Background') },
  { role: 'text', label: text('Text') },
  { role: 'muted', label: text('Secondary text') },
  { role: 'button', label: text('Button') },
  { role: 'buttonText', label: text('Button text') },
  { role: 'primary', label: text('Brand') },
  { role: 'accent', label: text('Accent') },
]

/**
 * The Record type demands an entry for each element type, so a new type does not compile until it
 * is described. The label also serves as the element's name when a stored one has none or when the
 * host saves with a blank name.
 */
export const DESIGNER_TYPE_INFO: Record<LiveElementType, { label: string; description: string }> = {
  cta: { label: text('Call to action'), description: text('A banner with a button that opens your link.') },
  product_showcase: {
    label: text('Product'),
    description: text('One product with price, stock and a buy link.'),
  },
  poll: { label: text('Poll'), description: text('Up to four options; results fill in live.') },
  timer: { label: text('Countdown'), description: text('Counts down the same second on every screen.') },
  talking_point: { label: text('Talking point'), description: text('A caption for the point you are on.') },
  lead_capture: { label: text('Lead capture'), description: text('An email form right on stage.') },
  spin_wheel: { label: text('Spin wheel'), description: text('You spin, everyone watches it land.') },
}

/**
 * Shared specs are spread wherever a type needs another text or limit. The override must come
 * after the spread, since the later member wins: the talking point keeps the key 'kicker' but
 * shows the label "Section".
 */
const KICKER = { key: 'kicker', label: text('Eyebrow'), max: 40 }
const HEADLINE = { key: 'headline', label: text('Headline'), max: 120, required: true }
const TAGLINE = { key: 'tagline', label: text('Supporting line'), max: 200 }
const BUTTON_TEXT = { key: 'buttonText', label: text('Button text'), max: 40, required: true }
/**
 * Has no key or label, so each use must add both. The const assertion keeps kind as the literal
 * 'url', which the union needs. The product's image link does not build on this spec and may
 * therefore stay empty.
 */
const LINK = {
  kind: 'url',
  required: true,
  help: text('Opens in a new tab for attendees. You see the click count.'),
} as const
/**
 * The base for prices and stock. Stock then replaces the step of 0.01 with 1 and adds integer, so
 * it is entered in whole pieces.
 */
const AMOUNT = { kind: 'number', min: 0, max: 1_000_000, step: 0.01 } as const

/** The content fields of each kind in their order. The content schemas have the last word on what is stored. */
export const DESIGNER_FIELD_SCHEMAS: Record<LiveElementType, readonly DesignerEntry[]> = {
  cta: [
    { ...KICKER, placeholder: text('Today only') },
    HEADLINE,
    TAGLINE,
    {
      row: [
        { key: 'price', label: text('Price'), max: 20, placeholder: '$47' },
        { key: 'wasPrice', label: text('Was'), max: 20, placeholder: '$97' },
      ],
    },
    BUTTON_TEXT,
    { ...LINK, key: 'buttonUrl', label: text('Button link'), placeholder: 'https://example.com/offer' },
    { key: 'showTimer', label: text('Show an “Offer ends in” countdown'), kind: 'toggle' },
    {
      key: 'timerMinutes',
      label: text('Countdown length (minutes)'),
      kind: 'number',
      integer: true,
      min: 1,
      max: 1440,
      // The strict comparison hides the length when showTimer is missing, too. A length that would
      // fail the check, such as 0, then does not block saving while the countdown is off, though
      // the preparation still passes over the hidden field.
      showIf: ({ showTimer }) => showTimer === true,
    },
  ],
  product_showcase: [
    { key: 'products.0.name', label: text('Product name'), max: 120, required: true },
    { key: 'products.0.shortDescription', label: text('Short description'), max: 240 },
    {
      row: [
        { ...AMOUNT, key: 'products.0.price', label: text('Price') },
        { ...AMOUNT, key: 'products.0.compareAtPrice', label: text('Was'), nullable: true },
        { key: 'products.0.currency', label: text('Currency'), kind: 'select', options: DESIGNER_CURRENCIES },
      ],
    },
    {
      key: 'products.0.imageUrl',
      label: text('Image link'),
      kind: 'url',
      placeholder: 'https://example.com/product.jpg',
    },
    { ...BUTTON_TEXT, key: 'products.0.ctaText' },
    {
      ...LINK,
      key: 'products.0.ctaUrl',
      label: text('Buy link'),
      placeholder: 'https://example.com/checkout',
    },
    {
      row: [
        {
          ...AMOUNT,
          key: 'products.0.inventory',
          label: text('Stock left'),
          step: 1,
          integer: true,
          nullable: true,
          placeholder: text('No limit'),
          help: text('Sales don’t count this down: keep it up to date yourself.'),
        },
        { key: 'products.0.badgeText', label: text('Badge'), max: 40, placeholder: text('New') },
      ],
    },
  ],
  poll: [
    { key: 'question', label: text('Question'), max: 200, required: true },
    {
      key: 'options',
      label: text('Options'),
      kind: 'list',
      item: 'text',
      itemMax: 120,
      min: 2,
      max: 4,
      add: text('Add option'),
      remove: text('Remove options {number}'),
    },
  ],
  timer: [
    { key: 'label', label: text('Label'), max: 40, required: true },
    {
      key: 'durationMinutes',
      label: text('Length (minutes)'),
      kind: 'number',
      min: 0.25,
      max: 600,
      step: 0.25,
    },
    { key: 'endLabel', label: text('When it ends'), max: 40 },
  ],
  talking_point: [
    { key: 'number', label: text('Number'), max: 4, placeholder: '03' },
    { ...KICKER, label: text('Section') },
    { ...HEADLINE, label: text('Main point') },
    TAGLINE,
    { key: 'auto_hide_ms', label: text('Auto-hide'), kind: 'autoHide' },
  ],
  lead_capture: [
    KICKER,
    HEADLINE,
    TAGLINE,
    { ...BUTTON_TEXT, max: 30 },
    {
      key: 'successMessage',
      label: text('Thank-you message'),
      max: 80,
      help: text('The form sends no emails. You find the addresses under Monetize → Leads.'),
    },
  ],
  spin_wheel: [
    KICKER,
    HEADLINE,
    { ...BUTTON_TEXT, label: text('Spin button text'), max: 30 },
    {
      key: 'segments',
      label: text('Prizes'),
      kind: 'list',
      item: 'label',
      itemMax: 40,
      min: 2,
      max: 8,
      add: text('Add prize'),
      remove: text('Remove prizes {number}'),
    },
  ],
}

/** The fields of a kind, with those of each row in the row's place. */
export const designerFieldsOf = (type: LiveElementType): DesignerFieldSpec[] =>
  DESIGNER_FIELD_SCHEMAS[type].flatMap((entry) => ('row' in entry ? entry.row : entry))
