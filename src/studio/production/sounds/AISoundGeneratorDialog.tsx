/*
 * Lets the host describe a sound, has a provider make it, plays it back and hands it on to be
 * saved. The form edits one request held by the dialog; `withPrompt` turns it into the words sent
 * to the provider. An answer with a URL is stored with the request that produced it, and from then
 * on the footer offers saving instead of generating. Saving goes through `onSoundGenerated`, whose
 * answer decides whether the dialog closes.
 */
import { Play, Sparkles, Square } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { AnyRecord } from '@protocol/fields'
import { useAction } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { Dialog, DialogContent, DialogFooter, DialogTitle } from '@/components/ui/Dialog'
import { Spinner } from '@/components/ui/Spinner'
import { TextField } from '@/components/ui/TextField'
import { OptionCardGroup, SelectField, SettingSliderRow } from '@/elements/editors/shared/controls'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { logger } from '@/lib/logging/logger'
import { RowButton } from '../panel/panelButtons'
import { SoundPlayer } from './SoundPlayer'
import {
  SOUND_INTENSITIES,
  SOUND_STYLES,
  SOUND_SUBJECTS,
  subjectOf,
  withPrompt,
  type SoundProvider,
  type SoundRequest,
} from './soundRequest'

/**
 * Two fields differ only in spelling: `soundType` is the subject that is heard, `sound_type` is
 * whether it is saved as ambient audio or as a trigger effect. `close` also reads the latter from
 * here.
 */
const FIRST_REQUEST: SoundRequest = {
  prompt: '',
  duration: 3,
  soundType: 'applause',
  sound_type: 'ambient',
  intensity: 'medium',
  style: 'natural',
}

/**
 * Keeps no state of its own: each control shows a value from `request` and reports its change
 * upwards. An empty prompt is valid, because `withPrompt` then builds a sentence from the other
 * fields.
 */
function RequestFields({
  request,
  onChange,
}: {
  request: SoundRequest
  /**
   * Receives only the field that changed, such as { duration: 3.5 }; the dialog merges it over the
   * rest.
   */
  onChange: (changes: Partial<SoundRequest>) => void
}) {
  const t = useTranslation()
  // The choice lists are built once at module level, so their labels are translated here, at each
  // render, in the language of the moment.
  const options = (choices: readonly { value: string; label: string }[]) =>
    choices.map(({ value, label }) => ({ value, label: t(label) }))
  return (
    <>
      <OptionCardGroup
        label={t('Save As')}
        value={request.sound_type}
        options={[
          { value: 'ambient', label: t('Ambient Scene Audio') },
          { value: 'trigger', label: t('Trigger Sound Effect') },
        ]}
        onChange={(sound_type) => onChange({ sound_type })}
      />
      <fieldset className="grid min-w-0 grid-cols-5 gap-1.5">
        <legend className="mb-2 text-sm leading-none font-medium">{t('Sound Type')}</legend>
        {SOUND_SUBJECTS.map(({ id, name, emoji }) => (
          <button
            key={id}
            type="button"
            aria-pressed={id === request.soundType}
            className="focus-ring truncate rounded-xl border bg-field py-2 text-xs transition-colors hover:bg-accent/60 aria-pressed:border-highlight/70 aria-pressed:bg-primary/15"
            onClick={() => onChange({ soundType: id })}
          >
            <span aria-hidden className="block text-xl">
              {emoji}
            </span>
            {t(name)}
          </button>
        ))}
      </fieldset>
      <TextField
        label={t('Custom Prompt (Optional)')}
        placeholder={t('Describe the sound you want...')}
        help={t('Leave empty to use default settings, or describe your ideal sound')}
        value={request.prompt}
        onChange={(prompt) => onChange({ prompt })}
      />
      <SettingSliderRow
        label={t('Duration')}
        unit="s"
        min={1}
        max={10}
        step={0.5}
        value={request.duration}
        onChange={(duration) => onChange({ duration })}
      />
      <div className="grid grid-cols-2 gap-3">
        <SelectField
          label={t('Intensity')}
          value={request.intensity}
          options={options(SOUND_INTENSITIES)}
          onChange={(intensity) => onChange({ intensity })}
        />
        <SelectField
          label={t('Style / Mood')}
          value={request.style}
          options={options(SOUND_STYLES)}
          onChange={(style) => onChange({ style })}
        />
      </div>
    </>
  )
}

/**
 * Shows the duration and intensity that were asked for, not those now in the form, so moving a
 * slider afterwards does not relabel a finished sound.
 */
function GeneratedSound({
  sound,
  request: { duration, intensity },
}: {
  sound: AnyRecord
  request: SoundRequest
}) {
  const t = useTranslation()
  // The initializer function makes one player for the life of this row; a bare `new SoundPlayer()`
  // in the body would make another at each render and lose the one that plays.
  const [player] = useState(() => new SoundPlayer())
  // This player is given no other sound, so a non-null id is enough to know that this one plays.
  const isPlaying = useLive(player).playingId !== null
  // Returns `stop` as the cleanup, so the audio does not play on after the row is gone. It can be
  // passed without its object because it is an arrow function field.
  useEffect(() => player.stop, [player])
  // The explicit `loop: false` below overrides the looping that `SoundPlayer` gives ambient
  // sounds, so the preview plays through once and its button returns to Play.
  return (
    <div className="flex items-center gap-3 rounded-xl border border-success/30 bg-success/10 p-3">
      <RowButton
        variant="outline"
        icon={isPlaying ? Square : Play}
        label={isPlaying ? t('Stop') : t('Play')}
        onClick={() => player.toggle({ ...sound, playback: { loop: false } })}
      />
      <div>
        <p className="text-sm font-semibold">{t('Generated Sound')}</p>
        <p className="text-xs text-muted-foreground">
          {t('{duration}s • {intensity} intensity', { duration, intensity })}
        </p>
      </div>
    </div>
  )
}

interface GeneratorProps {
  isOpen: boolean
  /** Without a provider nothing can be generated, and the dialog says so. */
  onGenerateSound?: SoundProvider
  /** Returns whether the sound was kept. */
  onSoundGenerated: (sound: AnyRecord) => boolean
  /**
   * Has to turn `isOpen` false, because the dialog keeps no open state itself.
   */
  onClose: () => void
}

/** Asks a provider for a sound and lets the host hear it. What was entered stays from one opening to the next. */
export function AISoundGeneratorDialog({
  isOpen,
  onGenerateSound,
  onSoundGenerated,
  onClose,
}: GeneratorProps) {
  const t = useTranslation()
  const [request, setRequest] = useState(FIRST_REQUEST)
  // Holds the sound together with the request it was made from, since the form can change
  // afterwards. Only a successful `keep` sets it back to null.
  const [generated, setGenerated] = useState<{ sound: AnyRecord; request: SoundRequest } | null>(null)
  const generate = useAction(
    async () => {
      try {
        // Without a provider the optional call gives undefined, which the next line turns into a
        // failure.
        const sound = await onGenerateSound?.(withPrompt(request))
        // An answer counts only if it names a file: {} is treated just like a provider that fails.
        if (!sound?.url) throw new Error('Audio generation provider did not return an audio URL.')
        // `request` is the one captured when the button was pressed, so edits made during the wait
        // do not get mixed into it.
        setGenerated({ sound, request })
      } catch (error) {
        logger.error('Failed to generate sound:', error)
        // Thrown again after logging so that `useAction` sees the failure and the alert below can
        // show it through `generate.error`.
        throw error
      }
    },
    { showsErrorInPlace: true },
  )

  function close() {
    // Only the "Save As" choice goes back to ambient; prompt, subject, duration, intensity and
    // style stay as entered.
    setRequest({ ...request, sound_type: FIRST_REQUEST.sound_type })
    onClose()
  }

  function keep({ sound, request: asked }: NonNullable<typeof generated>) {
    // The spread order matters. A name from the provider replaces the default one, while the
    // form's current `sound_type` replaces whatever the provider sent. For a rain request answered
    // with { url: '/made.mp3' }, the result is { name: 'Rain', url: '/made.mp3', sound_type:
    // 'ambient' }. When this returns false, the sound and the dialog stay, so the host can try
    // again.
    if (!onSoundGenerated({ name: t(subjectOf(asked).name), ...sound, sound_type: request.sound_type }))
      return
    setGenerated(null)
    close()
  }

  return (
    <Dialog open={isOpen} onOpenChange={close}>
      <DialogContent aria-describedby={undefined} className="max-w-xl gap-4 max-sm:p-4">
        <DialogTitle>{t('AI Sound Generator')}</DialogTitle>
        <RequestFields request={request} onChange={(changes) => setRequest({ ...request, ...changes })} />
        {generated && <GeneratedSound {...generated} />}
        {generate.error && (
          <p role="alert" className="text-sm text-destructive">
            {t('AI audio generation failed.')}
          </p>
        )}
        {!onGenerateSound && (
          <div className="rounded-xl border border-warning/30 bg-warning/10 px-3.5 py-2.5">
            <p className="text-sm font-medium text-warning">{t('AI audio generation provider required.')}</p>
            <p className="mt-0.5 text-xs text-muted-foreground">
              {t(
                'Sounds are made by an outside service, and none is connected here. The sounds of the Ambient Library work without one.',
              )}
            </p>
          </div>
        )}
        <DialogFooter>
          <Button variant="outline" onClick={close}>
            {t('Cancel')}
          </Button>
          {generated ? (
            <Button onClick={() => keep(generated)}>{t('Save Sound')}</Button>
          ) : (
            <Button disabled={!onGenerateSound || generate.isBusy} onClick={() => void generate.run()}>
              {generate.isBusy ? <Spinner /> : <Sparkles aria-hidden />}
              {generate.isBusy ? t('Generating...') : t('Generate Sound')}
            </Button>
          )}
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
