import type { KeyboardEvent, PointerEvent } from 'react'

const FIELDS = 'input, textarea, select, [role="textbox"], [role="combobox"], [role="slider"]'
const BUTTONS = 'button, a[href], [role="button"]'

/** Whether the target itself uses this key. Without a key: whether it uses a pointer's press. */
function isTypingTarget(target: EventTarget | null, key?: string): boolean {
  if (!(target instanceof Element)) return false
  if ((target as HTMLElement).isContentEditable || target.closest(FIELDS)) return true
  return (key === undefined || key === ' ' || key === 'Enter') && !!target.closest(BUTTONS)
}

/** Whether a key is meant for the deck: pressed alone, in the slide's holder or in the bar, and not while typing. */
function isPlainNavigationKey(event: KeyboardEvent<Element>, bar: Element | null = null): boolean {
  const target = event.target as Node
  const isModified = event.altKey || event.ctrlKey || event.metaKey || event.shiftKey
  const isTaken = event.defaultPrevented || event.nativeEvent.isComposing || isTypingTarget(target, event.key)
  const isInDeck = event.currentTarget.contains(target) || !!bar?.contains(target)
  return isInDeck && !isModified && !isTaken
}

/** A click on the slide gives it the focus, so that the shortcuts work. */
export function focusHolderOnPointerDown(event: PointerEvent<HTMLElement>): void {
  const { button, pointerType, defaultPrevented, target, currentTarget: holder } = event
  if (button !== 0 || pointerType === 'touch' || defaultPrevented || isTypingTarget(target)) return
  if (holder.contains(target as Node)) holder.focus({ preventScroll: true })
}

export interface DeckKeys {
  page: number
  pageCount: number
  bar: Element | null
  goTo: (page: number) => void
  /** Missing where Escape does something else, as in a dialog. */
  onEscape?: () => void
}

/** The shortcuts of a deck, for the element that holds its slide. */
export function handlePresentationKeys(event: KeyboardEvent<HTMLElement>, deck: DeckKeys): void {
  const { page, pageCount, onEscape } = deck
  if (!isPlainNavigationKey(event, deck.bar)) return
  if (event.key === 'Escape' && onEscape) {
    event.preventDefault()
    onEscape()
    return
  }
  const [previous, next] = [page - 1, page + 1]
  const targets = {
    ArrowLeft: previous,
    ArrowUp: previous,
    ArrowRight: next,
    ArrowDown: next,
    ' ': next,
    Home: 1,
    End: pageCount,
  }
  const target = (targets as Partial<Record<string, number>>)[event.key]
  if (target === undefined) return
  event.preventDefault()
  deck.goTo(target)
  // The pressed button may be disabled now and lose the focus, so the deck takes it.
  const step = (event.target as Element).closest('[data-page-step]')?.getAttribute('data-page-step')
  if ((step === 'previous' && target <= 1) || (step === 'next' && target >= pageCount))
    event.currentTarget.focus({ preventScroll: true })
}
