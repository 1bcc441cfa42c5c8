import type { Studio } from '../../state/Studio'
import { watchAll } from '../../state/watch'
import { captionLanguage, translationVoice } from '../captionPreferences'
import { captionsOf } from '../captionsOf'
import { isWorthSending, readTranslation } from '../panel/readTranslation'
import type { TranslationClient } from './TranslationClient'

/**
 * Makes people who read captions take part in live translation, even if it is switched on later.
 * Without a language from them, nobody would hear them translated.
 */
export function joinWithCaptions(studio: Studio, client: TranslationClient, signal: AbortSignal): void {
  const captions = captionsOf(studio)
  let wasSent = false

  /** The choice to send; null if the server has one or needs none. */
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
    // Sent once, so that a refused choice isn't repeated without end.
    wasSent = true
    void client.get().setMyChoice(choice)
  }
  watchAll(
    [client, captions],
    () => ({ isMissing: missingChoice() !== null, isBusy: client.get().busy }),
    ({ isMissing, isBusy }) => {
      if (!isMissing) wasSent = false
      // Waits a moment: the panel sends its own choice with the press that switches captions on.
      else if (!isBusy) queueMicrotask(send)
    },
    signal,
  )
}
