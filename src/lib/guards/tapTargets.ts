/** Which elements of a page a tap can press, and which handle their taps themselves. */

const CONTROL_ROLES = [
  'button',
  'tab',
  'menuitem',
  'menuitemcheckbox',
  'menuitemradio',
  'option',
  'switch',
  'checkbox',
]
const CONTROLS = [
  'button',
  ...CONTROL_ROLES.map((role) => `[role="${role}"]`),
  'a[href]:not([target="_blank"])',
].join()

const SELF_TAPPING = '[data-halvo-touch-tap="self"]'
const EDITABLE = 'input, select, textarea, label, [contenteditable]:not([contenteditable="false"])'
const LEFT_ALONE = `${SELF_TAPPING}, ${EDITABLE}, [data-vaul-handle]`

const SCROLLERS =
  '[data-halvo-touch-scroller], .overflow-x-auto, .overflow-y-auto, .overflow-auto, .scroll-momentum'

const STATE_ATTRIBUTES = ['data-state', 'aria-expanded', 'aria-pressed', 'aria-checked', 'aria-selected']

export function isLeftAlone(element: Element): boolean {
  return element.closest(LEFT_ALONE) !== null
}

export function isInScroller(element: Element): boolean {
  return element.closest(SCROLLERS) !== null
}

export function isDisabled(control: Element): boolean {
  const isDisabledProperty = (control as Partial<HTMLButtonElement>).disabled === true
  return (
    isDisabledProperty ||
    control.getAttribute('aria-disabled') === 'true' ||
    control.hasAttribute('data-disabled')
  )
}

/**
 * The control that a tap on this element would press. Null for triggers of menus and lists, which
 * open as soon as they are touched.
 */
export function findTapControl(element: Element): HTMLElement | null {
  const control = element.closest<HTMLElement>(CONTROLS)
  if (!control || control.closest(SELF_TAPPING) || isDisabled(control)) return null
  const opens = control.getAttribute('aria-haspopup')
  return opens === 'menu' || opens === 'listbox' ? null : control
}

export function hasTapControl(element: Element): boolean {
  return element.closest(CONTROLS) !== null
}

/** What a control shows. If it has changed since the touch, the tap has already worked. */
export function controlState(control: Element): string {
  return STATE_ATTRIBUTES.map((name) => control.getAttribute(name) ?? '').join('|')
}
