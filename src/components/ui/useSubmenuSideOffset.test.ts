/*
 * Checks `submenuSpareRoom` at a root font size of 16, where the 8rem a sub-menu needs are 128 px.
 */
import { expect, it } from 'vitest'
import { submenuSpareRoom } from './useSubmenuSideOffset'

const viewport = { left: 0, width: 400 }

// First case: 400 - 100 - 8 = 292, less 128 is 164. Last case: the visible part ends at 200 + 200
// = 400, so 100 - 128 = -28.
it.each([
  { name: 'room on the right', trigger: { left: 0, right: 100 }, viewport, padding: 8, spare: 164 },
  { name: 'room on the left', trigger: { left: 300, right: 400 }, viewport, padding: 8, spare: 164 },
  { name: 'too little on both sides', trigger: { left: 0, right: 300 }, viewport, padding: 8, spare: -36 },
  {
    name: 'a zoomed page that shows only its right part',
    trigger: { left: 200, right: 300 },
    viewport: { left: 200, width: 200 },
    padding: { right: 0 },
    spare: -28,
  },
])('a sub-menu knows the width it has beside its trigger: $name', ({ trigger, viewport, padding, spare }) => {
  expect(submenuSpareRoom(trigger, viewport, padding, 16)).toBe(spare)
})
