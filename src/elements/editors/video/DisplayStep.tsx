/*
 * Offers the playback settings of a video: how it fills the stage, whether it starts and repeats
 * by itself, its sound and its trim. Choices go into the draft through patch for the display mode
 * and through patchGroup for the nested playback and corner settings. The display mode steers the
 * rest: picture in picture adds a section for corner and size, while background locks loop and
 * sound. What the locked controls show is worked out from the draft and is not written back to it.
 */
import { Layers, Maximize, PictureInPicture2, Volume1, Volume2, VolumeX } from 'lucide-react'
import { text, useTranslation } from '@/lib/language/translate'
import { isBackgroundVideo, isLoopingVideo, PIP_SIZE, type VideoPayload } from '../../records/media/video'
import { TrimFields } from '../clips/clipParts'
import {
  EditorSection,
  OptionCardGroup,
  SelectField,
  SettingSliderRow,
  SettingToggleRow,
} from '../shared/controls'
import { translateLabels } from '../shared/translateLabels'
import type { ElementDraft } from '../shared/useElementDraft'

/**
 * Exported because the editor's preview looks up the label of the current mode here to show it as
 * a chip. A value that is renamed must still match the draft's display_mode and the comparison
 * with 'pip' below.
 */
export const VIDEO_DISPLAY_MODES = [
  { value: 'fullscreen', label: text('Fullscreen'), description: text('Fills the stage'), icon: Maximize },
  {
    value: 'pip',
    label: text('Picture in Picture'),
    description: text('Small, in a corner'),
    icon: PictureInPicture2,
  },
  { value: 'background', label: text('Background'), description: text('A silent loop'), icon: Layers },
] as const

/**
 * The value 'background' here is an audio level, shown as Quiet, and is separate from the display
 * mode of the same name. A video in picture in picture can use it.
 */
const VIDEO_AUDIO_MODES = [
  { value: 'normal', label: text('Normal'), description: text('With its sound'), icon: Volume2 },
  { value: 'muted', label: text('Muted'), description: text('Without sound'), icon: VolumeX },
  { value: 'background', label: text('Quiet'), description: text('To talk over'), icon: Volume1 },
] as const

const CORNERS = [
  { value: 'top_left', label: text('Top Left') },
  { value: 'top_right', label: text('Top Right') },
  { value: 'bottom_left', label: text('Bottom Left') },
  { value: 'bottom_right', label: text('Bottom Right') },
] as const

type StepProps = { editor: ElementDraft<VideoPayload> }

/**
 * Shown only in the 'pip' display mode. Each control patches its own field of pip_settings, so
 * moving the video to another corner sends no size.
 */
function PipSettings({ editor: { draft, patchGroup } }: StepProps) {
  const t = useTranslation()
  // The slider takes its limits from the video record instead of repeating the numbers here.
  const { min, max, step } = PIP_SIZE
  return (
    <EditorSection title={t('Picture-in-Picture Settings')}>
      <div className="grid items-end gap-4 sm:grid-cols-2">
        <SelectField
          label={t('Position')}
          value={draft.pip_settings.position}
          options={translateLabels(t, CORNERS)}
          onChange={(position) => patchGroup('pip_settings', { position })}
        />
        <SettingSliderRow
          {...{ min, max, step }}
          label={t('Size')}
          unit="%"
          value={draft.pip_settings.size}
          onChange={(size) => patchGroup('pip_settings', { size })}
        />
      </div>
    </EditorSection>
  )
}

/** How a video stands on the stage and how it plays. A background video keeps the choices that it overrides. */
export function DisplayStep({ editor }: StepProps) {
  const t = useTranslation()
  const { draft, patch, patchGroup } = editor
  // Decides three things below: the loop switch is disabled, the audio cards are disabled through
  // their fieldset, and a note explains why. The stored loop and audio_mode are not touched, so
  // they apply again once another display mode is picked.
  const isBackground = isBackgroundVideo(draft)
  // Shared by the switches, the audio cards and TrimFields, which means that the trim is stored in
  // the playback group too. Partial lets each of them send only the fields it changes.
  const change = (fields: Partial<VideoPayload['playback']>) => patchGroup('playback', fields)
  return (
    <>
      <OptionCardGroup
        label={t('Display Mode')}
        columns={3}
        value={draft.display_mode}
        options={translateLabels(t, VIDEO_DISPLAY_MODES)}
        onChange={(display_mode) => patch({ display_mode })}
      />
      {draft.display_mode === 'pip' && <PipSettings editor={editor} />}
      <div className="grid gap-2 sm:grid-cols-2">
        <SettingToggleRow
          label={t('Autoplay')}
          description={t('Play when added to stage')}
          checked={draft.playback.autoplay}
          onCheckedChange={(autoplay) => change({ autoplay })}
        />
        <SettingToggleRow
          label={t('Loop')}
          description={isBackground ? t('Always on for background videos') : t('Repeat when finished')}
          checked={isLoopingVideo(draft)}
          disabled={isBackground}
          onCheckedChange={(loop) => change({ loop })}
        />
      </div>
      <div>
        <fieldset
          disabled={isBackground}
          className="min-w-0 disabled:pointer-events-none disabled:opacity-50"
        >
          <OptionCardGroup
            label={t('Audio Mode')}
            columns={3}
            value={isBackground ? '' : draft.playback.audio_mode}
            options={translateLabels(t, VIDEO_AUDIO_MODES)}
            onChange={(audio_mode) => audio_mode && change({ audio_mode })}
          />
        </fieldset>
        {isBackground && (
          <p className="mt-2 text-xs text-muted-foreground">
            {t(
              'Background videos always play silently and loop, so they never compete with the presenter, and they show no playback controls on stage. Pick Picture in Picture instead if you need sound and controls.',
            )}
          </p>
        )}
      </div>
      <TrimFields title={t('Trim Video')} duration={draft.duration} trim={draft.playback} onChange={change} />
    </>
  )
}
