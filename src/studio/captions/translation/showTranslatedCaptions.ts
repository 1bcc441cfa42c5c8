import type { Studio } from '../../state/Studio'
import { watch } from '../../state/watch'
import { captionsOf } from '../captionsOf'
import { mergeCaptionLine } from '../lines/captionLines'
import type { SpeechTranslationState, TranslatedCaption } from './SpeechTranslationState'
import type { TranslationClient } from './TranslationClient'

function uidOf(studio: Studio, speakerId: string): string {
  const speaker = studio.media
    .get()
    .participants.find((tile) => tile.participantId === speakerId && !tile.isScreenShare)
  return speaker?.rawUid ?? ''
}

/**
 * Media uids of people whose captions come translated now. The legacy transport doesn't list them,
 * so its captions show who they are.
 */
function translatedUidsOf(studio: Studio, state: SpeechTranslationState): readonly string[] {
  const { policy, captions, speakerStatus, translatedSourceUids } = state
  if (!policy.enabled || !policy.allowCaptions) return []
  const speakers = new Set(captions.map(({ speakerId }) => speakerId))
  const isGoingOn = (id: string) => (speakerStatus[id] ?? 'ready') === 'ready'
  return translatedSourceUids ?? [...speakers].filter(isGoingOn).map((id) => uidOf(studio, id))
}

/** Puts translated lines into the caption bar, in place of what the transcription agent says of their speakers. */
export function showTranslatedCaptions(studio: Studio, client: TranslationClient, signal: AbortSignal): void {
  const bar = captionsOf(studio)
  const shown = new WeakSet<TranslatedCaption>()

  const show = ({ id, speakerId, text, at }: TranslatedCaption) => {
    const speakerUid = uidOf(studio, speakerId)
    // The agent's draft of this sentence may have been quicker.
    const others = bar.get().lines.filter((line) => line.isFinal || line.speakerUid !== speakerUid)
    const line = { text, originalText: text, seq: id, captionKey: id, timestamp: at, speakerUid }
    const kind = { isFinal: true, translationFailed: false, confidence: 1, source: 'translation' }
    bar.patch({ failure: null, lines: mergeCaptionLine(others, { ...line, ...kind }) })
  }
  const follow = (state: SpeechTranslationState) => {
    const uids = translatedUidsOf(studio, state)
    if (uids.join() !== bar.get().translatedUids.join()) bar.patch({ translatedUids: uids })
    for (const caption of state.captions) {
      if (!shown.has(caption) && bar.get().isOn) show(caption)
      shown.add(caption)
    }
  }
  watch(client, (state) => state, follow, signal)
  signal.addEventListener('abort', () => bar.patch({ translatedUids: [] }))
}
