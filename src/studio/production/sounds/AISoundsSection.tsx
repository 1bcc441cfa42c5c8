/*
 * Lists the built-in and the generated ambient sounds and plays them through one player that all
 * rows share. New sounds come from the generator dialog, which is given `keep` to store them. The
 * generated list follows the library through a window event, so neither saving nor removing
 * touches the component's state directly.
 */
import { Play, Sparkles, Square, Trash2 } from 'lucide-react'
import { useEffect, useState, type ReactNode } from 'react'
import { idText, numberOf, textOf, type AnyRecord } from '@protocol/fields'
import { Button } from '@/components/ui/Button'
import { SettingSliderRow } from '@/elements/editors/shared/controls'
import { translate, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import {
  BUILT_IN_AMBIENT_SOUNDS,
  GENERATED_SOUNDS_EVENT,
  generatedSoundsOfType,
  removeGeneratedSound,
  saveGeneratedSound,
} from '@/lib/studio/soundLibrary'
import { toast } from '@/lib/toasts/toast'
import { useStudio } from '../../state/useStudio'
import { RowButton } from '../panel/panelButtons'
import { SoundPlayer } from './SoundPlayer'

/**
 * Reads the library once for the first render and again whenever `GENERATED_SOUNDS_EVENT` is
 * dispatched on the window. Sounds saved as trigger effects are not in this list.
 */
function useGeneratedAmbience(): AnyRecord[] {
  const [sounds, setSounds] = useState(() => generatedSoundsOfType('ambient'))
  useEffect(() => {
    const read = () => setSounds(generatedSoundsOfType('ambient'))
    window.addEventListener(GENERATED_SOUNDS_EVENT, read)
    // Needs the same `read` function that was added; a new arrow function here would leave the old
    // listener in place.
    return () => window.removeEventListener(GENERATED_SOUNDS_EVENT, read)
  }, [])
  return sounds
}

/**
 * Answers true only if the sound was stored. Both a null result and an exception become false,
 * which keeps the generator dialog open with the sound still in it.
 */
function keep(sound: AnyRecord): boolean {
  try {
    return saveGeneratedSound(sound) !== null
  } catch {
    // Uses `translate` rather than the hook, because this runs from an event and outside any
    // component.
    toast.error(translate('The sound could not be saved on this device.'))
    return false
  }
}

interface SoundRowProps {
  player: SoundPlayer
  sound: AnyRecord
  name: string
  note: string
  /**
   * Placed beside the play button, not inside it, since HTML does not allow a button within a
   * button.
   */
  children?: ReactNode
}

function SoundRow({ player, sound, name, note, children }: SoundRowProps) {
  // The player stores ids in the form `idText` gives them, so the row must convert its own before
  // comparing.
  const isPlaying = useLive(player).playingId === idText(sound.id)
  const Mark = isPlaying ? Square : Play
  return (
    <div className="flex items-center rounded-xl border bg-card pr-1">
      <button
        type="button"
        aria-pressed={isPlaying}
        className="group focus-ring flex min-w-0 flex-1 items-center gap-2.5 rounded-xl p-2.5 text-left"
        onClick={() => player.toggle(sound)}
      >
        <span className="grid size-9 shrink-0 place-items-center rounded-full bg-muted transition-colors group-aria-pressed:bg-primary group-aria-pressed:text-primary-foreground">
          <Mark aria-hidden className="size-3.5 fill-current" />
        </span>
        <span className="min-w-0">
          <span className="block truncate text-sm font-medium">{name}</span>
          <span className="block text-xs text-muted-foreground">{note}</span>
        </span>
      </button>
      {children}
    </div>
  )
}

/** The production panel's tab of ambient sounds. They play on the host's own device, while the tab is shown. */
export function AISoundsSection() {
  const t = useTranslation()
  const { panels } = useStudio()
  // One player for the whole tab: starting a row silences the one before, and the volume slider
  // applies to whichever sound plays.
  const [player] = useState(() => new SoundPlayer())
  const { volume, playingId } = useLive(player)
  const generated = useGeneratedAmbience()
  // Stops the sound when the tab is unmounted.
  useEffect(() => player.stop, [player])

  function remove({ id }: AnyRecord) {
    // The sound must stop before its row disappears, or it would play on with no button of its own
    // to stop it.
    if (idText(id) === playingId) player.stop()
    removeGeneratedSound(id)
  }

  return (
    <>
      <Button
        variant="outline"
        onClick={() => panels.openDialog('soundGenerator', { onSoundGenerated: keep })}
      >
        <Sparkles aria-hidden />
        {t('Generate AI Sound')}
      </Button>
      <SettingSliderRow
        label={t('Volume')}
        unit="%"
        min={0}
        max={100}
        value={volume}
        onChange={(value) => player.setVolume(value)}
      />
      <h3 className="text-sm font-semibold">{t('Ambient Library')}</h3>
      {BUILT_IN_AMBIENT_SOUNDS.map((sound) => (
        <SoundRow
          key={sound.id}
          player={player}
          sound={sound}
          name={t(sound.name)}
          note={t(sound.description)}
        />
      ))}
      {generated.length > 0 && <h3 className="text-sm font-semibold">{t('AI Generated Ambient')}</h3>}
      {generated.map((sound) => (
        <SoundRow
          key={idText(sound.id)}
          player={player}
          sound={sound}
          name={textOf(sound.name)}
          note={`${numberOf(sound.duration)}s`}
        >
          <RowButton
            icon={Trash2}
            label={t('Remove {name}', { name: textOf(sound.name) })}
            onClick={() => remove(sound)}
          />
        </SoundRow>
      ))}
    </>
  )
}
