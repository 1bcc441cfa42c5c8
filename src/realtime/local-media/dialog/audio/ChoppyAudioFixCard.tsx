/*
 * Offers one button that puts the microphone processing back to a fixed set of values, with an
 * explanation of what that does and when it helps. The press goes to the session's own handler if
 * there is one, else the values are written straight to the stored settings. Whether the fix is in
 * place is read live from those settings, so changing one of them elsewhere can bring the first
 * label back.
 */
import { Check, Wrench } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { text, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { CHOPPY_AUDIO_FIX, isChoppyAudioFixed } from '@/realtime/settings/studioSettings'
import { studioSettings, updateStudioSettings } from '@/realtime/settings/studioSettingsStore'
import type { MicrophoneFacts } from '../dialogProps'
import { SettingsSection } from '../SettingsRow'

/**
 * Each line is also its React key, so no two may be alike. The list is wording only; the values
 * applied are those of `CHOPPY_AUDIO_FIX`.
 */
const EFFECTS = [
  text('Disables aggressive noise suppression & auto mic boost'),
  text('Switches to "Voice" profile (lowest bandwidth, mono)'),
  text('Keeps echo cancellation on for speaker feedback'),
]

/** One press for the safest microphone settings. */
export function ChoppyAudioFixCard({ microphone }: { microphone: MicrophoneFacts }) {
  const t = useTranslation()
  // A missing `isFixingChoppyAudio` counts as not fixing.
  const { isFixingChoppyAudio: isFixing = false, lockedReason } = microphone
  // The fallback only updates the stored settings; a handler from the session takes over the whole
  // press.
  const fix = microphone.onFixChoppyAudio ?? (() => updateStudioSettings(CHOPPY_AUDIO_FIX))
  const isApplied = useLive(studioSettings, isChoppyAudioFixed)
  // The button stays usable once the fix is applied, so it can be pressed again. This label comes
  // last: a running fix is shown first, then a `lockedReason`, and both of those disable the
  // button.
  const restingLabel = isApplied ? t('Applied — tap to reapply') : t('Apply choppy-audio fix')
  return (
    <SettingsSection icon={Wrench} title={t('Choppy-audio fix')}>
      <div className="flex flex-col items-start gap-3 text-sm">
        <p className="text-pretty">
          {t(
            'Your audio sounds robotic, crackly, or choppy to others? This resets your mic processing to the safest settings — turns off heavy noise suppression and auto-leveling, switches to the lightest audio profile, and refreshes your microphone live.',
          )}
        </p>
        <div className="flex flex-col gap-1.5 text-xs text-muted-foreground">
          <h4 className="font-medium text-foreground">{t('What it does')}</h4>
          <ul className="flex flex-col gap-1">
            {EFFECTS.map((effect) => (
              <li key={effect} className="flex gap-2">
                <Check aria-hidden className="mt-px size-3.5 shrink-0 text-success" />
                {t(effect)}
              </li>
            ))}
          </ul>
          <p className="mt-1.5">
            <strong className="font-medium text-foreground">{t('When to use:')}</strong>{' '}
            {t(
              'When others report your voice sounds robotic, pixelated, or cut out. Works best when the issue is your mic processing, not your internet connection.',
            )}
          </p>
        </div>
        <Button
          variant="outline"
          wrap
          disabled={isFixing || !!lockedReason}
          aria-busy={isFixing}
          onClick={() => fix()}
        >
          {isFixing && <Spinner />}
          {isFixing ? t('Refreshing microphone…') : lockedReason || restingLabel}
        </Button>
      </div>
    </SettingsSection>
  )
}
