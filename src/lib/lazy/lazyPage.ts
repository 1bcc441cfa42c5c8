import { createElement, lazy, useState, type ComponentType } from 'react'
import { wait } from '@/lib/async/wait'
import { createLive, type Live } from '@/lib/live/Live'
import { importNeeded, importSpare, isCutOffScript, reportLoadFailure } from './loadFailure'
import { staleAssetSignature } from './staleAssetSignature'

const STALL_MS = 20_000

type ImportPage<Props> = () => Promise<{ default: ComponentType<Props> }>

interface LazyPageOptions {
  /** The component is a whole page: it may be reloaded if its script stalls or arrives cut off. */
  pageEntry?: boolean
}

function makeError(name: string, message: string): Error {
  return Object.assign(new Error(message), { name })
}

/** Reports a page's script that takes too long. The import goes on. */
function watchForStall(): () => void {
  const timer = setTimeout(() => {
    // Without a network a reload would only lose the page.
    if (!navigator.onLine) return
    reportLoadFailure(makeError('ChunkStallError', `Page chunk had no answer after ${STALL_MS / 1000}s`))
  }, STALL_MS)
  return () => clearTimeout(timer)
}

function reportImportError(error: unknown, isPageEntry: boolean): void {
  if (!(error instanceof Error)) return
  const chunkSignature = staleAssetSignature(error.message)
  if (isCutOffScript(error)) {
    if (isPageEntry) reportLoadFailure(error, { chunkSignature, recoverableSyntaxError: error })
  } else if (chunkSignature) reportLoadFailure(error, { chunkSignature })
}

async function loadPage<Props>(importPage: ImportPage<Props>, isPageEntry: boolean) {
  const stopWatching = isPageEntry ? watchForStall() : undefined
  const importOrReport = async (): Promise<{ default?: ComponentType<Props> } | undefined> => {
    try {
      return await importPage()
    } catch (error) {
      reportImportError(error, isPageEntry)
      throw error
    }
  }
  const module = await importNeeded(importOrReport).finally(stopWatching)
  if (module?.default) return { default: module.default }
  const error = makeError(
    'LazyLoadError',
    'This page could not be loaded. Please reload, or open Halvo Studio in Safari or Chrome.',
  )
  reportLoadFailure(error, { chunkSignature: staleAssetSignature(error.message) })
  throw error
}

const loads = createLive(0)
/** Rises whenever a load has ended, so that boundaries that wait for one render again. */
export const endedLoads: Live<number> = loads

const nothing = () => {}

function lazyWithNews<Props extends object>(load: ImportPage<Props>) {
  return lazy<ComponentType<Props>>(() => {
    const loading = load()
    // React takes the module between these two steps.
    void loading.then(nothing, nothing).then(() => loads.update((count) => count + 1))
    return loading
  })
}

const failedPages = new Set<() => void>()

/** React remembers a failed import for good; this makes the next render of such a page ask again. */
export function forgetFailedPages(): void {
  for (const forget of failedPages) forget()
  failedPages.clear()
}

/** A page that is loaded when it is first shown. Its module exports the page as its default. */
export function lazyPage<Props extends object>(
  importPage: ImportPage<Props>,
  { pageEntry = false }: LazyPageOptions = {},
): ComponentType<Props> {
  const makePage = () =>
    lazyWithNews(async () => {
      try {
        return await loadPage(importPage, pageEntry)
      } catch (error) {
        failedPages.add(() => (Page = makePage()))
        throw error
      }
    })
  let Page = makePage()
  return function LazyPage(props: Props) {
    return createElement(Page as ComponentType<Props>, props)
  }
}

/**
 * A lazy page that can be loaded ahead, and then shows at once. One that suspends, however briefly, costs 300 ms:
 * React keeps a fallback up for that long.
 */
export function preloadablePage<Props extends object>(
  importPage: ImportPage<Props>,
  options?: LazyPageOptions,
) {
  const Lazy = lazyPage(importPage, options)
  let Loaded: ComponentType<Props> | undefined
  return {
    preload: async () => {
      Loaded = (await importPage()).default
    },
    Page: function PreloadablePage(props: Props) {
      // Chosen once: another type would mount the page anew.
      const [Shown] = useState(() => Loaded ?? Lazy)
      return createElement(Shown, props)
    },
  }
}

const Nothing = () => null

const EXTRA_RETRIES_MS = [2_000, 10_000, 60_000]

/** Saves the retries for when there is a network: a host may need the part to end a meeting. */
async function networkIsThere(): Promise<void> {
  if (!navigator.onLine)
    await new Promise((resolve) => window.addEventListener('online', resolve, { once: true }))
}

/** A part that the page can do without: it is left out if it can't be loaded after some retries. */
export function lazyExtra<Props extends object>(
  importExtra: ImportPage<Props>,
  /** Resolves when it is time to load it. */
  isDue: Promise<void> = Promise.resolve(),
): ComponentType<Props> {
  return lazyWithNews<Props>(async () => {
    await isDue
    for (const retryMs of EXTRA_RETRIES_MS) {
      try {
        return await importSpare(importExtra)
      } catch {
        await wait(retryMs)
        await networkIsThere()
      }
    }
    // The last try: the network may have been gone for minutes, as in a tunnel.
    return importSpare(importExtra).catch(() => ({ default: Nothing }))
  })
}
