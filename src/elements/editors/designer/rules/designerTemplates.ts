/*
 * Supplies the ready-made starting points of the designer, filters them by element type and
 * translates a copy for the host. Each entry pairs a look with sample content. That content has to
 * use the paths that DESIGNER_FIELD_SCHEMAS names for the same type, because the designer's checks
 * and preparation find the values by those paths. The shared entries themselves stay in the source
 * language, and localizeDesignerTemplate returns a new object with the translated texts.
 */
import type { AnyRecord } from '@protocol/fields'
import { text } from '@/lib/language/text'
import type { Translate } from '@/lib/language/translate'
import {
  DEFAULT_LIVE_ELEMENT_ZONE,
  type LiveElementType,
  type LiveElementMotion,
  type LiveElementPreset,
} from '../../../records/designed/liveElementCatalog'
import { localizeDesignedContent } from '../../../records/designed/localizeDesignedContent'
import type { DraftDesign } from './designerDraft'

/**
 * The design and content have the same shapes as in a DesignerDraft. The id is a fixed text that
 * does not depend on the language, unlike the name, which is translated.
 */
export interface DesignerTemplate {
  id: string
  type: LiveElementType
  name: string
  /**
   * The templates set no overrides, so their colors come from the preset and the brand kit until
   * the host picks a color or font.
   */
  design: DraftDesign
  /**
   * An untyped record, so the compiler does not notice a misspelled key: the field would find
   * nothing at its path, and a required text would be reported as missing. Numbers are real
   * numbers here, such as 30 for timerMinutes, while an edited field holds text; readNumber passes
   * both through idText before parsing.
   */
  content: AnyRecord
}

/**
 * The pair is ordered look first, then motion, as in ['spotlight', 'showstopper']. The zone is not
 * a parameter, so templates made here start in the default zone.
 */
const makeDesignerTemplate = (
  id: string,
  type: LiveElementType,
  name: string,
  [preset, motion]: [LiveElementPreset, LiveElementMotion],
  content: AnyRecord,
): DesignerTemplate => ({
  id,
  type,
  name,
  design: { preset, motion, zone: DEFAULT_LIVE_ELEMENT_ZONE },
  content,
})

/** What the designer offers to start from. Links are left empty: only the host knows them. */
export const DESIGNER_TEMPLATES: readonly DesignerTemplate[] = [
  makeDesignerTemplate('cta-offer', 'cta', text('Limited offer'), ['spotlight', 'showstopper'], {
    kicker: text('Today only'),
    headline: text('Get the Launch Toolkit'),
    tagline: text('Every template from this workshop'),
    price: '$47',
    wasPrice: '$97',
    buttonText: text('Get instant access'),
    buttonUrl: '',
    showTimer: true,
    timerMinutes: 30,
  }),
  makeDesignerTemplate('cta-call', 'cta', text('Book a call'), ['studio', 'lively'], {
    kicker: text('Free · 20 minutes'),
    headline: text('Book your free strategy call'),
    tagline: text('Leave with a launch plan built for your offer'),
    price: '',
    wasPrice: '',
    buttonText: text('Book my call'),
    buttonUrl: '',
    showTimer: false,
    timerMinutes: 15,
  }),
  makeDesignerTemplate('product-drop', 'product_showcase', text('Product drop'), ['studio', 'lively'], {
    products: [
      {
        id: 'prod_1',
        name: text('The Weekly Planner'),
        shortDescription: text('Printed 120-page workbook'),
        price: 39,
        currency: 'USD',
        imageUrl: '',
        ctaText: text('Buy now'),
        ctaUrl: '',
        inventory: 32,
      },
    ],
  }),
  makeDesignerTemplate('poll-audience', 'poll', text('Audience poll'), ['studio', 'lively'], {
    question: text('Where are you watching from?'),
    options: [text('North America'), text('Europe'), text('Asia Pacific'), text('Somewhere else')].map(
      (option) => ({ text: option }),
    ),
  }),
  makeDesignerTemplate('timer-break', 'timer', text('Break countdown'), ['studio', 'lively'], {
    label: text('Back in'),
    durationMinutes: 5,
    endLabel: text("We're back"),
  }),
  makeDesignerTemplate('talk-point', 'talking_point', text('Talking point'), ['editorial', 'lively'], {
    number: '03',
    kicker: text('Offers'),
    headline: text('Sell the outcome, not the hours'),
    tagline: text('Name the result your buyer wants in their words'),
  }),
  makeDesignerTemplate('lead-guide', 'lead_capture', text('Guide sign-up'), ['spotlight', 'lively'], {
    kicker: text('Free guide'),
    headline: text('Get the 30-day launch plan'),
    tagline: text('Lands in your inbox the moment we wrap'),
    buttonText: text('Send it'),
    successMessage: text("You're on the list"),
  }),
  makeDesignerTemplate('wheel-prizes', 'spin_wheel', text('Prize wheel'), ['studio', 'showstopper'], {
    kicker: text('Spin to win'),
    headline: text('Every spin wins something'),
    buttonText: text('Spin the wheel'),
    segments: [
      text('10% off'),
      text('Free shipping'),
      text('Bonus call'),
      text('25% off'),
      text('Swipe file'),
      text('Mystery gift'),
    ].map((label) => ({ label })),
  }),
]

/**
 * Without a type the whole list comes back as a new array. With 'cta' the result is the two
 * entries 'cta-offer' and 'cta-call', in the order of the list.
 */
export const designerTemplatesFor = (type?: LiveElementType): DesignerTemplate[] =>
  DESIGNER_TEMPLATES.filter((template) => !type || template.type === type)

/** A copy of a template in the host's language. */
export const localizeDesignerTemplate = (template: DesignerTemplate, t: Translate): DesignerTemplate => ({
  ...template,
  name: t(template.name),
  design: { ...template.design },
  content: localizeDesignedContent(template.content, t),
})
