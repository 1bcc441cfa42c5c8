/*
 * Checks that stored boxes are made valid, that a scene's kind is found, and when a template steps
 * in.
 */
import { expect, it } from 'vitest'
import { inferSceneKind, resolveSceneCanvas } from './canvasTemplates'
import { normalizeSceneCanvasItems } from './sceneCanvas'

// A box 30 wide can start at 70 at most, so 90 becomes 70. A width that is no number falls to the
// smallest side, and a null `z` counts as 0.
it('keeps any stored box inside the stage', () => {
  expect(
    normalizeSceneCanvasItems([{ left: 90, top: 5, width: 30, height: 10 }, { w: 'wide', z: null }, null]),
  ).toMatchObject([
    { x: 70, y: 5, w: 30, h: 10 },
    { w: 4, z: 0 },
    { id: 'item-2', type: 'text', label: 'Item 3', z: 3 },
  ])
})

it.each([
  [{ name: 'Sales Demo' }, 'demo'],
  [{ name: 'Team Q&A' }, 'qa'],
  [{ layoutPreset: 'dual-horizontal' }, 'fireside'],
  [{ layout_config: { grid_style: 'Auditorium' } }, 'immersive'],
  [null, 'blank'],
])('%o is a scene of the kind %s', (scene, kind) => expect(inferSceneKind(scene)).toBe(kind))

// A stored list rules out the template even if none of its boxes is kept.
it('uses a template only for a scene that never had boxes', () => {
  expect(resolveSceneCanvas({ name: 'Panel' })).toHaveLength(4)
  expect(
    resolveSceneCanvas({ name: 'Panel', scene_canvas: [{ id: 'topic-card', text: 'Fireside Chat' }] }),
  ).toEqual([])
})
