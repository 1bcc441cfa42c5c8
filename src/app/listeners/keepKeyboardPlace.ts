import { wait } from '@/lib/async/wait'

/** Dialogs, forms and pages first place the focus themselves. */
const OTHERS_FIRST_MS = 300
/** How long a pressed control may stay, disabled, until its page has gone and the next one has come. */
const CHANGE_TAKES_MS = 10_000

const LISTS = 'ul, ol, tbody'
const PARTS_OF_PAGE = 'main, aside, nav, header, [role=dialog], [role=alertdialog]'

interface Level {
  element: Element
  next: Element | null
}

const levelsOf = (element: Element | null): Level[] =>
  element ? [{ element, next: element.nextElementSibling }, ...levelsOf(element.parentElement)] : []

/** What says which page has come: its named main part, or its title. */
const findPage = () =>
  document.querySelector('main[aria-label]') ??
  document.querySelector('main h1') ??
  document.querySelector('main')

/** Where somebody goes on: in a list at the entry after the one that is gone, else in what has surrounded it. */
function findPlace(levels: readonly Level[]): Element | null {
  const index = levels.findIndex(({ element }) => element.isConnected)
  const left = levels[index]?.element
  if (!left?.closest(PARTS_OF_PAGE)) return findPage()
  const next = levels[index - 1]?.next
  return left.matches(LISTS) && next?.isConnected ? next : left
}

function focusPlace(place: HTMLElement): void {
  if (!place.hasAttribute('tabindex')) {
    place.tabIndex = -1
    place.style.outline = 'none'
  }
  place.focus({ preventScroll: true })
}

/**
 * Gives people who use the keyboard their place back when the control that had the focus is gone: a page has
 * changed, or an entry has left its list. Otherwise they start at the top, and screen readers fall silent. No
 * other control gets the focus, because a second press of the same key would set it off.
 */
export function keepKeyboardPlace(): void {
  /** The control with the focus and all that surrounds it; empty for people with a pointer. */
  let levels: readonly Level[] = []

  async function findAgain() {
    const last = levels
    for (let waited = 0; last[0] && waited < CHANGE_TAKES_MS; waited += OTHERS_FIRST_MS) {
      await wait(OTHERS_FIRST_MS)
      if (last !== levels || document.activeElement !== document.body) return
      const place = last[0].element.isConnected ? null : findPlace(last)
      if (!(place instanceof HTMLElement)) continue
      focusPlace(place)
      return
    }
  }

  document.addEventListener('focusin', () => {
    const focused = document.activeElement
    levels = focused?.matches(':focus-visible') ? levelsOf(focused) : []
  })
  document.addEventListener('pointerdown', () => (levels = []))
  document.addEventListener('focusout', ({ relatedTarget }) => relatedTarget || void findAgain())
}
