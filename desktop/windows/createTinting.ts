import type { Clock } from '../runtime/Clock'
import { isInAnyFullScreen, isOpen, type StudioWindowRecord } from './StudioWindow'
import { tintOfRow } from './tintOfRow'

/** A page needs a moment to paint, and some paint in steps. */
const TINT_SAMPLE_DELAYS_MS = [80, 400, 1200]
const NARROWEST_SAMPLE = 4

export function stopTinting(record: StudioWindowRecord): void {
  for (const stop of record.stopTintTimers) stop()
  record.stopTintTimers = []
}

/** Keeps the strip in the color of the page's top edge, so that the page seems to reach the top of the window. */
export function createTinting(clock: Clock, showState: (record: StudioWindowRecord) => void) {
  const canSample = (record: StudioWindowRecord) =>
    isOpen(record) && !isInAnyFullScreen(record) && record.win.isVisible() && !record.win.isMinimized()

  async function sampleTint(record: StudioWindowRecord): Promise<void> {
    if (!canSample(record) || record.samplingTint) return
    if ((record.win.getContentSize()[0] ?? 0) < NARROWEST_SAMPLE) return
    record.samplingTint = true
    try {
      // Captures the whole page. After capturing a part, the page would keep the size of that part,
      // and have a height of one pixel if it enters full screen at this moment.
      const image = await record.contents.capturePage()
      const { width, height } = image.getSize()
      if (width < 1 || height < 1) return
      const found = tintOfRow(image.crop({ x: 0, y: 0, width, height: 1 }).toBitmap())
      if (!found || found.tint === record.tint || !isOpen(record) || isInAnyFullScreen(record)) return
      Object.assign(record, found)
      record.chromeView.setBackgroundColor(found.tint)
      showState(record)
    } catch {
      // A page that can't be captured now leaves the strip as it is.
    } finally {
      record.samplingTint = false
    }
  }

  return function scheduleTint(record: StudioWindowRecord): void {
    stopTinting(record)
    record.stopTintTimers = TINT_SAMPLE_DELAYS_MS.map((delayMs) =>
      clock.after(delayMs, () => void sampleTint(record)),
    )
  }
}
