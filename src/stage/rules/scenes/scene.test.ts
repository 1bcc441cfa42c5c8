/*
 * Checks how stored scene records are read and how new ones are built, for webinars and otherwise.
 */
import { expect, it } from 'vitest'
import { buildSceneRecord, normalizeScene } from './scene'

// A stored duration of 0 counts as a value: neither the other spelling's 9 nor the default 300
// replaces it. The last two rows read one record twice, and a webinar takes 2 from order_index
// where the library takes 7 from order.
it.each([
  [
    { _id: 'a', color: '', active_element_ids: 'x' },
    false,
    { id: 'a', color: '#6a1fbf', duration_sec: 300, active_element_ids: [] },
  ],
  [{ duration_sec: 0, durationSec: 9 }, false, { duration_sec: 0 }],
  [
    { layout_config: { main: 'slides' }, order_index: 2, order: 7 },
    true,
    { layoutId: 'screen', order: 2, order_index: 2 },
  ],
  [
    { layout_config: { main: 'slides' }, order_index: 2, order: 7 },
    false,
    { layoutId: 'gallery', order: 7, order_index: 7 },
  ],
])('reads %j (webinar: %s)', (record, isWebinar, scene) => {
  expect(normalizeScene(record, isWebinar)).toMatchObject(scene)
})

it("gives a new scene the fields of its store, and nothing of its template's identity", () => {
  expect(buildSceneRecord({ name: ' A ', isWebinar: true, order: 3 })).toMatchObject({
    name: ' A ',
    layout_preset: 'gallery',
    layout_config: { main: 'grid' },
    scene_canvas: [{ type: 'camera', role: 'host' }],
    is_active: false,
    order_index: 3,
  })
  const record = buildSceneRecord({ name: 'B', templateData: { id: 'qa', category: 'sales', type: 'qa' } })
  expect(record).toMatchObject({ type: 'qa', order: 0 })
  // Tests for the key itself, since these fields must be absent, not merely undefined.
  expect(['id', 'category', 'is_active'].filter((field) => field in record)).toEqual([])
})
