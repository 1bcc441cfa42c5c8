import {
  ALL_FORMATS,
  Conversion,
  FilePathSource,
  FilePathTarget,
  Input,
  Mp4OutputFormat,
  Output,
} from 'mediabunny'
import { readingFile } from '../../../ground/apart/BadFile'

/**
 * Copies a stretch of a video into an MP4 file, without encoding it again. The packets begin at the
 * key frame before the start, and the file's edit list hides that lead-in: it plays exactly the
 * stretch. Run it with `runApart`.
 */
export const cutMedia = (...cut: Parameters<typeof copyStretch>): Promise<void> =>
  readingFile(() => copyStretch(...cut))

async function copyStretch(sourcePath: string, path: string, start: number, end: number): Promise<void> {
  const input = new Input({ source: new FilePathSource(sourcePath), formats: ALL_FORMATS })
  try {
    const output = new Output({
      format: new Mp4OutputFormat({ fastStart: false }),
      target: new FilePathTarget(path),
    })
    const conversion = await Conversion.init({
      input,
      output,
      trim: { start, end },
      copy: { mode: 'forced' },
      showWarnings: false,
    })
    const [lost] = conversion.discardedTracks
    if (lost) throw new Error(`The ${lost.track.type} track cannot be copied: ${lost.reason}.`)
    await conversion.execute()
  } finally {
    input.dispose()
  }
}
