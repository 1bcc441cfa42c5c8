/*
 * Checks that the library's layouts can be arranged, and that activity on the stage can replace
 * the requested layout.
 */
import { expect, it } from 'vitest'
import {
  getLayoutConfig,
  resolveEffectiveLayoutConfig,
  STAGE_LAYOUT_CONFIGS,
  type StageActivity,
} from './layoutConfigs'
import { STAGE_LAYOUTS } from './layoutLibrary'

it('can arrange every layout of the library', () => {
  expect(STAGE_LAYOUTS.filter(({ id }) => !STAGE_LAYOUT_CONFIGS.has(id))).toEqual([])
  expect(getLayoutConfig('dual-horizontal').split).toBe(true)
})

// The spotlight rows pin rounding down and a cap: 2.7 gives two places, 9 gives four.
it.each<[string, StageActivity, string]>([
  ['gallery', { spotlightCount: 1 }, 'stage_host'],
  ['gallery', { spotlightCount: 2.7 }, 'spotlight_2'],
  ['gallery', { spotlightCount: 9 }, 'spotlight_4'],
  ['gallery', { spotlightCount: 3, whiteboardActive: true }, 'stage_host'],
  ['gallery', { pinnedActive: true }, 'stage_host'],
  ['gallery', { pinnedActive: true, shareActive: true }, 'gallery'],
  ['content_focus', { spotlightCount: 1, shareActive: true }, 'content_focus'],
  ['content_focus', {}, 'gallery'],
])('%s with %o is drawn as %s', (requested, activity, drawn) => {
  // Compares by identity, so the resolver must return the shared config itself, not an equal copy.
  expect(resolveEffectiveLayoutConfig(getLayoutConfig(requested), activity)).toBe(getLayoutConfig(drawn))
})
