/*
 * Stands in for a phone app in tests: a runtime built from plain functions, grouped by plugin,
 * becomes the global `NativeRuntime`. Calls from the page are recorded and then run those
 * functions, while `emit` goes the other way, to the listeners that the page has added.
 */
import { vi } from 'vitest'
import type { NativeRuntime } from '@/lib/platform/nativePlugins'

type PluginMethods = Record<string, (args: never) => unknown>

export interface FakePhone {
  /** Calls in their order, as "Plugin.method". */
  calls: string[]
  /** What a call was given; the last one of that name. */
  argsOf: (call: string) => unknown
  /** Lets a plugin tell the page something. */
  emit: (pluginName: string, eventName: string, event?: unknown) => void
}

/** Puts the page into a phone app that has just these plugins. */
export function enterPhoneApp(
  platform: 'ios' | 'android',
  plugins: Record<string, PluginMethods> = {},
): FakePhone {
  const calls: string[] = []
  const given = new Map<string, unknown>()
  const listeners = new Set<{ name: string; listener: (event: unknown) => void }>()
  const runtime: NativeRuntime = {
    isNativePlatform: () => true,
    getPlatform: () => platform,
    isPluginAvailable: (name) => name in plugins,
    pluginHeaders: Object.entries(plugins).map(([name, methods]) => ({
      name,
      methods: ['addListener', ...Object.keys(methods)].map((method) => ({ name: method })),
    })),
    async callPlugin(pluginName, methodName, args) {
      const call = `${pluginName}.${methodName}`
      // Recorded before the method is looked up, so `calls` and `argsOf` also show calls that no
      // plugin implements.
      calls.push(call)
      given.set(call, args)
      const method = plugins[pluginName]?.[methodName]
      // Inside an async method this becomes a rejection; `nativeKeepAwake` takes its code as the
      // sign of an app that doesn't know the request.
      if (!method) throw Object.assign(new Error(`${call} is not implemented`), { code: 'UNIMPLEMENTED' })
      return method(args as never)
    },
    async addPluginListener(pluginName, eventName, listener) {
      const entry = { name: `${pluginName}.${eventName}`, listener }
      // Each registration has its own entry, so a listener added twice hears an event twice and is
      // removed one registration at a time.
      listeners.add(entry)
      return { remove: async () => void listeners.delete(entry) }
    },
  }
  vi.stubGlobal('NativeRuntime', runtime)
  return {
    calls,
    argsOf: (call) => given.get(call),
    emit: (pluginName, eventName, event) =>
      listeners.forEach(({ name, listener }) => name === `${pluginName}.${eventName}` && listener(event)),
  }
}
