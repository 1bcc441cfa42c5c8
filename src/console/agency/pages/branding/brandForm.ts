/*
 * Converts a branding between its stored shape, with the colors nested, and the form's flat shape,
 * where each color is a field. Loading flattens it, the preview and the save nest the colors
 * again, and the fault check works on the flat form in between. Colors pass through the same
 * normalizing in each of these uses except loading, which keeps them as they come.
 */
import type { AgencyColors } from '@protocol/partners/agency'
import {
  AGENCY_FAULTS,
  type BrandFault,
  findCompanyFault,
  normalizeAgencyColor,
} from '@/lib/agency/agencyBrand'
import { text } from '@/lib/language/translate'
import type { AgencyBranding } from '../../records/agencyRecords'

/** A branding with each color as a field of its own, as typed. */
export type BrandForm = Omit<AgencyBranding, 'colors'> & AgencyColors

/**
 * The names must be color fields of the form. Their order also decides which bad color is reported
 * first.
 */
export const COLOR_ROWS = [
  { name: 'primary', label: text('Primary Color'), hint: text('Used for buttons, active nav, accents') },
  { name: 'accent', label: text('Accent Color'), hint: text('Used for success states') },
  { name: 'sidebarBg', label: text('Sidebar Color'), hint: text('Background color of the sidebar') },
] as const

export const brandFormOf = ({ colors, ...others }: AgencyBranding): BrandForm => ({ ...others, ...colors })

/**
 * Without fallbacks, a color that can't be normalized has nothing to replace it; the preview
 * passes defaults for that case.
 */
export const colorsOf = (form: BrandForm, fallbacks?: AgencyColors): AgencyColors => ({
  primary: normalizeAgencyColor(form.primary, fallbacks?.primary),
  accent: normalizeAgencyColor(form.accent, fallbacks?.accent),
  sidebarBg: normalizeAgencyColor(form.sidebarBg, fallbacks?.sidebarBg),
})

/**
 * Reports one fault at a time, or null when there is none.
 */
export function findBrandFault(form: BrandForm): BrandFault | null {
  const badColor = COLOR_ROWS.find(({ name }) => !normalizeAgencyColor(form[name]))
  // A company fault goes before a color fault. With a bad accent and a bad sidebarBg, accent is
  // named, being earlier in the rows.
  return findCompanyFault(form) ?? (badColor ? { field: badColor.name, message: AGENCY_FAULTS.colors } : null)
}

/** What a save sends for these fields. */
export const brandRequestOf = ({
  companyName,
  supportEmail,
  logoUrl,
  faviconUrl,
  fontFamily,
  ...colors
}: Partial<BrandForm>) => ({
  companyName: companyName?.trim(),
  supportEmail: supportEmail?.trim(),
  logoUrl: logoUrl?.trim(),
  faviconUrl: faviconUrl?.trim(),
  fontFamily,
  ...(Object.keys(colors).length > 0 && {
    colors: Object.fromEntries(
      Object.entries(colors).map(([name, color]) => [name, normalizeAgencyColor(color)]),
    ),
  }),
})
