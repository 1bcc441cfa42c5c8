import { cleanup } from '@testing-library/react'
import { afterAll } from 'vitest'

/** Where tests put what the test page lacks, such as `animate` or `fonts`. */
const places = [Element.prototype, HTMLElement.prototype, document, navigator].map((place) => ({
  place,
  names: Object.getOwnPropertyNames(place),
}))

/** Test files of one process share a page: whatever a file mounted, marked or stored there ends with it. */
afterAll(() => {
  cleanup()
  for (const { place, names } of places) {
    const added = Object.getOwnPropertyNames(place).filter((name) => !names.includes(name))
    for (const name of added) Reflect.deleteProperty(place, name)
  }
  for (const root of [document.documentElement, document.head, document.body]) {
    for (const name of root.getAttributeNames()) root.removeAttribute(name)
  }
  document.head.replaceChildren()
  document.body.replaceChildren()
  localStorage.clear()
  sessionStorage.clear()
  history.replaceState(null, '', '/')
})
