import { languageInSentence } from '@/realtime/settings/languageDisplayName'
import {
  findCaptionLanguage,
  matchCaptionLanguage,
  normalizeCaptionLanguageId,
  type LanguageEntry,
} from '@/realtime/speech/languages/captionLanguages'
import type { SpeechTranslationState, TranslationChoice } from '../translation/SpeechTranslationState'

interface OwnChoices {
  captionsEnabled: boolean
  captionLanguage: string
  /** The language last picked in the panel. It is cleared once the server has it. */
  localPick: string | null
  localVoice: string
}

export type TranslationView = ReturnType<typeof readTranslation>

/** The language that the server has for this person; null while translation is off for them. */
export const ownTranslationLanguage = (translation: SpeechTranslationState | null): string | null =>
  translation?.settings.language ?? translation?.settings.listening?.targetLang ?? null

function readOffer(translation: SpeechTranslationState | null, isOn: boolean) {
  const { languages, targets = [] } = translation?.availability ?? {}
  const allowed = translation?.policy.allowedTargets ?? []
  const isAllowed = (code: string) => allowed.length === 0 || allowed.includes(code)
  const entries = (isOn ? languages : undefined)
    ?.filter(({ code }) => isAllowed(code))
    .map(({ code, label }): LanguageEntry => {
      return { id: code, label, flag: findCaptionLanguage(normalizeCaptionLanguageId(code))?.flag ?? '🌐' }
    })
  return { codes: (languages?.map(({ code }) => code) ?? targets).filter(isAllowed), languages: entries }
}

/**
 * What the captions panel shows of live translation, and the choice that it sends to the server.
 */
export function readTranslation(translation: SpeechTranslationState | null, own: OwnChoices) {
  const { captionLanguage, localPick } = own
  const isAvailable = translation?.availability.available === true
  const isOn = isAvailable && translation.policy.enabled
  const { codes, languages } = readOffer(translation, isOn)
  const ownLanguage = ownTranslationLanguage(translation)
  const savedPick = normalizeCaptionLanguageId(ownLanguage) === captionLanguage ? ownLanguage : null
  const offeredPick =
    codes.find((code) => code === localPick) ?? savedPick ?? matchCaptionLanguage(captionLanguage, codes)
  const pickerValue = (languages ? offeredPick : null) ?? captionLanguage
  const target = isOn ? matchCaptionLanguage(pickerValue, codes) : null
  const audio = ownLanguage !== null && translation?.settings.listening?.audio === true
  const isVoicePaused = isOn && translation.policy.allowAudio && audio && translation.voicePaused === true
  const voice = translation?.settings.speaking?.voice ?? own.localVoice
  const picked = languages?.find(({ id }) => id === pickerValue) ?? findCaptionLanguage(pickerValue)
  const choice: TranslationChoice = { captions: own.captionsEnabled, audio, voice, language: target }
  return {
    isAvailable,
    isOn,
    codes,
    /** Undefined if all languages are offered. */
    languages,
    ownLanguage,
    pickerValue,
    /** The picked language in the form that sentences need. */
    label: picked ? languageInSentence(picked) : '',
    isVoicePaused,
    isVoiceOn: audio && !isVoicePaused,
    choice,
  }
}

/**
 * Whether to send this choice. Somebody who has no translation language yet begins to use
 * translation only with captions or a voice.
 */
export function isWorthSending({ isOn, ownLanguage }: TranslationView, choice: TranslationChoice): boolean {
  const begins = choice.language !== null && !!(choice.captions || choice.audio)
  return isOn && (ownLanguage !== null || begins)
}
