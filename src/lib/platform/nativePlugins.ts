/**
 * The thin layer between the page and the phone app. The phone app puts one runtime object on the page; every
 * plugin call goes through it. In a browser there is none, and each call answers "not available".
 */

interface NativePluginHeader {
  name: string
  methods: readonly { name: string }[]
}

interface NativeListenerHandle {
  remove: () => Promise<void>
}

/** What the phone app offers on the page's window. */
export interface NativeRuntime {
  isNativePlatform: () => boolean
  getPlatform: () => string
  isPluginAvailable: (pluginName: string) => boolean
  pluginHeaders?: readonly NativePluginHeader[]
  callPlugin: (pluginName: string, methodName: string, args: object) => Promise<unknown>
  addPluginListener: (
    pluginName: string,
    eventName: string,
    listener: (event: unknown) => void,
  ) => Promise<NativeListenerHandle>
}

declare global {
  interface Window {
    NativeRuntime?: NativeRuntime
  }
}

/** Methods and events of one plugin: what a method takes and returns, what an event carries. */
export interface NativePluginShape {
  methods: Record<string, (args: never) => unknown>
  events?: Record<string, unknown>
}

type NativeMethod<Method> = Method extends (args: infer Args) => infer Result
  ? object extends Args
    ? (args?: Args) => Promise<Result>
    : (args: Args) => Promise<Result>
  : never

/** A handle by which the page calls one plugin. */
export type NativePlugin<Shape extends NativePluginShape> = {
  [Name in keyof Shape['methods']]: NativeMethod<Shape['methods'][Name]>
} & {
  addListener: <Name extends keyof NonNullable<Shape['events']> & string>(
    eventName: Name,
    listener: (event: NonNullable<Shape['events']>[Name]) => void,
  ) => Promise<NativeListenerHandle>
}

/**
 * A plugin is missing on this host. Phone apps use the same code for a method that they don't know.
 */
class NativeUnavailableError extends Error {
  readonly code = 'UNIMPLEMENTED'

  constructor(pluginName: string) {
    super(`${pluginName} is not available on this device`)
    this.name = 'NativeUnavailableError'
  }
}

/** The runtime object of the phone app; none in a browser and in the desktop shell. */
export function getNativeRuntime(): NativeRuntime | null {
  return (typeof window === 'undefined' ? null : window.NativeRuntime) ?? null
}

export function isNativePluginAvailable(pluginName: string): boolean {
  try {
    return getNativeRuntime()?.isPluginAvailable(pluginName) === true
  } catch {
    return false
  }
}

/** The method names that the phone app lists for a plugin; empty when it lists none. */
export function getNativePluginMethods(pluginName: string): string[] {
  try {
    const header = getNativeRuntime()?.pluginHeaders?.find(({ name }) => name === pluginName)
    return header?.methods.map(({ name }) => name) ?? []
  } catch {
    return []
  }
}

/** Calls a plugin by name. The request leaves before this returns, so it also works while the page is closing. */
export async function callNativePlugin<Result = unknown>(
  pluginName: string,
  methodName: string,
  args: object = {},
): Promise<Result> {
  const runtime = getNativeRuntime()
  if (!runtime) throw new NativeUnavailableError(pluginName)
  return (await runtime.callPlugin(pluginName, methodName, args)) as Result
}

async function addNativeListener(
  pluginName: string,
  eventName: string,
  listener: (event: never) => void,
): Promise<NativeListenerHandle> {
  const runtime = getNativeRuntime()
  if (!runtime) throw new NativeUnavailableError(pluginName)
  return runtime.addPluginListener(pluginName, eventName, listener as (event: unknown) => void)
}

/** A handle for a plugin of the phone app. Making one never fails; calling it does where the plugin is missing. */
export function registerNativePlugin<Shape extends NativePluginShape>(
  pluginName: string,
): NativePlugin<Shape> {
  const members: Record<string, unknown> = {
    addListener: (eventName: string, listener: (event: never) => void) =>
      addNativeListener(pluginName, eventName, listener),
  }
  return new Proxy(members, {
    get(known, member) {
      // `await` looks for a `then` method. The handle must not have one, or it would count as a
      // promise.
      if (typeof member !== 'string' || member === 'then') return undefined
      return (known[member] ??= (args?: object) => callNativePlugin(pluginName, member, args))
    },
  }) as NativePlugin<Shape>
}
