import { expect, it } from 'vitest'
import {
  getLayoutConfig,
  resolveEffectiveLayoutConfig,
  STAGE_LAYOUT_CONFIGS,
  type StageActivity,
} from './layoutConfigs'
import { STAGE_LAYOUTS } from './layoutLibrary'
import { chooseLayoutDuringShare, layoutForShareState } from './shareLayouts'

it('can arrange every layout of the library', () => {
  expect(STAGE_LAYOUTS.filter(({ id }) => !STAGE_LAYOUT_CONFIGS.has(id))).toEqual([])
  expect(getLayoutConfig('dual-horizontal').split).toBe(true)
})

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
  expect(resolveEffectiveLayoutConfig(getLayoutConfig(requested), activity)).toBe(getLayoutConfig(drawn))
})

it('brings the earlier layout back after a share, whatever was chosen meanwhile', () => {
  const started = layoutForShareState('gallery', null, true)
  expect(started.selectedLayout).toBe('screen_thumbnails')
  const changed = layoutForShareState('screen_filmstrip', started.savedLayoutBeforeShare, true)
  expect(changed.selectedLayout).toBe('screen_filmstrip')
  expect(layoutForShareState(changed.selectedLayout, changed.savedLayoutBeforeShare, false)).toEqual({
    selectedLayout: 'gallery',
    savedLayoutBeforeShare: null,
  })
})

it.each([
  ['gallery', 'screen_filmstrip', 'screen_filmstrip', null],
  ['screen_share', 'screen_filmstrip', 'screen_share', 'screen_share'],
  ['gallery', 'focus', 'screen_thumbnails', 'screen_thumbnails'],
])(
  'keeps a share in view when %s is asked for in %s',
  (requestedLayout, currentLayout, selectedLayout, layoutToEmit) => {
    expect(
      chooseLayoutDuringShare({
        requestedLayout,
        currentLayout,
        screenShareActive: true,
        preserveActiveShare: true,
      }),
    ).toEqual({
      selectedLayout,
      layoutToEmit,
      savedLayoutBeforeShare: requestedLayout,
    })
  },
)
