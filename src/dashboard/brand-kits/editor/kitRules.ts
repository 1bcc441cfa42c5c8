import { type AnyRecord, firstText, recordOf } from '@protocol/fields'
import { initialsOf } from '@/lib/initials'
import { text, type Translate } from '@/lib/language/translate'
import { contrastRatio, READABLE } from '@/lib/look/hexColors'
import { type BrandKit, SYSTEM_COLOR_KEYS } from '@/stage/rules/branding/brandKit'

const BRAND_KIT_NAME_MAX = 50
const BRAND_KIT_DESCRIPTION_MAX = 500

/** A color as "#" and six digits; null when the text is not a color. */
export function readTypedColor(value: string): string | null {
  const color = value.trim()
  if (/^#?[\da-f]{6}$/i.test(color)) return `#${color.slice(-6)}`
  return /^#[\da-f]{3}$/i.test(color) ? color.replaceAll(/[\da-f]/gi, '$&$&') : null
}

/** The contrast of text on its background, with one decimal, when it is too low; else nothing. */
export function lowContrastOf(color: string, background: string): string | undefined {
  const [one, other] = [readTypedColor(color), readTypedColor(background)]
  const ratio = one && other ? contrastRatio(one, other) : Infinity
  return ratio < READABLE ? ratio.toFixed(1) : undefined
}

function nameFaultOf(name: string): string {
  if (name.length < 2) return text('Brand kit name must be at least 2 characters.')
  if (name.length > BRAND_KIT_NAME_MAX) return text('Brand kit name cannot exceed 50 characters.')
  return /^(.)\1{4,}$/su.test(name) ? text('Please pick a real name - avoid repeated characters.') : ''
}

/** What is wrong with a kit, in sentences to be translated. It can be saved while `blocker` is empty. */
export function checkBrandKit({ name, description, colors }: BrandKit) {
  const nameFault = nameFaultOf(name.trim())
  const descriptionFault =
    description.length > BRAND_KIT_DESCRIPTION_MAX ? text('Description cannot exceed 500 characters.') : ''
  const colorFault = [colors.primary, colors.accent, colors.background, colors.text].every(readTypedColor)
    ? ''
    : text('Choose valid primary, accent, background, and text colors to continue.')
  const blocker = name.trim() ? nameFault || descriptionFault || colorFault : text('Add a name to continue.')
  return { nameFault: name.trim() && nameFault, descriptionFault, blocker }
}

/** The value at a path such as "overlay_defaults.ticker.position". */
export const valueAt = (kit: BrandKit, path: string): unknown =>
  path.split('.').reduce<unknown>((group, key) => recordOf(group)[key], kit)

function setAt(group: unknown, [key = '', ...rest]: string[], value: unknown): AnyRecord {
  const fields = recordOf(group)
  return { ...fields, [key]: rest.length > 0 ? setAt(fields[key], rest, value) : value }
}

/** A copy of the kit with one value changed. A system color that is set by hand is no longer automatic. */
export function withValue(kit: BrandKit, path: string, value: unknown): BrandKit {
  const changed = setAt(kit, path.split('.'), value)
  const systemColor = SYSTEM_COLOR_KEYS.find((key) => path === `colors.${key}`)
  return (systemColor
    ? setAt(changed, ['system_color_auto_flags', systemColor], false)
    : changed) as unknown as BrandKit
}

/** Adds a missing "#": people may leave it out, but browsers need it. */
export const paintable = (color: string): string =>
  /^\s*[\da-f]{6}\s*$/i.test(color) ? `#${color.trim()}` : color

/** The kit as it is stored. */
export const payloadOf = (kit: BrandKit): BrandKit => ({
  ...kit,
  name: kit.name.trim(),
  colors: Object.fromEntries(
    Object.entries(kit.colors).map(([key, color]) => [key, paintable(color)]),
  ) as BrandKit['colors'],
})

/** Whom the previews show. */
export function previewIdentity(t: Translate, user: unknown, account: unknown) {
  const read = (record: unknown, ...fields: string[]) => firstText(record, ...fields)
  const company = read(account, 'company_name', 'companyName')
  const name = read(user, 'name', 'full_name', 'username') || t('Your Name')
  const role = read(user, 'title') || company || t('Your Role')
  const org = company || read(account, 'name') || role
  return { name, role, org, initials: initialsOf(name) }
}

export type PreviewIdentity = ReturnType<typeof previewIdentity>
