/*
 * Writes sample brand kits for the host straight into the store when the seed is meant for checks,
 * and nothing otherwise.
 */
import { mergeSpellings } from '../../ground/storage/spellings'
import type { Platform, Seed } from '../../platform'
import { entityKind } from '../entities/entityRules'

const LOGO = '/halvo-mark.svg'

/**
 * None of these is marked as the default, so a room without a kit of its own gets none of them.
 * The repeated name is deliberate: kits have to be told apart by id, not by name.
 */
const KITS = [
  {
    name: 'Lumen Labs',
    description: 'Our house colors for webinars and customer calls.',
    colors: {
      primary: '#4f46e5',
      accent: '#2dd4bf',
      background: '#0a1024',
      text: '#f8fafc',
      secondary_text: '#9fabc4',
    },
    fonts: { heading: 'Poppins', body: 'Inter', caption: 'Inter' },
    logos: { main_logo_url: LOGO, light_bg_logo_url: LOGO, square_logo_url: LOGO, watermark_url: LOGO },
  },
  { name: 'Summer launch', colors: { primary: '#e11d48', accent: '#f59e0b' } },
  {
    name: 'Summer launch',
    description: 'The cooler variant.',
    colors: { primary: '#0e7490', accent: '#fb923c' },
  },
  { name: 'Partner event' },
]

/** Kits for checks by hand: a complete one, two of one name, and one with a name alone. */
export function seedBrandKits({ records }: Platform, { hostId, isForChecks }: Seed): void {
  for (const kit of isForChecks ? KITS : [])
    records.of(entityKind('brand-kit')).create({ ...mergeSpellings(kit), ownerId: hostId, createdBy: hostId })
}
