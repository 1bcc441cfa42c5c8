import { recordOf, textOf } from '@protocol/fields'

const DEFAULT_LAYOUT = 'gallery'

/** The layout for what fills the main area of a webinar scene. */
const SCENE_MAIN_TO_LAYOUT_PRESET: ReadonlyMap<string, string> = new Map([
  ['host_camera', 'solo'],
  ['slides', 'screen'],
  ['screen_share', 'screen'],
  ['grid', 'gallery'],
  ['dual', 'dual-horizontal'],
  ['background', 'solo'],
])

/** A scene's layout preset. A webinar scene that names none derives it from its main content. */
export function sceneLayoutPreset(scene: unknown, derivesFromMain = false): string {
  const { layout_preset, layoutPreset, layout_config, layoutConfig } = recordOf(scene)
  const main = derivesFromMain
    ? textOf(recordOf(layout_config).main) || textOf(recordOf(layoutConfig).main)
    : ''
  return (
    textOf(layout_preset) ||
    textOf(layoutPreset) ||
    SCENE_MAIN_TO_LAYOUT_PRESET.get(main) ||
    main ||
    DEFAULT_LAYOUT
  )
}

/** The scenes that the normalizer can read, by their order. */
export function normalizeSceneList<Scene extends { order: number }>(
  normalizeScene: (scene: unknown, isWebinar: boolean) => Scene | null,
  scenes: readonly unknown[] = [],
  isWebinar = false,
): Scene[] {
  return scenes
    .flatMap((scene) => normalizeScene(scene, isWebinar) ?? [])
    .sort((one, other) => one.order - other.order)
}
