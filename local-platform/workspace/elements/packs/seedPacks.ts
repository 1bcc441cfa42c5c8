/*
 * Stores each catalog pack as an overlay-pack record and each of its templates as an
 * overlay-template record, all with a null ownerId.
 */
import type { Platform, Seed } from '../../../platform'
import { entityKind } from '../../entities/entityRules'
import { PACKS, type Pack } from './packCatalog'

/**
 * Has no name, so each use must add one to make a full Pack.
 */
const EMPTY_PACK = {
  description: 'Nothing in it yet.',
  category: 'core',
  emoji: '📦',
  color: '#6b7280',
  templates: [],
}

/** Fills the marketplace. For checks it also gets an empty pack and an archived one. */
export function seedPacks({ records }: Platform, { isForChecks }: Seed): void {
  function add({ name, description, category, emoji, color, templates }: Pack, status = 'published') {
    const { id: packId } = records.of(entityKind('overlay-pack')).create({
      ownerId: null,
      name,
      description,
      category,
      status,
      iconEmoji: emoji,
      themeColors: { primary: color },
    })
    // The pack is created first because its templates need its id as packId.
    for (const [overlayType, templateName, defaultConfig] of templates)
      records
        .of(entityKind('overlay-template'))
        .create({ ownerId: null, packId, overlayType, name: templateName, defaultConfig })
  }
  for (const pack of PACKS) add(pack)
  // The packs below exist only in stores seeded for checks.
  if (!isForChecks) return
  add({ ...EMPTY_PACK, name: 'Blank Folder' })
  add({ ...EMPTY_PACK, name: 'Last Season' }, 'archived')
}
