/*
 * Switches the live scene and applies brand kits. Each action first looks for an approved target
 * and finds the record by id; without one it matches the spoken name against the studio's list.
 * The looks do that name matching ahead of time and pin the id, so that a later rename or a
 * similar name can't change what was approved. A scene switch is confirmed by watching the
 * studio's `sceneId`, while a brand kit relies on the outcome of the call itself.
 */
import { textOf } from '@protocol/fields'
import { matchOxaName } from '@protocol/oxa/spokenNames'
import type { OxaActionResult } from '@protocol/oxa/tools'
import { text } from '@/lib/language/text'
import {
  approvedTargets,
  idOfRecord,
  oxaActionFailed as failed,
  oxaActionFailedLine,
  oxaActionOkLine,
  type OxaHandlers,
  type OxaToolContext,
  pinOxaTarget,
  settleOxaOutcome,
  waitForCondition,
} from '../outcomes'
import type { NamedRecord } from '../StudioCapabilities'

/**
 * How long, 3 seconds, a scene may take to show up as the live one before the switch is reported
 * as failed.
 */
const SCENE_WAIT_MS = 3_000

/**
 * Records without a name are left out, so the list in a reply has no empty places between commas.
 */
const namesOf = (records: readonly NamedRecord[]) =>
  records
    .map(({ name }) => name)
    .filter(Boolean)
    .join(', ')

const withId = (records: readonly NamedRecord[], id: string | undefined) =>
  records.find((record) => idOfRecord(record) === id)

async function switchScene(context: OxaToolContext, scene: NamedRecord): Promise<OxaActionResult> {
  const id = idOfRecord(scene)
  const vars = { scene: scene.name ?? '' }
  // Reads `sceneId` through the context on each call, since a value taken once would never change
  // during the wait.
  const isLive = () => context.studio.sceneId === id
  if (isLive()) return oxaActionOkLine(text('"{scene}" is already the live scene.'), vars)
  // The result of the call isn't used; the wait below decides whether the switch worked.
  await context.studio.applyScene(id, scene)
  return (await waitForCondition(isLive, SCENE_WAIT_MS))
    ? oxaActionOkLine(text('Switched to the "{scene}" scene.'), vars)
    : oxaActionFailedLine(text('The "{scene}" scene didn\'t switch on.'), vars)
}

const applyKit = ({ studio }: OxaToolContext, kit: NamedRecord) =>
  settleOxaOutcome(studio.applyBrandKit(kit), {
    text: text('Applied the "{kit}" brand kit to the room.'),
    vars: { kit: kit.name ?? '' },
  })

/** Scenes and brand kits, by the id that was approved or by a spoken name. */
export const SCENE_ACTIONS: OxaHandlers = {
  switch_scene(context, args) {
    const { scenes } = context.studio
    const targets = approvedTargets(args)
    // An approved id that is gone ends in a failure, even if a scene of the spoken name exists.
    // This is tested before the empty list, so a room whose scenes were all deleted still gives
    // the answer about the approved scene.
    if (targets) {
      const scene = withId(scenes, targets[0])
      if (scene) return switchScene(context, scene)
      return failed(text("That scene isn't saved in this room anymore, so I left it."))
    }
    if (scenes.length === 0) return failed(text("This room doesn't have any saved scenes."))
    const spoken = textOf(args.scene)
    const { item, error } = matchOxaName(scenes, spoken)
    if (item) return switchScene(context, item)
    // `error` takes precedence, as when several scenes fit: `big` gives "Which one: The "Big"
    // Reveal, Big Finale?" and not the full list.
    return failed(error ?? `There's no scene called "${spoken}". The scenes are: ${namesOf(scenes)}.`)
  },

  apply_brand_kit(context, args) {
    const { brandKits } = context.studio
    const targets = approvedTargets(args)
    // Follows the same rule as scenes: once an id was approved, the spoken name no longer counts.
    if (targets) {
      const kit = withId(brandKits, targets[0])
      if (kit) return applyKit(context, kit)
      return failed(text("That brand kit isn't on this account anymore, so I left it."))
    }
    if (brandKits.length === 0) return failed(text("This account doesn't have any brand kits yet."))
    const spoken = textOf(args.brand_kit)
    const { item, error } = matchOxaName(brandKits, spoken)
    if (item) return applyKit(context, item)
    return failed(error ?? `There's no brand kit called "${spoken}". The kits are: ${namesOf(brandKits)}.`)
  },
}

export const SCENE_LOOKS: OxaHandlers = {
  switch_scene({ studio }, { scene }) {
    const { item, error } = matchOxaName(studio.scenes, textOf(scene))
    // The name is there for the person who approves, the id for the action that follows.
    if (item) return pinOxaTarget({ scene: item.name }, idOfRecord(item))
    return failed(error ?? `There's no scene called "${textOf(scene)}".`)
  },

  apply_brand_kit({ studio }, { brand_kit: spoken }) {
    const { item, error } = matchOxaName(studio.brandKits, textOf(spoken))
    if (item) return pinOxaTarget({ brand_kit: item.name }, idOfRecord(item))
    return failed(error ?? `There's no brand kit called "${textOf(spoken)}".`)
  },
}
