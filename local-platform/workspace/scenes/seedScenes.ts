import { sceneCanvasTemplate } from '@/stage/rules/scenes/canvasTemplates'
import { buildSceneRecord } from '@/stage/rules/scenes/scene'
import { settleBody } from '../../ground/storage/spellings'
import type { Platform, Seed } from '../../platform'
import { entityKind } from '../entities/entityRules'

const OTHER_ACCOUNT_ID = 'f'.repeat(24)

const SCENES = [
  { name: 'Welcome', canvas: 'blank', layout: 'solo' },
  { name: 'Guest interview', canvas: 'interview', layout: 'dual-horizontal' },
  { name: 'Spring offer', canvas: 'sales-offer', layout: 'solo' },
  { name: 'Community panel', canvas: 'panel', layout: 'gallery', isForeign: true },
  { name: 'Workshop idea', canvas: 'workshop', layout: 'pip', isDraft: true },
]

/** Scenes for checks by hand: three of the account, one of another account, and a draft. */
export function seedScenes({ records }: Platform, { hostId, isForChecks }: Seed): void {
  if (!isForChecks) return
  for (const [order, { name, canvas, layout, isDraft, isForeign }] of SCENES.entries()) {
    const templateData = { layout_preset: layout, scene_canvas: sceneCanvasTemplate(canvas) }
    const scene = settleBody({ ...buildSceneRecord({ name, isDraft, templateData, order }) })
    const ownerId = isForeign ? OTHER_ACCOUNT_ID : hostId
    records.of(entityKind('scene-template')).create({ ...scene, ownerId, createdBy: ownerId })
  }
}
