/**
 * Adds a function to the page that returns the value once and then removes itself. Whoever has kept
 * a reference to it gets `spent` from then on.
 */
export function giveOnce<Value>(name: string, value: Value, spent: Value): void {
  let held = value
  const read = (): Value => {
    const taken = held
    held = spent
    Reflect.deleteProperty(window, name)
    return taken
  }
  Object.defineProperty(window, name, { configurable: true, value: read })
}

/** Marks for good what the document was opened for, whatever happens to its address. */
export function markDocument(name: string): void {
  Object.defineProperty(window, name, { value: true })
}

/**
 * A second link that is opened in the same tab changes only the fragment, which loads nothing. The
 * reload gives it a fresh document, which takes its secret.
 */
export function reloadOnNewFragment(isSecret: (fragment: string) => boolean): void {
  addEventListener('hashchange', () => {
    if (isSecret(location.hash)) location.reload()
  })
}

export const hasToken = (fragment: string): boolean => /[#&]token=/.test(fragment)

export const readFragment = (): URLSearchParams => new URLSearchParams(location.hash.slice(1))

export function replaceAddress(address: string): void {
  history.replaceState(history.state, '', address)
}
