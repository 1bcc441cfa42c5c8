import { useEffect, useState } from 'react'
import { loaderLineIndex, msToNextLoaderLine } from '@/lib/loader/loaderClock'
import type { LoaderSceneSource } from '@/lib/loader/loaderScenes'

export interface LoaderCopyLine {
  line: string
  /** False while the line is still the one that the loader appeared with. */
  hasChanged: boolean
}

/** The line of a scene at this moment of the page clock, which the splash follows too. */
export function useLoaderCopyLine(scene: LoaderSceneSource, rotates: boolean): LoaderCopyLine {
  const [current, setCurrent] = useState(() => ({
    index: loaderLineIndex(performance.now()),
    hasChanged: false,
  }))

  useEffect(() => {
    if (!rotates) return
    let timer: ReturnType<typeof setTimeout>
    const scheduleNext = () => {
      timer = setTimeout(() => {
        setCurrent({ index: loaderLineIndex(performance.now()), hasChanged: true })
        scheduleNext()
      }, msToNextLoaderLine(performance.now()))
    }
    scheduleNext()
    return () => clearTimeout(timer)
  }, [rotates])

  return { line: scene.lines[current.index] ?? '', hasChanged: current.hasChanged }
}
