import { afterAll } from 'vitest'
import { builtinEnvironments } from 'vitest/runtime'

/* Starting a process costs far more than the tests of most screens, so test files share
   processes. Each file gets a new page here, without the address, storage and listeners of an
   earlier one. */
const globalsBefore = new Set(Object.getOwnPropertyNames(globalThis))
const page = await builtinEnvironments['happy-dom'].setup(globalThis, {})

// Import this after the page exists: React looks for one while it loads, and `screen` keeps the
// first page that it sees.
const { cleanup, configure, getQueriesForElement, screen } = await import('@testing-library/react')
Object.assign(screen, getQueriesForElement(document.body))
// Tests must not fail because the machine is busy.
configure({ asyncUtilTimeout: 10_000 })

/** All pages share the classes in `globalThis`, so a test's changes to them have to be undone. */
const classes = Object.getOwnPropertyNames(globalThis)
  .filter((name) => /^[A-Z]/.test(name))
  .map((name) => (Reflect.get(globalThis, name) as { prototype?: object } | undefined)?.prototype)
  .filter((prototype) => prototype !== undefined)
  .map((prototype) => ({
    prototype,
    own: Object.getOwnPropertyDescriptors(prototype) as PropertyDescriptorMap,
  }))

function restoreClasses() {
  for (const { prototype, own } of classes)
    for (const key of new Set([...Reflect.ownKeys(own), ...Reflect.ownKeys(prototype)])) {
      const [before, now] = [own[key as string], Object.getOwnPropertyDescriptor(prototype, key)]
      if (!before) Reflect.deleteProperty(prototype, key)
      else if (before.value !== now?.value || before.get !== now?.get)
        Object.defineProperty(prototype, key, before)
    }
}

const timers = new Set<NodeJS.Timeout>()
const { setTimeout, setInterval } = globalThis
Object.assign(globalThis, {
  setTimeout: (...details: Parameters<typeof setTimeout>) => note(setTimeout(...details)),
  setInterval: (...details: Parameters<typeof setInterval>) => note(setInterval(...details)),
})

function note(timer: NodeJS.Timeout) {
  timers.add(timer)
  return timer
}

afterAll(async () => {
  cleanup()
  for (const timer of timers) clearTimeout(timer)
  Object.assign(globalThis, { setTimeout, setInterval })
  // React ends its work in a later turn, and needs the page for it.
  for (let turn = 0; turn < 3; turn += 1) await new Promise((done) => setImmediate(done))
  restoreClasses()
  await page.teardown(globalThis)
  for (const name of Object.getOwnPropertyNames(globalThis))
    if (!globalsBefore.has(name)) Reflect.deleteProperty(globalThis, name)
})
