import { ALL_FORMATS, FilePathSource, Input } from 'mediabunny'
import { BadFile, readingFile } from '../../../ground/apart/BadFile'
import type { MediaFacts } from '../recordingRecords'

/** Rates are estimated from the start of a track. */
const SAMPLED_PACKETS = 600

/** Length, size and rates of a video file. Rejects with `BadFile` when it holds no picture. Run it with `runApart`. */
export const measureMedia = (path: string): Promise<MediaFacts> => readingFile(() => measure(path))

async function measure(path: string): Promise<MediaFacts> {
  const input = new Input({ source: new FilePathSource(path), formats: ALL_FORMATS })
  try {
    const video = await input.getPrimaryVideoTrack()
    const duration = video ? await input.computeDuration() : 0
    if (!video || duration <= 0) throw new BadFile('The file holds no picture.')
    const audio = await input.getPrimaryAudioTrack()
    const picture = await video.computePacketStats(SAMPLED_PACKETS)
    const sound = await audio?.computePacketStats(SAMPLED_PACKETS)
    return {
      duration,
      hasAudio: Boolean(audio),
      width: await video.getDisplayWidth(),
      height: await video.getDisplayHeight(),
      fps: picture.averagePacketRate,
      videoBitrateKbps: Math.round(picture.averageBitrate / 1000),
      audioBitrateKbps: Math.round((sound?.averageBitrate ?? 0) / 1000),
    }
  } finally {
    input.dispose()
  }
}
