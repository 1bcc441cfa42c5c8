/*
 * Renders the choices for a screen share: what to share, how its sound is treated and, during a
 * share, freezing the picture or ending its sound. It holds no state of its own. Settings come in
 * through props, and each press or switch goes back out through a callback, so the parent has to
 * store the change and render again. Two kinds of condition shape the list: optional callbacks
 * bring in the rows for a running share, and platform checks decide on the tab row, the computer
 * audio row and the sound section.
 */
import { AppWindow, AudioLines, Monitor, PanelTop, Pause, Play, VolumeX, type LucideIcon } from 'lucide-react'
import { useId } from 'react'
import { Switch } from '@/components/ui/Switch'
import { text, useTranslation } from '@/lib/language/translate'
import { hasDesktopScreenSharePicker, type ScreenShareType } from '@/lib/platform/desktopScreenShare'
import { AUDIO_FIDELITY, type AudioFidelity } from '@/lib/settings/features'
import { canCaptureSystemAudio, canShareComputerAudio, explainMissingSound } from './screenSupport'

/** How the next share treats the computer's sound. */
export interface ShareSoundSettings {
  /**
   * Shown as the state of the switch; a change is reported, not kept here.
   */
  shareSystemAudio: boolean
  /**
   * Compared with the ids in QUALITIES to mark one button as pressed, so a value outside that list
   * leaves both unpressed.
   */
  shareAudioQuality: AudioFidelity
}

export interface ShareOptionsMenuProps {
  /**
   * The current values, which the controls show as they are; without a new value from the parent a
   * click changes nothing on screen.
   */
  settings: ShareSoundSettings
  /**
   * Receives just the field that changed, for example { shareSystemAudio: true }, so the parent
   * must merge it into the settings and not replace them.
   */
  onSettingsChange: (change: Partial<ShareSoundSettings>) => void
  onShare: (type: ScreenShareType) => void
  /**
   * Adds the note that a new quality applies to the next share; the controls stay usable
   * meanwhile.
   */
  isSharing: boolean
  /**
   * Picks between the freeze and resume wording, so it matters only when onToggleFreeze is given.
   */
  isFrozen: boolean
  /**
   * Leaving it out hides the freeze row.
   */
  onToggleFreeze?: () => void
  /**
   * Leaving it out hides the row that stops the sound. With both callbacks missing, the divider
   * above the sharing choices goes as well.
   */
  onStopSharedAudio?: () => void
  /** The person can put a video on the stage, which is the way to play one with sound everywhere. */
  canAddVideo: boolean
}

/**
 * The labels and hints go through t() while rendering, so they follow the language in use although
 * this list is built once.
 */
const QUALITIES = [
  { id: AUDIO_FIDELITY.STANDARD, label: text('Standard'), hint: text('Everyday media, lower bandwidth') },
  {
    id: AUDIO_FIDELITY.HIGH_FIDELITY,
    label: text('Music'),
    hint: text('Stereo, high fidelity, minimal processing'),
  },
]

/**
 * Expects title and hint to be translated already, since it prints them unchanged. The icon is
 * hidden from screen readers, as the title says the same.
 */
function Choice({
  icon: Icon,
  title,
  hint,
  onClick,
}: {
  icon: LucideIcon
  title: string
  hint: string
  onClick: () => void
}) {
  return (
    <button
      type="button"
      className="focus-ring flex w-full items-center gap-3 rounded-lg p-2 text-left hover:bg-accent"
      onClick={onClick}
    >
      <span className="grid size-9 shrink-0 place-items-center rounded-lg bg-secondary">
        <Icon aria-hidden className="size-4.5" />
      </span>
      <span className="min-w-0">
        <span className="block text-sm font-medium">{title}</span>
        <span className="block text-xs text-muted-foreground">{hint}</span>
      </span>
    </button>
  )
}

/**
 * Takes the props of the whole menu, so the menu can spread its own props into it.
 */
function SoundSettings({ settings, onSettingsChange, isSharing }: ShareOptionsMenuProps) {
  const t = useTranslation()
  // A generated id keeps the link between the button group and its caption unique, even with two
  // menus on one page.
  const labelId = useId()
  return (
    <div className="space-y-3 p-2">
      <label className="flex items-center justify-between gap-3 text-sm font-medium">
        {t('Share System Audio')}
        <Switch
          checked={settings.shareSystemAudio}
          onCheckedChange={(shareSystemAudio) => onSettingsChange({ shareSystemAudio })}
        />
      </label>
      <div role="group" aria-labelledby={labelId}>
        <p id={labelId} className="mb-1.5 text-xs text-muted-foreground">
          {t('Audio quality')}
          {isSharing && ` · ${t('applies to your next share')}`}
        </p>
        <div className="grid grid-cols-2 gap-1 rounded-[10px] bg-foreground/6 p-1">
          {QUALITIES.map(({ id, label, hint }) => (
            <button
              key={id}
              type="button"
              title={t(hint)}
              aria-pressed={settings.shareAudioQuality === id}
              className="focus-ring h-8 rounded-md text-sm font-medium text-muted-foreground aria-pressed:bg-background aria-pressed:text-foreground aria-pressed:shadow-sm dark:aria-pressed:bg-accent pointer-coarse:h-11"
              onClick={() => onSettingsChange({ shareAudioQuality: id })}
            >
              {t(label)}
            </button>
          ))}
        </div>
      </div>
    </div>
  )
}

const Divider = () => <hr className="mx-2 my-1.5" />

/** What to share and how it sounds; while sharing also freezing the picture and stopping its sound. */
export function ShareOptionsMenu(props: ShareOptionsMenuProps) {
  const { onShare, isFrozen, onToggleFreeze, onStopSharedAudio, canAddVideo } = props
  const t = useTranslation()
  // Decides twice: whether the tab row recommends itself for videos with sound, and whether the
  // sound settings or an explanation of the missing sound close the menu.
  const hasSound = canCaptureSystemAudio()
  return (
    <>
      <h2 className="px-2 pt-1 pb-1.5 text-xs font-medium text-muted-foreground">{t('Share Options')}</h2>
      {onToggleFreeze && (
        <Choice
          icon={isFrozen ? Play : Pause}
          title={isFrozen ? t('Resume for Viewers') : t('Freeze for Viewers')}
          hint={
            isFrozen
              ? t('Viewers see your screen update live again')
              : t('Freezes your screen for viewers; the share itself keeps running')
          }
          onClick={onToggleFreeze}
        />
      )}
      {onStopSharedAudio && (
        <Choice
          icon={VolumeX}
          title={t('Stop shared audio')}
          hint={t('Your screen stays on the stage')}
          onClick={onStopSharedAudio}
        />
      )}
      {(onToggleFreeze || onStopSharedAudio) && <Divider />}
      <Choice
        icon={Monitor}
        title={t('Entire Screen')}
        hint={t('Prefer a connected display')}
        onClick={() => onShare('screen')}
      />
      <Choice
        icon={AppWindow}
        title={t('Application Window')}
        hint={t('Prefer a specific app')}
        onClick={() => onShare('window')}
      />
      {!hasDesktopScreenSharePicker() && (
        <Choice
          icon={PanelTop}
          title={t('Browser Tab')}
          hint={hasSound ? t('Best for videos with sound') : t('Prefer a browser tab')}
          onClick={() => onShare('tab')}
        />
      )}
      {canShareComputerAudio() && (
        <Choice
          icon={AudioLines}
          title={t('Computer Audio')}
          hint={t('Sound only, your screen stays private')}
          onClick={() => onShare('computer-audio')}
        />
      )}
      <Divider />
      {hasSound ? (
        <SoundSettings {...props} />
      ) : (
        <p className="p-2 text-xs text-muted-foreground">{t(explainMissingSound(canAddVideo))}</p>
      )}
    </>
  )
}
