/* oxlint-disable no-console -- these lines tell which web views still need the methods */

type PromiseMaker = new <Value>(
  executor: (
    resolve: (value: Value | PromiseLike<Value>) => void,
    reject: (reason?: unknown) => void,
  ) => void,
) => Promise<Value>

function isCallable(value: unknown): value is (...args: unknown[]) => unknown {
  return typeof value === 'function'
}

function nameMethod(method: object, name: string): void {
  try {
    Object.defineProperty(method, 'name', { value: name, configurable: true })
  } catch {
    // Some old engines fix the names of functions.
  }
}

/** The type that continuations of this promise are made with, so that subclasses keep theirs. */
function speciesOf(promise: object): PromiseMaker {
  const maker: unknown = Reflect.get(promise, 'constructor')
  const species: unknown = isCallable(maker) ? Reflect.get(maker, Symbol.species) : undefined
  return isCallable(species) ? (species as unknown as PromiseMaker) : Promise
}

function settleFinally(this: Promise<unknown>, onSettled: unknown): Promise<unknown> {
  if ((typeof this !== 'object' && typeof this !== 'function') || this === null) {
    throw new TypeError('Promise.prototype.finally called on a non-object')
  }
  if (!isCallable(onSettled)) return this.then(onSettled as undefined, onSettled as undefined)
  const Species = speciesOf(this)
  const runCallback = () => new Species<unknown>((resolve) => resolve(onSettled()))
  return this.then(
    (value) => runCallback().then(() => value),
    (reason: unknown) =>
      runCallback().then(() => {
        throw reason
      }),
  )
}

/** Gives promises their `finally` where it is missing; returns whether it was. */
export function addPromiseFinally(): boolean {
  if (typeof Promise !== 'function' || isCallable(Reflect.get(Promise.prototype, 'finally'))) return false
  nameMethod(settleFinally, 'finally')
  Object.defineProperty(Promise.prototype, 'finally', {
    value: settleFinally,
    enumerable: false,
    writable: true,
    configurable: true,
  })
  return true
}

/** Gives the promise type its `withResolvers` where it is missing; returns whether it was. */
export function addPromiseWithResolvers(): boolean {
  if (typeof Promise !== 'function' || isCallable(Reflect.get(Promise, 'withResolvers'))) return false
  const makeWithResolvers = () => {
    let resolve!: (value: unknown) => void
    let reject!: (reason?: unknown) => void
    const promise = new Promise((onResolve, onReject) => {
      resolve = onResolve
      reject = onReject
    })
    return { promise, resolve, reject }
  }
  nameMethod(makeWithResolvers, 'withResolvers')
  Object.defineProperty(Promise, 'withResolvers', {
    value: makeWithResolvers,
    enumerable: false,
    writable: true,
    configurable: true,
  })
  return true
}

function announce(method: string): void {
  console.info(`[Polyfill] Installed ${method} polyfill (module) for legacy browser/WebView support.`)
}

export function installPromiseFinally(): void {
  if (addPromiseFinally()) announce('Promise.prototype.finally')
}

export function installPromiseWithResolvers(): void {
  if (addPromiseWithResolvers()) announce('Promise.withResolvers')
}
