import { createStillWanted } from '@/lib/async/stillWanted'
import { text } from '@/lib/language/text'
import { logger } from '@/lib/logging/logger'
import { service } from '../../places/service'
import type { Studio } from '../../state/Studio'
import { watch } from '../../state/watch'
import { captionLanguage } from '../captionPreferences'
import { captionDraftsOf, captionsOf } from '../captionsOf'
import { mergeCaptionLine } from '../lines/captionLines'
import { CaptionTranslator } from '../lines/CaptionTranslator'
import { requestedChannelOf } from './requestedChannel'
import { ensureSilentTranscriptionWithRetry } from './transcriptionAgent'

const NOT_STARTED = text('Could not start the caption service. Try again in a moment.')

/** Starts the agent if needed. Returns why there will be no captions, or null if it runs. */
async function ensureAgent(studio: Studio, channel: string, signal: AbortSignal): Promise<string | null> {
  if (!channel) return text('Join the room fully before turning on captions.')
  const { mediaUid: agoraUid, participantId, room } = studio.entry.get()
  const isResumed = !captionsOf(studio).get().isAskedFor
  try {
    const request = { agoraUid, participantId, roomKey: room.key, isResumed, signal }
    const agent = await ensureSilentTranscriptionWithRetry(channel, request)
    // The captions' health says that a host has stopped the agent.
    return agent?.agentId || isResumed ? null : NOT_STARTED
  } catch (error) {
    if (!signal.aborted) logger.warn('Caption STT ensure failed after retries:', error)
    return (error instanceof Error && error.message) || NOT_STARTED
  }
}

/** Turns what the agent hears into this person's caption lines, until the signal aborts. */
function runCaptions(studio: Studio, signal: AbortSignal): void {
  const captions = captionsOf(studio)
  const isTranslated = (speakerUid = '') => captions.get().translatedUids.includes(speakerUid)
  const translator = new CaptionTranslator({
    captionLanguage: captionLanguage.get(),
    onCaption: (line) => {
      if (!isTranslated(line.speakerUid))
        captions.patch({ failure: null, lines: mergeCaptionLine(captions.get().lines, line) })
    },
  })
  const stopHearing = captionDraftsOf(studio).subscribe((draft) => {
    if (!isTranslated(draft.speakerUid)) translator.pushSegment({ ...draft, source: draft.sourceUid })
  })
  signal.addEventListener('abort', () => {
    stopHearing()
    translator.stop()
  })
  watch(captionLanguage, String, (language) => translator.updateCaptionLanguage(language), signal)

  // A breakout room has its own channel with its own agent.
  const starts = createStillWanted(signal)
  const start = async (channel: string) => {
    const wanted = starts.begin()
    captions.patch({ isStarting: true, failure: null })
    // Between two channels there is none for a moment.
    if (!channel && studio.session.get().hasBeenInside) return
    const failure = await ensureAgent(studio, channel, wanted)
    if (wanted.aborted) return
    captions.patch({ isStarting: false, failure, ...(!failure && { isAskedFor: false }) })
  }
  watch(studio.mediaAccess, requestedChannelOf, (channel) => void start(channel), signal)
}

export default service(runCaptions)
