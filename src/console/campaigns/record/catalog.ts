/*
 * Holds the fixed choices for campaigns (layouts, publish states, formats, types and starting
 * presets) and the lookups that turn a stored value into its entry or its words. Stored records
 * carry only the ids and values, so renaming one would cut existing campaigns off from their
 * entry, while labels can change freely. The lookups accept values that aren't listed, and the two
 * that return names fall back to a readable text.
 */
import { capitalize } from '@protocol/fields'
import { text } from '@/lib/language/text'

/** The layouts that a campaign's page can have. */
export const CAMPAIGN_LANDING_LAYOUTS = [
  {
    id: 'editorial_event',
    name: text('Editorial Event'),
    tone: text('Refined and story-led, like a magazine.'),
  },
  {
    id: 'classic_saas',
    name: text('Classic SaaS'),
    tone: text('Clear and trusted, with the form in sight.'),
  },
  { id: 'centered_big_promise', name: text('Big Promise'), tone: text('One bold claim, one button.') },
  {
    id: 'background_card',
    name: text('Background Card'),
    tone: text('Cinematic, with a card over your picture.'),
  },
  {
    id: 'agenda_first',
    name: text('Agenda First'),
    tone: text('Practical: what people will learn comes first.'),
  },
] as const

/**
 * Has to be the id of a listed layout: buildCampaignPayload saves it, without another check, in
 * place of any layout that findLayout doesn't know.
 */
export const DEFAULT_CAMPAIGN_LAYOUT = 'editorial_event'

/**
 * Undefined for an unknown id, which is no error: keepTemplate relies on it to notice templates
 * that the wizard doesn't offer.
 */
export const findLayout = (id: unknown) => CAMPAIGN_LANDING_LAYOUTS.find((layout) => layout.id === id)

/** The name of a layout, to be translated. */
export const layoutNameOf = (id: unknown): string => findLayout(id)?.name ?? text('Custom Layout')

/** Who can open a campaign's page. */
export const PUBLISH_STATES = [
  { value: 'draft', label: text('Draft'), description: text('Only you and your team can open this page.') },
  {
    value: 'scheduled',
    label: text('Published'),
    description: text('Anyone with the link can open this page.'),
  },
  { value: 'cancelled', label: text('Cancelled'), description: text('The page is closed to visitors.') },
] as const

/**
 * An empty status counts as a draft. Stored values such as "live" or "ended" have no entry and
 * give undefined, so callers need a fallback; campaignToFormState turns them into "scheduled"
 * before the wizard sees them.
 */
export const findPublishState = (status: string) =>
  PUBLISH_STATES.find(({ value }) => value === (status || 'draft'))

/**
 * Pairs of stored value and label, the shape that wordsOf searches. "evergreen" also matters
 * elsewhere: the campaign card never marks such a campaign as missed.
 */
export const CAMPAIGN_FORMATS = [
  ['live', text('Live')],
  ['evergreen', text('Evergreen (On-demand)')],
] as const

/**
 * The presets below use the same values as their type and id, so a changed value must be changed
 * there too.
 */
export const CAMPAIGN_TYPES = [
  ['webinar', text('Webinar')],
  ['workshop', text('Workshop')],
  ['product_launch', text('Product Launch')],
  ['training', text('Training')],
  ['demo', text('Demo')],
] as const

/** A format or a type in words, to be translated. */
export const wordsOf = (choices: readonly (readonly [string, string])[], value: string): string =>
  choices.find(([key]) => key === value)?.[1] ?? capitalize(value.replace('_', ' '))

/**
 * A starting point to choose: the upper fields describe it to the user, and `values` holds form
 * fields under the names that CampaignForm uses.
 */
export interface CampaignTypePreset {
  /**
   * The same as values.type, as preset() fills both from one argument. Two presets of one type
   * would therefore share an id.
   */
  id: string
  name: string
  badge: string
  description: string
  /**
   * Either true or left out; of the presets below, only the webinar has it.
   */
  isRecommended?: true
  /** The two texts are English sentences, translated when the preset is chosen. */
  values: { format: string; type: string; layout_type: string; cta_text: string; form_title: string }
}

/**
 * Fills the parts that follow a pattern; each entry spreads the result and adds its own wording.
 * preset('demo', 'classic_saas', …) gives the id and type "demo" with the format "live", and only
 * the training passes "evergreen". The layout is a plain string here, so the compiler doesn't
 * notice a misspelled one.
 */
const preset = (type: string, layout_type: string, cta_text: string, format = 'live') => ({
  id: type,
  values: { format, type, layout_type, cta_text, form_title: text('Reserve your spot') },
})

/** What a new campaign can start from. */
export const CAMPAIGN_TYPE_PRESETS: readonly CampaignTypePreset[] = [
  {
    ...preset('webinar', 'editorial_event', text('Register Now')),
    name: text('Live Webinar'),
    badge: text('Audience'),
    description: text('Teach a topic live and take questions.'),
    isRecommended: true,
  },
  {
    ...preset('product_launch', 'centered_big_promise', text('Save my seat')),
    name: text('Product Launch'),
    badge: text('Launch{#event}'),
    description: text('Build anticipation for one big reveal.'),
  },
  {
    ...preset('workshop', 'agenda_first', text('Join the workshop')),
    name: text('Workshop'),
    badge: text('Hands-on'),
    description: text('Work through an agenda with a smaller group.'),
  },
  {
    ...preset('training', 'background_card', text('Get access'), 'evergreen'),
    name: text('Evergreen Training'),
    badge: text('Always on'),
    description: text('Collect sign-ups for a training that keeps running.'),
  },
  {
    ...preset('demo', 'classic_saas', text('See the demo')),
    name: text('Product Demo'),
    badge: text('Sales'),
    description: text('Show your product to people who are deciding.'),
  },
]
