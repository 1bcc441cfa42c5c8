/*
 * Combines the caption settings passed in with the state of live translation into one view, and
 * adds the actions that change them. An action first calls the caption callbacks from the inputs,
 * then passes the change on to the translation. A language picked here is held locally, so the
 * view can use it until the translation's own language changes.
 */
import { useState } from 'react'
import { useLive } from '@/lib/live/useLive'
import {
  matchCaptionLanguage,
  normalizeCaptionLanguageId,
} from '@/realtime/speech/languages/captionLanguages'
import { translationVoice } from '../captionPreferences'
import type { SpeechTranslationState, TranslationChoice } from '../translation/SpeechTranslationState'
import { isWorthSending, ownTranslationLanguage, readTranslation } from './readTranslation'

export interface CaptionChoiceInputs {
  captionsEnabled: boolean
  onToggleCaptions: () => void
  onStopCaptions: () => void
  captionLanguage: string
  onCaptionChange: (languageId: string) => void
  translation?: SpeechTranslationState | null
}

export type CaptionChoices = ReturnType<typeof useCaptionChoices>

/**
 * The panel's actions. Each changes the captions and, if live translation is on, also tells the
 * server.
 */
export function useCaptionChoices({ translation = null, ...inputs }: CaptionChoiceInputs) {
  const { captionsEnabled, captionLanguage } = inputs
  const ownLanguage = ownTranslationLanguage(translation)
  const [pick, setPick] = useState<{ id: string; over: string | null } | null>(null)
  // The pick counts only while the translation's own language is what it was at the time of
  // picking. After picking "fr" over "en", any change from "en" drops it. Setting state during
  // render makes React render again at once.
  if (pick && pick.over !== ownLanguage) setPick(null)
  const localVoice = useLive(translationVoice)
  const view = readTranslation(translation, {
    captionsEnabled,
    captionLanguage,
    localPick: pick?.id ?? null,
    localVoice,
  })

  const send = (change: Partial<TranslationChoice>) => {
    const choice = { ...view.choice, ...change }
    if (choice.voice !== view.choice.voice) translationVoice.set(choice.voice)
    if (isWorthSending(view, choice)) void translation?.setMyChoice(choice)
  }
  return {
    ...view,
    send,
    pickLanguage: (id: string) => {
      // If no caption language matches, the captions keep theirs, but the translation still gets
      // the picked id.
      const captionId = view.languages ? normalizeCaptionLanguageId(id) : id
      if (captionId) inputs.onCaptionChange(captionId)
      if (view.languages) setPick({ id, over: ownLanguage })
      send({ language: view.languages ? id : matchCaptionLanguage(id, view.codes) })
    },
    toggleCaptions: () => {
      inputs.onToggleCaptions()
      // `captionsEnabled` still holds the value from before the toggle, so its negation is the new
      // one.
      if (view.choice.language) send({ captions: !captionsEnabled })
    },
    turnTranslationOff: () => {
      inputs.onStopCaptions()
      setPick(null)
      void translation?.setMyChoice({ language: null, voice: view.choice.voice })
    },
  }
}
