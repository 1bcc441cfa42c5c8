import {
  type AnyRecord,
  firstField,
  idText,
  isRecord,
  listOf,
  numberOf,
  recordOf,
  textOf,
} from '@protocol/fields'
import { readTransitionStyle, type SceneTransitionStyle } from '@protocol/room/sceneTransitions'
import { sceneLayoutPreset } from '@/lib/studio/sceneLayouts'
import { resolveSceneCanvas, sceneCanvasTemplate } from './canvasTemplates'
import { normalizeSceneCanvasItems, type SceneCanvasItem } from './sceneCanvas'

export const DEFAULT_SCENE_COLOR = '#6a1fbf'
const DEFAULT_SCENE_SECONDS = 300
const DEFAULT_TRANSITION_SECONDS = 10

/** When a scene moves on by itself, and to which. */
export interface SceneTransitionRule {
  enabled: boolean
  /** "time", or the end of an element: "video_end", "poll_end", "timer_end", "presentation_end". */
  trigger_type: string
  trigger_data: { duration_seconds?: number; element_id?: string }
  next_scene_id: string
  transition_style: SceneTransitionStyle
}

/** What is stored of a scene, in a webinar's list and in the library alike. */
export interface SceneFields {
  name: string
  description: string
  type: string
  /** The planned length; it starts no timer. */
  duration_sec: number
  group: string
  color: string
  layout_preset: string
  layout_config: AnyRecord
  sources_config: AnyRecord
  thumbnail_url: string
  background_url: string
  scene_canvas: SceneCanvasItem[]
  active_element_ids: string[]
  active_overlay_ids: string[]
  scheduled_transition: SceneTransitionRule | null
  is_draft: boolean
}

/** A saved arrangement of the stage. */
export interface Scene extends SceneFields {
  id: string
  layoutId: string
  /** Set for the scene that the webinar showed last. */
  is_active: boolean
  order: number
  order_index: number
  sessionKind: 'webinar' | 'studio'
}

/** A stored rule; what it lacks is as in a new one. */
export function readTransitionRule(value: unknown): SceneTransitionRule {
  const rule = recordOf(value)
  const { duration_seconds, element_id } = recordOf(rule.trigger_data)
  const trigger_type = textOf(rule.trigger_type) || 'time'
  return {
    enabled: rule.enabled === true,
    trigger_type,
    trigger_data:
      trigger_type === 'time'
        ? { duration_seconds: numberOf(duration_seconds) || undefined }
        : { element_id: idText(element_id) || undefined },
    next_scene_id: idText(rule.next_scene_id),
    transition_style: readTransitionStyle(rule.transition_style),
  }
}

/** How long a timed rule waits. */
export const transitionSeconds = ({ trigger_data: { duration_seconds = 0 } }: SceneTransitionRule) =>
  duration_seconds > 0 ? duration_seconds : DEFAULT_TRANSITION_SECONDS

const idsOf = (value: unknown) => listOf(value).map(idText).filter(Boolean)

function readCommonFields(scene: AnyRecord) {
  return {
    description: textOf(scene.description),
    duration_sec: numberOf(firstField(scene, 'duration_sec', 'durationSec'), DEFAULT_SCENE_SECONDS),
    group: textOf(scene.group),
    color: textOf(scene.color) || DEFAULT_SCENE_COLOR,
    sources_config: recordOf(scene.sources_config),
    thumbnail_url: textOf(scene.thumbnail_url) || textOf(scene.thumbnailUrl),
    background_url: textOf(scene.background_url) || textOf(scene.backgroundUrl),
    active_element_ids: idsOf(scene.active_element_ids),
    active_overlay_ids: idsOf(scene.active_overlay_ids),
    scheduled_transition: isRecord(scene.scheduled_transition)
      ? readTransitionRule(scene.scheduled_transition)
      : null,
  }
}

/** The scene of a stored record, in either spelling; null for no record. */
export function normalizeScene(record: unknown, isWebinar = false): Scene | null {
  if (!isRecord(record)) return null
  const layout = sceneLayoutPreset(record, isWebinar)
  const orderFields = isWebinar
    ? ['order_index', 'orderIndex', 'order']
    : ['order', 'order_index', 'orderIndex']
  const order = numberOf(firstField(record, ...orderFields))
  return {
    ...readCommonFields(record),
    id: idText(firstField(record, 'id', '_id')),
    name: textOf(record.name),
    type: textOf(record.type),
    layout_preset: layout,
    layoutId: layout,
    layout_config: recordOf(record.layout_config),
    scene_canvas: resolveSceneCanvas(record),
    is_draft: !!record.is_draft,
    is_active: !!record.is_active,
    order,
    order_index: order,
    sessionKind: isWebinar ? 'webinar' : 'studio',
  }
}

/** What a new scene is made from. */
export interface NewScene {
  name: string
  isDraft?: boolean
  /** A starter or the scene of a pack. */
  templateData?: object
}

/** The record of a new scene. Whoever stores it for a webinar adds `webinar_id`. */
export function buildSceneRecord({
  name,
  isDraft = false,
  templateData,
  isWebinar = false,
  order = 0,
}: NewScene & { isWebinar?: boolean; order?: number }) {
  const template = recordOf(templateData)
  const canvas = firstField(template, 'scene_canvas', 'sceneCanvas') ?? sceneCanvasTemplate('blank')
  const fields: SceneFields = {
    ...readCommonFields(template),
    name,
    type: textOf(template.type) || 'teaching',
    layout_preset: sceneLayoutPreset(template),
    layout_config: recordOf(template.layout_config ?? (isWebinar && { main: 'grid' })),
    scene_canvas: normalizeSceneCanvasItems(canvas),
    is_draft: isDraft,
  }
  return isWebinar ? { ...fields, is_active: false, order_index: order } : { ...fields, order }
}
