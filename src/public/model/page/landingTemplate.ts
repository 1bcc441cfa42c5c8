/*
 * Picks the template and the two brand colors for an event's landing page from the event's own
 * fields and its nested settings, with constants as the last resort. The precedence differs: for
 * the template the settings come before the event's layout_type, for the colors the event's fields
 * come before the settings.
 */
import { firstText } from '@protocol/fields'
import { fieldsOf, type EventLike } from '../eventFields'

/**
 * The type below is derived from this list, so a new id belongs here first.
 */
const LANDING_TEMPLATE_IDS = [
  'standard',
  'classic_saas',
  'centered_big_promise',
  'background_card',
  'agenda_first',
  'evergreen_on_demand',
  'editorial_event',
] as const

export type LandingTemplateId = (typeof LANDING_TEMPLATE_IDS)[number]

const DEFAULT_LANDING_TEMPLATE: LandingTemplateId = 'standard'
export const DEFAULT_BRAND_PRIMARY = '#6a1fbf'
export const DEFAULT_BRAND_ACCENT = '#00c853'

/** The template that draws an event's page. Event landing pages have none of the "standard" kind. */
export function resolveLandingTemplate(event: EventLike, { allowStandard = true } = {}): LandingTemplateId {
  const fields = fieldsOf(event)
  const settings = fieldsOf(fields.settings as EventLike)
  const wishes = [settings.preferred_layout_type, settings.preferredLayoutType, fields.layout_type]
  // An unknown id is skipped and doesn't end the search: preferred_layout_type "unheard_of" with
  // layout_type "agenda_first" gives "agenda_first".
  const chosen = wishes
    .map((wish) => LANDING_TEMPLATE_IDS.find((id) => id === wish))
    .find((id) => id !== undefined)
  return chosen === 'standard' && !allowStandard ? 'classic_saas' : (chosen ?? DEFAULT_LANDING_TEMPLATE)
}

/** The two colors of an event's page. */
export function landingBrandColors(event: EventLike): { primary: string; accent: string } {
  const fields = fieldsOf(event)
  const settings = fieldsOf(fields.settings as EventLike)
  return {
    primary:
      firstText(fields, 'brand_primary_color', 'primary_color') ||
      firstText(settings, 'brand_primary_color', 'primaryColor') ||
      DEFAULT_BRAND_PRIMARY,
    accent:
      firstText(fields, 'brand_accent_color', 'accent_color') ||
      firstText(settings, 'brand_accent_color', 'accentColor') ||
      DEFAULT_BRAND_ACCENT,
  }
}
