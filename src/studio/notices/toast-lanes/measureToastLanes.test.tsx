/*
 * Places elements with made-up boxes on the page and checks the lane that the notes get between
 * the stage's top and bottom.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { hasLaneRoom } from '@/lib/toasts/toastPlacement'
import { measureToastLanes } from './measureToastLanes'

const WINDOW = { width: 1366, height: 768 }

// The lane is limited by the client width as well as by the stage. At a width of 0 its right end
// would be -12, and with no width left nothing could stand in its way.
beforeEach(() => {
  vi.spyOn(document.documentElement, 'clientWidth', 'get').mockReturnValue(WINDOW.width)
  vi.spyOn(document.documentElement, 'clientHeight', 'get').mockReturnValue(WINDOW.height)
})
afterEach(() => {
  document.body.replaceChildren()
  vi.restoreAllMocks()
})

/** Puts an element on the page that reaches over the middle of the window, from one height to another. */
function stand(html: string, top: number, bottom: number) {
  const holder = document.createElement('div')
  holder.innerHTML = html
  for (const element of holder.querySelectorAll('*'))
    element.getBoundingClientRect = () => new DOMRect(400, top, 600, bottom - top)
  document.body.append(...holder.childNodes)
  return document.body.lastElementChild as Element
}

const MENU = '<div data-radix-popper-content-wrapper></div>'
const DIALOG = '<div role="dialog" data-state="open" aria-labelledby="title"><h2 id="title"></h2></div>'

// The stage spans 56 to 680, so a free lane starts at 56 + 12 + 8 = 76. The first menu lies nearer
// the top and pushes the edge to 400 + 8; the second lies nearer the foot and lifts the floor to
// 420 - 8.
it.each([
  ['a menu of the top bar', MENU, [56, 400], { edge: 408, floor: 680 }],
  ['a menu of the toolbar', MENU, [420, 690], { edge: 76, floor: 412 }],
  ['the title of a dialog', DIALOG, [90, 130], { edge: 138, floor: 680 }],
  ['the title of a sheet at the foot', DIALOG, [500, 540], { edge: 76, floor: 680 }],
  [
    'a tooltip',
    '<div data-radix-popper-content-wrapper><i role="tooltip"></i></div>',
    [60, 90],
    { edge: 76 },
  ],
] as const)('lets toasts stand clear of %s', (_, html, [top, bottom], lane) => {
  const stage = stand('<main></main>', 56, 680)
  stand(html, top, bottom)
  expect(measureToastLanes(stage, { left: 0, right: 0 }).notes).toMatchObject(lane)
})

it('holds toasts back while a menu takes all their room', () => {
  const stage = stand('<main></main>', 56, 680)
  // The edge becomes 668, which leaves 12 of the 72 pixels needed, so the floor is set to the
  // edge.
  stand(MENU, 56, 660)
  expect(hasLaneRoom(measureToastLanes(stage, { left: 0, right: 0 }).notes)).toBe(false)
})
