/*
 * Turns a short table into stored scene templates, but only when the platform is seeded for
 * checks. Each row goes through the app's own canvas template and scene builders, so the seeded
 * records have the shape that those builders give.
 */
import { sceneCanvasTemplate } from '@/stage/rules/scenes/canvasTemplates'
import { buildSceneRecord } from '@/stage/rules/scenes/scene'
import { mergeSpellings } from '../../ground/storage/spellings'
import type { Platform, Seed } from '../../platform'
import { entityKind } from '../entities/entityRules'

const SCENES = [
  { name: 'Welcome', canvas: 'blank', layout: 'solo' },
  { name: 'Guest interview', canvas: 'interview', layout: 'dual-horizontal' },
  { name: 'Spring offer', canvas: 'sales-offer', layout: 'solo' },
  { name: 'Community panel', canvas: 'panel', layout: 'gallery', isOfPlatform: true },
  { name: 'Workshop idea', canvas: 'workshop', layout: 'pip', isDraft: true },
]

/** Scenes for checks by hand: three of the account, one that comes with the platform, and a draft. */
export function seedScenes({ records }: Platform, { hostId, isForChecks }: Seed): void {
  if (!isForChecks) return
  // The position in the table becomes the scene's order: "Welcome" gets 0 and "Workshop idea" gets
  // 4.
  for (const [order, { name, canvas, layout, isDraft, isOfPlatform }] of SCENES.entries()) {
    const templateData = { layout_preset: layout, scene_canvas: sceneCanvasTemplate(canvas) }
    const scene = mergeSpellings({ ...buildSceneRecord({ name, isDraft, templateData, order }) })
    // Null marks a scene of the platform, which is how scenesFamily recognizes one that any
    // account may bind overlays to.
    const ownerId = isOfPlatform ? null : hostId
    records.of(entityKind('scene-template')).create({ ...scene, ownerId, createdBy: ownerId })
  }
}
