import { Conversion, FilePathSource, FilePathTarget, Input, MP4, Mp4OutputFormat, Output } from 'mediabunny'
import { readingFile } from '../../ground/apart/BadFile'

/** The work of `makeSeekable`: of some hours it takes a processor for a minute. */
export const copyFragments = (fragmentsPath: string, path: string): Promise<void> =>
  readingFile(async () => {
    const input = new Input({ formats: [MP4], source: new FilePathSource(fragmentsPath) })
    try {
      const output = new Output({
        format: new Mp4OutputFormat({ fastStart: false }),
        target: new FilePathTarget(path),
      })
      await (await Conversion.init({ input, output })).execute()
    } finally {
      input.dispose()
    }
  })
