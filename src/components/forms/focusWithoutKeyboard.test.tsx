/*
 * Checks where the focus goes on a device with a coarse pointer: to the surroundings of a text
 * field, but to a button itself.
 */
import { expect, it, vi } from 'vitest'
import { focusWithoutKeyboard } from './focusWithoutKeyboard'

const laidOut = (element: HTMLElement) => {
  // An element without client rects counts as unreachable and is refused, so the test supplies
  // one.
  element.getClientRects = () => [{}] as unknown as DOMRectList
  return element
}

it('keeps the keyboard of a touch device closed, and leaves no trace of it', () => {
  vi.stubGlobal('matchMedia', (query: string) => ({ matches: query.includes('coarse') }))
  document.body.innerHTML = '<div id="around"><input type="tel"></div><button>Send</button>'
  const field = laidOut(document.querySelector('input')!)
  const button = laidOut(document.querySelector('button')!)
  const around = document.getElementById('around')!

  expect(focusWithoutKeyboard(field)).toBe(true)
  expect(document.activeElement).toBe(around)
  expect(focusWithoutKeyboard(button)).toBe(true)
  expect(document.activeElement).toBe(button)
  // Moving on to the button blurred the container, and its one-time listener removed the borrowed
  // `tabindex`.
  expect(around.hasAttribute('tabindex')).toBe(false)
  button.setAttribute('disabled', '')
  expect(focusWithoutKeyboard(button)).toBe(false)
})
