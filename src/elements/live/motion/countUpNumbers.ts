import { easeOut } from '@/lib/motion/easing'
import type { Timeline } from '@/lib/motion/timeline'

/** Writes a share of the number in a text the way the text writes it; null for a text without a number. */
export function countingText(text: string): ((share: number) => string) | null {
  const [, prefix, whole, decimals = '', rest] = /^(\D*)(\d[\d,]*)(?:\.(\d+))?(.*)$/s.exec(text) ?? []
  if (!whole) return null
  const target = Number(`${whole.replaceAll(',', '')}.${decimals}`)
  return (share) => {
    const digits = (target * share).toFixed(decimals.length)
    const grouped = digits.replace(/^\d+/, (run) => run.replaceAll(/\B(?=(?:\d{3})+$)/g, ','))
    return `${prefix}${whole.includes(',') ? grouped : digits}${rest}`
  }
}

/** Lets the prices of a card count up from zero, beginning `at` seconds into a timeline. */
export function countUpNumbers(timeline: Timeline, card: Element, at: number): void {
  for (const price of card.querySelectorAll<HTMLElement>('[data-count]')) {
    const write = countingText(price.dataset.count ?? '')
    if (!write) continue
    const show = (share: number) => {
      price.textContent = share < 1 ? write(share) : (price.dataset.count ?? '')
    }
    show(0)
    timeline.each(show, { at, duration: 0.65, ease: easeOut(4) })
  }
}
