import { useCallback, useRef, useState, type RefCallback, type RefObject } from 'react'
import { LOADER_SCENE_STORAGE_KEY, LOADER_SPLASH_ID, keepPageTime } from '@/lib/loader/loaderClock'
import { LOADER_SCENES, type LoaderSceneSource } from '@/lib/loader/loaderScenes'
import { readStorageItem } from '@/lib/platform/storage'

/** A loader that appears within this time after another has left continues its animation. */
const TAKEOVER_MS = 200

let pageScene: LoaderSceneSource | undefined
let lastLoader: { root: Element; leftAtMs: number } | undefined

const findSplash = (): HTMLElement | null => document.getElementById(LOADER_SPLASH_ID)

const sceneAt = (index: string | null | undefined): LoaderSceneSource | undefined =>
  index && /^\d$/.test(index) ? LOADER_SCENES[Number(index)] : undefined

/** One scene for all loaders of a page: the one that the splash shows or showed. */
const getPageScene = (): LoaderSceneSource =>
  (pageScene ??=
    sceneAt(findSplash()?.dataset['slPick']) ??
    sceneAt(readStorageItem('localStorage', LOADER_SCENE_STORAGE_KEY)) ??
    LOADER_SCENES[Math.floor(Math.random() * LOADER_SCENES.length)]!)

const hasTakenOver = (): boolean =>
  lastLoader !== undefined &&
  !lastLoader.root.isConnected &&
  performance.now() - lastLoader.leftAtMs < TAKEOVER_MS

export interface PageLoader<Root extends HTMLElement> {
  scene: LoaderSceneSource
  /** The loader replaces another one or the splash, so it must not play its entrance. */
  isContinuing: boolean
  /** Goes on the loader's root. */
  attach: RefCallback<Root>
  rootRef: RefObject<Root | null>
}

/** Ties a loader to the other loaders of the page: same scene, same phase, no second entrance. */
export function useLoaderScene<Root extends HTMLElement>(): PageLoader<Root> {
  const [scene] = useState(getPageScene)
  const [isContinuing, setIsContinuing] = useState(() => findSplash() !== null)
  const rootRef = useRef<Root>(null)

  // What the new loader replaces has left the page when this runs, and nothing has been painted yet.
  const attach = useCallback((root: Root | null) => {
    rootRef.current = root
    if (!root) return
    keepPageTime(root)
    if (hasTakenOver()) setIsContinuing(true)
    return () => {
      rootRef.current = null
      lastLoader = { root, leftAtMs: performance.now() }
    }
  }, [])

  return { scene, isContinuing, attach, rootRef }
}
