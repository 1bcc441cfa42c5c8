/*
 * Plays touches, scrolls and browser clicks on a small page and records which elements receive a
 * click. Fake timers stand in for the waiting time in which a browser's own click may still
 * arrive. Each test gets a fresh page and an empty record, but the fix is installed once for all
 * of them, so time has to run out after each test before the next begins.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { installTouchTapFix } from './touchTapFix'

installTouchTapFix()

let clicks: string[] = []
/**
 * Elements without an id, such as the root element, are recorded as "page".
 */
const countClick = (event: Event) => clicks.push((event.target as Element).id || 'page')

beforeEach(() => {
  vi.useFakeTimers()
  clicks = []
  document.body.innerHTML = `
    <button id="plain"><span id="label">Go</span></button>
    <button id="menu" aria-haspopup="menu">More</button>
    <button id="off" aria-disabled="true">Off</button>
    <button id="switch" role="switch" aria-checked="false">Light</button>
    <div class="overflow-y-auto"><button id="listed">Row</button></div>
    <div data-halvo-touch-tap="self"><button id="self">Own</button></div>
    <input id="field" />`
  // The simulated page has no layout and would report empty boxes, so every element gets the same
  // box of 100 by 40.
  vi.spyOn(HTMLElement.prototype, 'getBoundingClientRect').mockReturnValue(new DOMRect(0, 0, 100, 40))
  document.addEventListener('click', countClick)
})

afterEach(() => {
  // Lets guards and the pause after a scroll run out.
  vi.advanceTimersByTime(5000)
  document.removeEventListener('click', countClick)
  document.body.style.pointerEvents = ''
  vi.useRealTimers()
})

const find = (id: string) => document.getElementById(id) as HTMLElement

function touch(type: string, target: Element, x = 10, y = 10) {
  const where = { clientX: x, clientY: y, bubbles: true, cancelable: true }
  target.dispatchEvent(
    new PointerEvent(type, { ...where, pointerType: 'touch', isPrimary: true, pointerId: 1 }),
  )
}

function tap(target: Element, liftX = 10) {
  touch('pointerdown', target)
  touch('pointermove', target, liftX)
  touch('pointerup', target, liftX)
}

/**
 * `detail` is the click count: 1 for a pointer's click, 0 for one from the keyboard or a script.
 */
function browserClick(target: Element, x = 10, detail = 1) {
  target.dispatchEvent(
    new MouseEvent('click', { clientX: x, clientY: 10, detail, bubbles: true, cancelable: true }),
  )
}

test('a tap whose click never comes gets exactly one', () => {
  // The touch lands on the span, yet the click that is made up for it goes to the button around
  // it. The browser's late click is then swallowed once, and the one after it counts again.
  tap(find('label'))
  vi.advanceTimersByTime(40)
  expect(clicks).toEqual([])
  vi.advanceTimersByTime(200)
  expect(clicks).toEqual(['plain'])
  browserClick(find('label'))
  expect(clicks).toEqual(['plain'])
  browserClick(find('label'))
  expect(clicks).toEqual(['plain', 'label'])
})

test("the browser's own click is enough", () => {
  tap(find('plain'))
  browserClick(find('plain'))
  vi.advanceTimersByTime(1000)
  expect(clicks).toEqual(['plain'])
})

test('a switch that has already changed is not pressed again', () => {
  tap(find('switch'))
  find('switch').setAttribute('aria-checked', 'true')
  vi.advanceTimersByTime(1000)
  expect(clicks).toEqual([])
})

// A finger may stray 15 px on a plain button but not 25; inside a scroller, 15 px already makes it
// no tap.
test.each([
  ['plain', 25, []],
  ['plain', 15, ['plain']],
  ['listed', 15, []],
])('%s, moved by %i px more than the press', (id, distance, expected) => {
  tap(find(id), 10 + distance)
  vi.advanceTimersByTime(500)
  expect(clicks).toEqual(expected)
  // The late click lands on another element 20 px further on and is still swallowed; with a
  // `detail` of 0 the same click passes.
  browserClick(find('field'), 10 + distance + 20)
  expect(clicks).toEqual(expected)
  browserClick(find('field'), 10 + distance + 20, 0)
  expect(clicks).toEqual([...expected, 'field'])
})

// `findTapControl` gives null for all four: a menu trigger, a disabled button, a button within a
// self-tapping area, and an input, which is no control in its list.
test.each(['menu', 'off', 'self', 'field'])('%s handles its taps itself', (id) => {
  tap(find(id))
  vi.advanceTimersByTime(1000)
  expect(clicks).toEqual([])
})

test('a press that only stops a scroll is no tap', () => {
  document.dispatchEvent(new Event('scroll'))
  vi.advanceTimersByTime(100)
  tap(find('plain'))
  vi.advanceTimersByTime(1000)
  expect(clicks).toEqual([])
})

test('a tap beside an open dialog reaches the page, which closes it', () => {
  // The first tap comes without a dialog and must add nothing, so the single "page" at the end
  // belongs to the second.
  tap(document.body)
  vi.advanceTimersByTime(1000)
  document.body.style.pointerEvents = 'none'
  tap(document.documentElement)
  vi.advanceTimersByTime(1000)
  expect(clicks).toEqual(['page'])
})
