/**
 * For tests of screens: the test page has no layout, so every trigger counts as scrolled out of sight and menus close
 * as soon as they open. Importing this gives the page and everything on it a size.
 */
HTMLElement.prototype.getBoundingClientRect = () => new DOMRect(10, 10, 100, 20)
Object.defineProperties(HTMLElement.prototype, {
  clientWidth: { configurable: true, get: () => 1024 },
  clientHeight: { configurable: true, get: () => 768 },
})

export {}
