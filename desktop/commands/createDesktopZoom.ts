/*
 * Holds the shared zoom factor, steps it through a fixed list and saves it. Restoring only sets
 * the factor, so it must run before anything shows or applies it.
 */
import { readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Runtime } from '../runtime/Runtime'
import type { StudioWindows } from '../windows/createStudioWindows'

/**
 * Must stay in ascending order, contain 1 and begin and end with the limits below, because steps
 * are taken by position.
 */
const ZOOM_FACTORS = [0.75, 0.8, 0.9, 1, 1.1, 1.2, 1.3, 1.4, 1.5]
export const MIN_ZOOM_FACTOR = 0.75
export const MAX_ZOOM_FACTOR = 1.5

/** On a tie, the smaller step. */
const nearestStep = (factor: number): number =>
  ZOOM_FACTORS.reduce((best, step) => (Math.abs(step - factor) < Math.abs(best - factor) ? step : best))

export type DesktopZoom = ReturnType<typeof createDesktopZoom>

/** One zoom for all windows, kept across restarts. */
export function createDesktopZoom(
  { app }: Runtime,
  { allStudioWindows, setChromeZoom }: Pick<StudioWindows, 'allStudioWindows' | 'setChromeZoom'>,
  onChange: () => void,
) {
  const desktopZoomPath = join(app.getPath('userData'), 'zoom.json')
  let desktopZoomFactor = 1

  const showDesktopZoom = () =>
    setChromeZoom({ factor: desktopZoomFactor, min: MIN_ZOOM_FACTOR, max: MAX_ZOOM_FACTOR })

  function restoreDesktopZoom(): void {
    try {
      const saved: unknown = JSON.parse(readFileSync(desktopZoomPath, 'utf8'))
      // Moves a saved number to a listed step, or `indexOf` couldn't find it later: 1.17 becomes
      // 1.2, and 5 becomes 1.5.
      if (Number.isFinite(saved)) desktopZoomFactor = nearestStep(saved as number)
    } catch (error) {
      // No file yet is normal on a first start, so there is no warning.
      if ((error as NodeJS.ErrnoException).code === 'ENOENT') return
      console.warn('[desktop] Could not read desktop zoom:', error)
    }
  }

  /** The file is replaced as a whole, so that no start ever reads half of it. */
  function save(): void {
    const draft = `${desktopZoomPath}.${process.pid}.tmp`
    try {
      writeFileSync(draft, JSON.stringify(desktopZoomFactor))
      renameSync(draft, desktopZoomPath)
    } catch (error) {
      console.warn('[desktop] Could not save desktop zoom:', error)
    }
  }

  function changeDesktopZoom(direction: 1 | -1 | 0): void {
    const position = ZOOM_FACTORS.indexOf(desktopZoomFactor) + direction
    // Past either end there is no entry, so the factor stays: from 1.5, position 8 + 1 = 9 is
    // undefined.
    const next = direction === 0 ? 1 : (ZOOM_FACTORS[position] ?? desktopZoomFactor)
    for (const { contents } of allStudioWindows()) contents.setZoomFactor(next)
    if (next === desktopZoomFactor) return
    // Set before the calls below, because they read the new factor.
    desktopZoomFactor = next
    showDesktopZoom()
    onChange()
    save()
  }

  return { restoreDesktopZoom, showDesktopZoom, changeDesktopZoom, getZoomFactor: () => desktopZoomFactor }
}
