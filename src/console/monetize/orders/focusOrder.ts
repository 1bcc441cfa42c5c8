/** Gives a lost focus to an order's refund button, else to its toggle, else to the list's filter. */
export function focusOrder(id: string): void {
  requestAnimationFrame(() => {
    if (document.activeElement && document.activeElement !== document.body) return
    const name = CSS.escape(id)
    const places = [`[data-refund-open="${name}"]`, `[data-order-toggle="${name}"]`, '[data-orders-filter]']
    places
      .map((place) => document.querySelector<HTMLElement>(place))
      .find(Boolean)
      ?.focus()
  })
}
