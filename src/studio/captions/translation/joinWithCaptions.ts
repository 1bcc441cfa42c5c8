import type { Studio } from '../../state/Studio'
import { watchAll } from '../../state/watch'
import { captionLanguage, translationVoice } from '../captionPreferences'
import { captionsOf } from '../captionsOf'
import { isWorthSending, readTranslation } from '../panel/readTranslation'
import type { TranslationClient } from './TranslationClient'

/**
 * Whoever reads captions takes part in live translation, also when that is switched on after them: without a choice of
 * theirs, the others would go on hearing them untranslated.
 */
export function joinWithCaptions(studio: Studio, client: TranslationClient, signal: AbortSignal): void {
  const captions = captionsOf(studio)
  let wasSent = false

  /** The choice that the server lacks; null when it has one, or needs none. */
  const missingChoice = () => {
    const view = readTranslation(client.get(), {
      captionsEnabled: captions.get().isOn,
      captionLanguage: captionLanguage.get(),
      localPick: null,
      localVoice: translationVoice.get(),
    })
    return view.ownLanguage === null && isWorthSending(view, view.choice) ? view.choice : null
  }
  const send = () => {
    const choice = missingChoice()
    if (!choice || wasSent || client.get().busy || signal.aborted) return
    // One that was refused is not sent for ever.
    wasSent = true
    void client.get().setMyChoice(choice)
  }
  watchAll(
    [client, captions],
    () => ({ isMissing: missingChoice() !== null, isBusy: client.get().busy }),
    ({ isMissing, isBusy }) => {
      if (!isMissing) wasSent = false
      // The captions panel sends a choice of its own with the press that switches captions on.
      else if (!isBusy) queueMicrotask(send)
    },
    signal,
  )
}
