/*
 * Gives the captions panel its rows and messages about live translation: the host's switch, the
 * translated voice, the person's own voice, the notice of a pause and the toasts about readiness.
 * The rows read the policy and the choices, and send changes either to the host's policy or
 * through `send` to the person's own choice. Switches are locked while the translation state is
 * busy, so a second change cannot be started from them meanwhile.
 */
import { AudioLines, Globe, Volume2 } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { text, translate, useTranslation } from '@/lib/language/translate'
import { showToast } from '@/lib/toasts/toast'
import type { SpeechTranslationState } from '../translation/SpeechTranslationState'
import { CaptionsPanelRow, CaptionsPanelToggle, CHOICE_CLASSES } from './panelRows'
import type { CaptionChoices } from './useCaptionChoices'

/**
 * The ids are what is sent and compared with `choice.voice`; the labels are translated only when
 * drawn.
 */
const VOICES = [
  { id: 'female', label: text('Female') },
  { id: 'male', label: text('Male') },
]

interface RowProps {
  translation: SpeechTranslationState
  choices: CaptionChoices
}

/**
 * Only reports the click. Resuming, and moving the focus away from this button, is up to the
 * caller.
 */
export function TranslatedVoicePausedNotice({ onResume }: { onResume: () => void }) {
  const t = useTranslation()
  return (
    <Alert role="alert" severity="warning" title={t('Translated voice paused')}>
      <p>{t('Your speakers were echoing it back into the meeting. Use headphones.')}</p>
      <Button size="sm" variant="outline" className="mt-2" onClick={onResume}>
        {t('Turn Voice back on')}
      </Button>
    </Alert>
  )
}

/** The host's switch for the whole meeting. */
export function MeetingTranslationRow({ translation }: Pick<RowProps, 'translation'>) {
  const t = useTranslation()
  const { enabled } = translation.policy
  // Turning on also allows voices and captions, since a policy may have both off and would then
  // give people nothing. Turning off leaves those two flags out of the change.
  const change = enabled ? { enabled: false } : { enabled: true, allowAudio: true, allowCaptions: true }
  return (
    <CaptionsPanelRow
      icon={Globe}
      title={t('Live translation for this meeting')}
      hint={
        enabled
          ? t('On. Everyone can pick their own language.')
          : t('Off. Turn it on and everyone can hear each other in their own language.')
      }
    >
      <CaptionsPanelToggle
        on={enabled}
        disabled={translation.busy}
        label={
          enabled
            ? t('Turn live translation off for this meeting')
            : t('Turn live translation on for this meeting')
        }
        onClick={() => translation.setHostPolicy(change)}
      />
    </CaptionsPanelRow>
  )
}

/**
 * Returns an untranslated text, and `VoiceRow` fills in `{language}`. The order matters: a ban by
 * the host is named before a missing language, because picking another language would not lift it.
 */
function voiceHint({ translation, choices }: RowProps): string {
  if (!translation.policy.allowAudio)
    return text('The host has turned translated voice off. Captions still work.')
  // The language is null if no allowed code matches the pick, for instance German when only
  // 'en-US' and 'es-ES' are offered.
  if (!choices.choice.language) return text('Voice is not available in {language} yet. Captions still work.')
  return choices.isVoiceOn
    ? text(
        "You'll hear the speaker softly underneath. Use headphones if someone else in the meeting is in the room with you.",
      )
    : text(
        'Hear everyone speaking {language}. Use headphones if someone else in the meeting is in the room with you.',
      )
}

/**
 * The switch is locked in the same two cases that the hint explains, and also while a change is
 * under way.
 */
export function VoiceRow({ translation, choices }: RowProps) {
  const t = useTranslation()
  // `send` is handed only the part that changes; the panel's test expects the language, captions
  // and voice to go along unchanged.
  const { isVoiceOn, choice, label, send } = choices
  return (
    <CaptionsPanelRow
      icon={Volume2}
      title={t('Voice')}
      hint={t(voiceHint({ translation, choices }), { language: label })}
    >
      <CaptionsPanelToggle
        on={isVoiceOn}
        disabled={translation.busy || !choice.language || !translation.policy.allowAudio}
        label={isVoiceOn ? t('Turn translated voice off') : t('Turn translated voice on')}
        onClick={() => send({ audio: !isVoiceOn })}
      />
    </CaptionsPanelRow>
  )
}

/**
 * Sets the voice in which others hear this person, so it does not depend on `allowAudio` or on
 * listening to a voice oneself. The disabled `fieldset` locks both buttons at once, also when
 * there is no language to translate with.
 */
export function OwnVoiceRow({ translation, choices: { choice, send } }: RowProps) {
  const t = useTranslation()
  return (
    <CaptionsPanelRow
      icon={AudioLines}
      title={t('My voice')}
      hint={t('How you sound to everyone hearing you translated.')}
    >
      <fieldset
        aria-label={t('My voice')}
        disabled={translation.busy || !choice.language}
        className="flex gap-1.5"
      >
        {VOICES.map(({ id, label }) => (
          <button
            key={id}
            type="button"
            aria-pressed={id === choice.voice}
            className={CHOICE_CLASSES}
            onClick={() => send({ voice: id })}
          >
            {t(label)}
          </button>
        ))}
      </fieldset>
    </CaptionsPanelRow>
  )
}

/** Tells a speaker when to wait for translation, and when it is ready. */
export function useReadinessToasts(readiness: SpeechTranslationState['speakingReadiness']): void {
  // Starts with the current value, so a panel mounted when translation is already 'ready'
  // announces nothing.
  const before = useRef(readiness)
  useEffect(() => {
    // Must be read before the next line overwrites the earlier value. Only the step from
    // 'starting' to 'ready' counts; becoming ready from any other state stays silent.
    const hasBecomeReady = readiness === 'ready' && before.current === 'starting'
    before.current = readiness
    if (readiness !== 'starting' && !hasBecomeReady) return undefined
    const shown = showToast(
      hasBecomeReady
        ? { title: translate('Translation ready'), description: translate('You can speak now.') }
        : {
            title: translate('Getting translation ready'),
            description: translate('Wait for “Translation ready” before speaking.'),
          },
    )
    // React runs this before the effect for the next value and on unmounting. Going from
    // 'starting' to 'ready' thus takes the waiting toast away before the ready one appears, and a
    // start that ends otherwise leaves no stale request to wait.
    return () => shown.dismiss()
  }, [readiness])
}
