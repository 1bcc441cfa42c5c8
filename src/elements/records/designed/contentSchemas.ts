/*
 * Turns stored content of a designed element into a complete record with checked fields, by one
 * reader per kind. Each field's rule runs on its own, so a bad value costs only that field, which
 * falls back to its default. `buildDesignerElementData` picks the reader by kind, and `satisfies`
 * makes a kind of the catalog without a reader a type error.
 */
import { flagRule, integerRule, linkRule, listRule, numberRule, recordRule, textRule } from './fieldRules'
import type { LiveElementType } from './liveElementCatalog'

/**
 * Going over it does not clamp: 1_000_001 becomes 0 as a `price` and null as a `compareAtPrice` or
 * `inventory`.
 */
const LARGEST_AMOUNT = 1_000_000

/** The longest that a talking point can be set to stay. */
export const LONGEST_AUTO_HIDE_MS = 60_000

/**
 * Null keeps an absent amount apart from a real 0. An empty text passes `textRule`, so 'Product'
 * replaces a missing or overlong name but not ''.
 */
const PRODUCT_FIELDS = {
  id: textRule(128, 'prod_1'),
  name: textRule(120, 'Product'),
  shortDescription: textRule(240),
  price: numberRule(0, LARGEST_AMOUNT, 0),
  compareAtPrice: numberRule(0, LARGEST_AMOUNT, null),
  currency: textRule(3, 'USD'),
  imageUrl: linkRule,
  ctaText: textRule(40, 'Buy now'),
  ctaUrl: linkRule,
  badgeText: textRule(40),
  inventory: integerRule(0, LARGEST_AMOUNT, null),
}

/** By kind, the function that reads any record as that kind's content. Saving and drawing both go through it. */
export const LIVE_ELEMENT_CONTENT_SCHEMAS = {
  cta: recordRule({
    kicker: textRule(40),
    headline: textRule(120, 'Your headline'),
    tagline: textRule(200),
    price: textRule(20),
    wasPrice: textRule(20),
    buttonText: textRule(40, 'Learn more'),
    buttonUrl: linkRule,
    showTimer: flagRule,
    timerMinutes: integerRule(1, 1440, 15),
  }),
  product_showcase: recordRule({ products: listRule(PRODUCT_FIELDS, 1) }),
  poll: recordRule({
    question: textRule(200, 'Your question'),
    // Ignores what is stored, so the content of a poll has this type whatever the input says.
    poll_type: () => 'multiple_choice' as const,
    options: listRule({ text: textRule(120), votes: integerRule(0, Infinity, 0) }, 4),
  }),
  timer: recordRule({
    label: textRule(40, 'Starting in'),
    durationMinutes: numberRule(0.25, 600, 5),
    endLabel: textRule(40, 'Happening now'),
  }),
  talking_point: recordRule({
    number: textRule(4),
    kicker: textRule(40),
    headline: textRule(120, 'Your point'),
    tagline: textRule(200),
    auto_hide_ms: integerRule(0, LONGEST_AUTO_HIDE_MS, 0),
  }),
  lead_capture: recordRule({
    kicker: textRule(40),
    headline: textRule(120, 'Get the guide'),
    tagline: textRule(200),
    buttonText: textRule(30, 'Send it'),
    successMessage: textRule(80, "You're on the list"),
  }),
  spin_wheel: recordRule({
    kicker: textRule(40),
    headline: textRule(120, 'Spin to win'),
    buttonText: textRule(30, 'Spin'),
    segments: listRule({ label: textRule(40) }, 8),
  }),
} satisfies Record<LiveElementType, (content: unknown) => object>

/**
 * Derived from the readers, so a changed rule changes the type too.
 */
export type LiveElementContent<Type extends LiveElementType> = ReturnType<
  (typeof LIVE_ELEMENT_CONTENT_SCHEMAS)[Type]
>
