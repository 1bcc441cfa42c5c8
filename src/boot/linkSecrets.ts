/** Puts a reader on the page that gives its value once and is gone then; a kept reference gets `spent`. */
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

/** Says for the whole life of the document what it was opened for, also when its address could not be cleaned. */
export function markDocument(name: string): void {
  Object.defineProperty(window, name, { value: true })
}

/** A second link opened in the same tab changes only the fragment: a fresh document has to take its secret. */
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
