/*
 * Turns unknown data into a design block by building a new object from named fields, so other keys
 * of the input are not copied. Preset, motion and zone are chosen from the catalog's ids, each
 * with a fallback. Start time, kit and overrides are optional and get no key when absent.
 */
import { choiceOf, isRecord, numberOrNull, recordOf } from '@protocol/fields'
import { colorRule, fontRule, optionalTextRule, recordRule } from './fieldRules'
import {
  DEFAULT_LIVE_ELEMENT_ZONE,
  LIVE_ELEMENT_MOTIONS,
  LIVE_ELEMENT_STYLES,
  LIVE_ELEMENT_ZONES,
  type LiveElementMotion,
  type LiveElementPreset,
  type LiveElementZone,
} from './liveElementCatalog'
import {
  LIVE_ELEMENT_DESIGN_VERSION,
  type LiveElementDesign,
  type LiveElementKit,
  type LiveElementOverrides,
} from './liveElementDesign'

const readKit: (kit: unknown) => LiveElementKit = recordRule({
  id: optionalTextRule(64),
  name: optionalTextRule(80),
  primary: colorRule,
  accent: colorRule,
  font: fontRule,
})

const readOverrides: (overrides: unknown) => LiveElementOverrides = recordRule({
  primary: colorRule,
  accent: colorRule,
  background: colorRule,
  text: colorRule,
  muted: colorRule,
  button: colorRule,
  buttonText: colorRule,
  font: fontRule,
})

const idsOf = <Id>(choices: readonly { id: Id }[]) => choices.map(({ id }) => id)

/** A design block with only the fields it may have, each valid. */
export function validateLiveElementDesign(block: unknown): LiveElementDesign {
  const design = recordOf(block)
  // Compared with null below, not by truthiness, so a start of 0 would be kept; spreading `false`
  // adds no key.
  const startedAt = numberOrNull(design.startedAt)
  // Read ahead of the result because an empty reading drops the `overrides` key, whereas a kit
  // that is a record stays even if its reading is empty.
  const overrides = readOverrides(design.overrides)
  return {
    v: LIVE_ELEMENT_DESIGN_VERSION,
    preset: choiceOf<LiveElementPreset, 'studio'>(design.preset, idsOf(LIVE_ELEMENT_STYLES), 'studio'),
    motion: choiceOf<LiveElementMotion, 'lively'>(design.motion, idsOf(LIVE_ELEMENT_MOTIONS), 'lively'),
    zone: choiceOf<LiveElementZone, LiveElementZone>(
      design.zone,
      idsOf(LIVE_ELEMENT_ZONES),
      DEFAULT_LIVE_ELEMENT_ZONE,
    ),
    ...(startedAt !== null && { startedAt }),
    ...(isRecord(design.kit) && { kit: readKit(design.kit) }),
    ...(Object.keys(overrides).length > 0 && { overrides }),
  }
}
