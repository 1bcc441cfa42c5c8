/*
 * Supplies the boxes of a scene's canvas, either those stored with the scene or copies from a
 * fixed set of templates. For a stored scene, resolveSceneCanvas normalizes its own boxes first.
 * If none come out, the kind is inferred from the scene's name, type and layout, and that kind's
 * template is copied. The templates are shared module data, which is why callers get copies.
 */
import { firstField, recordOf, textOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { normalizeSceneCanvasItems, type SceneCanvasItem, sceneCanvasItem } from './sceneCanvas'

/** The canvases that a scene can start from. */
const SCENE_CANVAS_PRESETS = {
  panel: [
    sceneCanvasItem('host', 'camera', 'Host', [4, 6, 44, 38, 2], { role: 'host' }),
    sceneCanvasItem('guest-1', 'camera', 'Guest 1', [52, 6, 44, 38, 2], { role: 'speaker' }),
    sceneCanvasItem('guest-2', 'camera', 'Guest 2', [4, 56, 44, 38, 2], { role: 'speaker' }),
    sceneCanvasItem('guest-3', 'camera', 'Guest 3', [52, 56, 44, 38, 2], { role: 'speaker' }),
  ],
  fireside: [
    sceneCanvasItem('host', 'camera', 'Host', [4, 13, 44, 66, 2], { role: 'host' }),
    sceneCanvasItem('guest', 'camera', 'Guest', [52, 13, 44, 66, 2], { role: 'speaker' }),
  ],
  presentation: [
    sceneCanvasItem('slides', 'screen_share', 'Slides', [4, 6, 66, 78, 2]),
    sceneCanvasItem('host-pip', 'camera', 'Host PIP', [74, 10, 20, 32, 5], { role: 'host' }),
  ],
  qa: [
    sceneCanvasItem('host', 'camera', 'Host', [4, 7, 55, 72, 2], { role: 'host' }),
    sceneCanvasItem('question-card', 'qa', 'Question Card', [62, 18, 32, 46, 5], {
      text: 'Audience question',
    }),
    sceneCanvasItem('qa-lower-third', 'lower_third', 'Q&A Lower Third', [6, 70, 30, 8, 8], {
      text: 'Live Q&A',
    }),
  ],
  demo: [
    sceneCanvasItem('screen', 'screen_share', 'Screen Demo', [3, 5, 72, 82, 2]),
    sceneCanvasItem('host-pip', 'camera', 'Host PIP', [78, 8, 18, 30, 5], { role: 'host' }),
  ],
  interview: [
    sceneCanvasItem('host', 'camera', 'Host', [4, 9, 58, 72, 2], { role: 'host' }),
    sceneCanvasItem('guest', 'camera', 'Guest', [66, 17, 28, 48, 3], { role: 'speaker' }),
    sceneCanvasItem('guest-lower-third', 'lower_third', 'Guest Lower Third', [67, 57, 26, 8, 8], {
      text: 'Guest Name',
      title: text('Featured Expert'),
    }),
  ],
  'sales-offer': [
    sceneCanvasItem('host', 'camera', 'Host', [4, 8, 48, 66, 2], { role: 'host' }),
    sceneCanvasItem('offer-stack', 'text', 'Offer Stack', [56, 12, 36, 38, 5], { text: 'Offer + Bonuses' }),
    sceneCanvasItem('cta', 'cta', 'CTA', [59, 62, 30, 13, 8], { text: 'Claim Offer' }),
    sceneCanvasItem('lower-third', 'lower_third', 'Host Lower Third', [6, 70, 34, 9, 8], {
      text: 'Speaker Name',
      title: text('Offer Breakdown'),
    }),
  ],
  workshop: [
    sceneCanvasItem('slides', 'screen_share', 'Workshop Slides', [4, 7, 58, 64, 2]),
    sceneCanvasItem('host-pip', 'camera', 'Host PIP', [66, 9, 24, 32, 5], { role: 'host' }),
    sceneCanvasItem('prompt', 'text', 'Activity Prompt', [66, 49, 26, 17, 6], { text: 'Try this now' }),
    sceneCanvasItem('qa', 'qa', 'Workshop Q&A', [7, 75, 34, 12, 7], { text: 'Drop questions here' }),
  ],
  blank: [sceneCanvasItem('host', 'camera', 'Host', [18, 12, 64, 68, 2], { role: 'host' })],
  immersive: [
    sceneCanvasItem('seat-back-1', 'camera', 'Seat 1', [3, 6, 22, 22, 2], { role: 'speaker' }),
    sceneCanvasItem('seat-back-2', 'camera', 'Seat 2', [27, 6, 22, 22, 2], { role: 'speaker' }),
    sceneCanvasItem('seat-back-3', 'camera', 'Seat 3', [51, 6, 22, 22, 2], { role: 'speaker' }),
    sceneCanvasItem('seat-back-4', 'camera', 'Seat 4', [75, 6, 22, 22, 2], { role: 'speaker' }),
    sceneCanvasItem('seat-mid-1', 'camera', 'Seat 5', [3, 32, 30, 26, 3], { role: 'speaker' }),
    sceneCanvasItem('seat-mid-2', 'camera', 'Seat 6', [35, 32, 30, 26, 3], { role: 'speaker' }),
    sceneCanvasItem('seat-mid-3', 'camera', 'Seat 7', [67, 32, 30, 26, 3], { role: 'speaker' }),
    sceneCanvasItem('seat-front-1', 'camera', 'Seat 8', [3, 62, 46, 34, 4], { role: 'host' }),
    sceneCanvasItem('seat-front-2', 'camera', 'Seat 9', [51, 62, 46, 34, 4], { role: 'speaker' }),
  ],
} satisfies Record<string, SceneCanvasItem[]>

/**
 * Follows the preset keys. `satisfies` checks the boxes yet keeps the literal keys; a
 * Record<string, …> annotation would widen this to string, and the word table could then name a
 * template that does not exist.
 */
export type SceneKind = keyof typeof SCENE_CANVAS_PRESETS

/** Fresh copies of a template's boxes; the blank template's for an unknown name. */
export function sceneCanvasTemplate(kind: string): SceneCanvasItem[] {
  // Looks at own keys only. A name such as 'constructor' is inherited by every plain object, so an
  // `in` test would accept it and the map below would fail.
  const known = Object.hasOwn(SCENE_CANVAS_PRESETS, kind) ? (kind as SceneKind) : 'blank'
  // The copy is one level deep: setting a field of a returned box leaves the preset as it was.
  return SCENE_CANVAS_PRESETS[known].map((item) => ({ ...item }))
}

/**
 * The facts that a pattern may test. inferSceneKind has to supply each of them, as its Record type
 * demands.
 */
type SceneFact = 'name' | 'type' | 'preset' | 'main' | 'grid'

/** The words by which each kind is known, and where to look for them. The first kind that fits wins. */
const KIND_WORDS: [SceneKind, Partial<Record<SceneFact, RegExp>>][] = [
  ['demo', { name: /demo/, type: /demo/, preset: /screen/, main: /screen/ }],
  ['sales-offer', { name: /sales|offer/, type: /sales/ }],
  ['workshop', { name: /workshop/ }],
  ['presentation', { name: /presentation|teaching/, main: /slides/, preset: /pip/ }],
  ['qa', { name: /q&a|qa/, type: /qa/ }],
  ['interview', { name: /interview/ }],
  ['fireside', { name: /fireside/, preset: /dual/, main: /dual/ }],
  ['immersive', { name: /immersive/, grid: /auditorium/ }],
  ['panel', { name: /panel/, preset: /gallery/, main: /grid/ }],
]

/** The template that suits a scene, told from its name and layout. */
export function inferSceneKind(value: unknown): SceneKind {
  const scene = recordOf(value)
  // The later spread wins key by key: main 'grid' in layoutConfig gives way to main 'slides' in
  // layout_config, while keys found only in layoutConfig stay.
  const config = { ...recordOf(scene.layoutConfig), ...recordOf(scene.layout_config) }
  // Values stay unknown here and become text only when a pattern is tested. With `||`, an empty
  // layout_preset also falls through to layoutPreset.
  const facts: Record<SceneFact, unknown> = {
    name: scene.name,
    type: scene.type,
    preset: scene.layout_preset || scene.layoutPreset,
    main: config.main,
    grid: config.grid_style,
  }
  // The patterns are lower case and unanchored, so 'Product Demo' fits /demo/ once it is lowered.
  const fits = ([fact, words]: [string, RegExp]) => words.test(textOf(facts[fact as SceneFact]).toLowerCase())
  // One fitting sign is enough, and the order of the table settles ties: 'Sales demo' fits two
  // rows and becomes 'demo', which stands first. Reordering the rows changes such results.
  return KIND_WORDS.find(([, signs]) => Object.entries(signs).some(fits))?.[0] ?? 'blank'
}

/**
 * Both the id and the text must match, so a box whose text was changed to something else is kept.
 */
const isStarterPlaceholder = (item: SceneCanvasItem) =>
  ['topic-card', 'slide-title', 'step-label'].includes(item.id) &&
  ['Fireside Chat', 'Presentation Title', 'Live Demo'].includes(item.text)

/** The boxes to show for a scene: its own, or a template's when it has none. */
export function resolveSceneCanvas(scene: unknown): SceneCanvasItem[] {
  const stored = normalizeSceneCanvasItems(firstField(recordOf(scene), 'scene_canvas', 'sceneCanvas'))
  // Tested before placeholders are dropped, so a stored canvas of nothing but placeholders gives
  // an empty list, not a template.
  if (stored.length === 0) return sceneCanvasTemplate(inferSceneKind(scene))
  return stored.filter((item) => !isStarterPlaceholder(item))
}
