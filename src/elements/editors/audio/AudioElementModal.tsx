/*
 * Builds the two-step wizard for a sound or a sound effect, with props.kind deciding which texts
 * and fields appear. One draft holds the payload being edited. An upload, a library pick, a typed
 * address and a built-in sound all reach it through the same clip source, and the steps and the
 * preview read it back. A missing name or file is worked out anew on each render, and it blocks
 * both leaving the first step and saving.
 */
import { Music, Volume2 } from 'lucide-react'
import { capitalize } from '@protocol/fields'
import { text, useTranslation } from '@/lib/language/translate'
import { BUILT_IN_TRIGGER_SOUNDS } from '@/lib/studio/soundLibrary'
import {
  AUDIO_CATEGORIES,
  AUDIO_MAX_UPLOAD_MB,
  readAudio,
  type AudioPayload,
} from '../../records/media/audio'
import {
  durationChip,
  EmptyPreview,
  FilePreview,
  NameField,
  SourceCard,
  TrimFields,
} from '../clips/clipParts'
import { useClipSource, withSoundTrim } from '../clips/useClipSource'
import type { ElementEditorProps } from '../router/ElementEditorProps'
import { OptionCardGroup, SelectField, SettingSliderRow, SettingToggleRow } from '../shared/controls'
import { ElementFileField } from '../shared/files/ElementFileField'
import type { FileRules } from '../shared/files/mediaFiles'
import { useFileUpload, type FileUpload } from '../shared/files/useFileUpload'
import { translateLabels } from '../shared/translateLabels'
import { useElementDraft, type ElementDraft } from '../shared/useElementDraft'
import { ElementWizardShell } from '../wizard/ElementWizardShell'
import { AudioPreviewTimeline } from './AudioPreviewTimeline'

const AUDIO_RULES: FileRules = {
  types: ['audio/mpeg', 'audio/wav', 'audio/aac', 'audio/ogg', 'audio/mp4', 'audio/x-m4a'],
  extensions: ['mp3', 'wav', 'aac', 'ogg', 'm4a'],
  maxMb: AUDIO_MAX_UPLOAD_MB,
  unsupported: () => text('Unsupported format. Please use MP3, WAV, AAC, OGG, or M4A.'),
}

/**
 * The order matters, not the ids: the modal shows SourceStep at index 0 and PlaybackStep at any
 * other index, and a refused save returns to index 0. The texts are translated at render, where
 * the hook is at hand.
 */
const STEPS = [
  { id: 'source', label: text('Source'), description: text('Name it and choose its file') },
  { id: 'playback', label: text('Playback'), description: text('Choose how it plays') },
]

/** The texts that differ between the editors of a sound and of a sound effect. */
const FORMS = {
  audio: {
    icon: Music,
    create: text('Create Audio Element'),
    edit: text('Edit Audio Element'),
    nameLabel: text('Audio Name *'),
    example: text('e.g., Background Music'),
    noName: text('Please enter a name for the audio.'),
    noFile: text('Please upload an audio file or enter a valid URL.'),
  },
  effect: {
    icon: Volume2,
    create: text('Create Sound Effect'),
    edit: text('Edit Sound Effect'),
    nameLabel: text('Sound Effect Name *'),
    example: text('e.g., Applause Sting'),
    noName: text('Please enter a name for the sound effect.'),
    noFile: text('Please upload a sound file or enter a valid URL.'),
  },
}

type Editor = ElementDraft<AudioPayload>

/**
 * Gives undefined for an id that is not in the list, so callers must bring their own fallback.
 */
const categoryOf = (id: string) => AUDIO_CATEGORIES.find((category) => category.id === id)
/**
 * A category outside the list still gets a readable label: an id such as crowd_noise is turned
 * into "crowd noise" and then capitalized.
 */
const categoryName = (id: string) => categoryOf(id)?.name ?? capitalize(id.replace('_', ' '))

/**
 * Taken from the hook's own return type, so that it follows the hook without a second declaration
 * to keep in step.
 */
type Source = ReturnType<typeof useClipSource<AudioPayload>>

/** The sound effects that every host has. One also names the element if the host has not. */
function BuiltInEffects({ draft, source }: { draft: AudioPayload; source: Source }) {
  const t = useTranslation()
  // A blank name, or one equal to the translated name of a built-in sound, counts as not the
  // host's own. The comparison goes through t() because the name is stored translated when a sound
  // is picked. "Drum Roll" may therefore be replaced by the next pick, but "My cue" may not.
  const hasOwnName = draft.name.trim() && BUILT_IN_TRIGGER_SOUNDS.every(({ name }) => t(name) !== draft.name)
  return (
    <OptionCardGroup
      label={t('Built-in sounds')}
      value={draft.file_url}
      options={BUILT_IN_TRIGGER_SOUNDS.map(({ url, name, description }) => ({
        value: url,
        label: t(name),
        description: t(description),
      }))}
      onChange={(address) => {
        // The address doubles as the option's value, so two built-in sounds must not share one, or
        // the first would be taken for both.
        const sound = BUILT_IN_TRIGGER_SOUNDS.find(({ url }) => url === address)
        const name = hasOwnName ? draft.name : t(sound?.name ?? '')
        source.tabs.onSourceChange('upload')
        // The name travels with the file in one call. In the saved payload the origin becomes
        // src_type, and the seconds become the duration.
        source.take({ address, from: 'preset', seconds: sound?.duration }, { name })
      }}
    />
  )
}

/**
 * The upload is handed down and not created in the step, because the modal also needs its
 * isUploading to hold back the Next button.
 */
interface SourceStepProps {
  editor: Editor
  isEffect: boolean
  source: Source
  upload: FileUpload
}

/**
 * Each way of giving a file ends in source: a typed address in takeAddress, a library pick in
 * takeFile, a built-in sound in take. An upload gets there through the onUploaded callback that
 * the modal sets. Whether the card shows, and whether its file can be replaced, is also decided by
 * source and not here.
 */
function SourceStep({ editor, isEffect, source, upload }: SourceStepProps) {
  const t = useTranslation()
  const { draft, patch, patchGroup, isEditing } = editor
  const form = FORMS[isEffect ? 'effect' : 'audio']
  // The draft's own category is added so that the select can show one that AUDIO_CATEGORIES lacks.
  // The Set keeps a known one from being listed twice.
  const categories = new Set([...AUDIO_CATEGORIES.map(({ id }) => id), draft.category])
  // For a new element, each choice of category also sets ducking to that category's default, or to
  // false if it has none. For a saved element ducking is left alone, since changing the category
  // would otherwise overwrite what the host chose earlier.
  const chooseCategory = (category: string) => {
    patch({ category })
    if (!isEditing) patchGroup('playback', { ducking: categoryOf(category)?.defaultDucking ?? false })
  }
  return (
    <>
      <div className="grid gap-4 sm:grid-cols-[3fr_2fr]">
        <NameField
          label={t(form.nameLabel)}
          placeholder={t(form.example)}
          value={draft.name}
          onChange={(name) => patch({ name })}
        />
        <SelectField
          label={t('Category')}
          value={draft.category}
          disabled={isEffect}
          options={[...categories].map((id) => ({ value: id, label: t(categoryName(id)) }))}
          onChange={chooseCategory}
        />
      </div>
      <ElementFileField
        {...source.tabs}
        upload={upload}
        uploadLabel={t('Click to upload audio')}
        uploadHint={`${t('Required before you can continue.')}\n${t('MP3, WAV, AAC, OGG, M4A . Max {size}MB', { size: AUDIO_MAX_UPLOAD_MB })}`}
        library={{ kind: 'audio', description: t('Select from your uploaded audio') }}
        address={{
          placeholder: 'https://example.com/audio.mp3',
          initial: source.typedAddress,
          check: (address) => source.takeAddress(address),
        }}
        onLibraryPick={(file) => void source.takeFile(file)}
        card={(replace) =>
          source.isCardShown && (
            <SourceCard
              media={<AudioPreviewTimeline audio={draft} />}
              facts={draft.file_size}
              onReplace={source.canReplace ? replace : undefined}
              onRemove={() => source.remove()}
            />
          )
        }
      />
      {isEffect && <BuiltInEffects draft={draft} source={source} />}
    </>
  )
}

function PlaybackStep({ editor: { draft, patchGroup } }: { editor: Editor }) {
  const t = useTranslation()
  const { playback } = draft
  // The trim lives in the same playback group as the switches and the volume, so TrimFields can
  // report through this function too. Callers pass just the fields that change.
  const change = (fields: Partial<AudioPayload['playback']>) => patchGroup('playback', fields)
  return (
    <>
      <div className="grid gap-2 sm:grid-cols-2">
        <SettingToggleRow
          label={t('Autoplay')}
          description={t('Play when activated')}
          checked={playback.autoplay}
          onCheckedChange={(autoplay) => change({ autoplay })}
        />
        <SettingToggleRow
          label={t('Loop')}
          description={t('Repeat when finished')}
          checked={playback.loop}
          onCheckedChange={(loop) => change({ loop })}
        />
      </div>
      <SettingSliderRow
        label={t('Volume')}
        unit="%"
        min={0}
        max={100}
        step={5}
        value={playback.volume}
        onChange={(volume) => change({ volume })}
      />
      <SettingToggleRow
        label={t('Audio Ducking')}
        description={t('Reduce mic volume when playing')}
        checked={playback.ducking}
        onCheckedChange={(ducking) => change({ ducking })}
      />
      <TrimFields title={t('Trim Audio')} duration={draft.duration} trim={playback} onChange={change} />
    </>
  )
}

function AudioPreview({ audio }: { audio: AudioPayload }) {
  const t = useTranslation()
  // Without an address there is nothing to play or measure, so neither the player nor the chips
  // for length and size are rendered.
  if (!audio.file_url)
    return (
      <EmptyPreview icon={Music}>
        {t('Upload or paste an audio URL to see the audio preview timeline here')}
      </EmptyPreview>
    )
  return (
    <FilePreview
      name={audio.name || t('Untitled Audio')}
      chips={[durationChip(audio.duration), audio.file_size, t(categoryName(audio.category))]}
    >
      <AudioPreviewTimeline audio={audio} isLarge />
    </FilePreview>
  )
}

/** Creates or edits a sound that plays on stage, or a one-shot sound effect. */
export default function AudioElementModal(props: ElementEditorProps) {
  const t = useTranslation()
  // This follows the kind the editor was opened for and picks the texts and fields. The category
  // on saving follows draft.sound_type instead.
  const isEffect = props.kind === 'sound_effect'
  const form = FORMS[isEffect ? 'effect' : 'audio']
  const editor = useElementDraft(props, {
    // A sound effect is read as a trigger whatever its value holds, also when the value is null
    // for a new one. For a plain sound no type is passed.
    read: (value) => readAudio(value, isEffect ? 'trigger' : undefined),
  })
  const { draft, step, setStep, setError } = editor
  // Must come before the upload hook, whose callback hands the finished file to this source.
  const source = useClipSource(editor, 'audio')
  const upload = useFileUpload({
    rules: AUDIO_RULES,
    onUploaded: (file) => source.takeFile(file),
    onError: setError,
  })
  // The name is checked before the file, so with both missing the host is told about the name
  // first. A name of spaces alone counts as missing. With both present this is false. The shell
  // uses it to block Next on the first step, and save checks it again.
  const fault = (!draft.name.trim() && form.noName) || (!draft.file_url && form.noFile)

  const save = () => {
    // A trigger is filed under sound_effect whatever category the draft carries. Any other type
    // keeps the category that was chosen.
    const category = draft.sound_type === 'trigger' ? 'sound_effect' : draft.category
    // The category is spread last so that it wins over the one inside the draft.
    if (!fault) return editor.save({ ...withSoundTrim(draft), category })
    // Name and file are both edited in the first step, so the host is taken back there to see the
    // message beside the fields.
    setStep(0)
    return setError(fault)
  }
  return (
    <ElementWizardShell
      {...editor.shell}
      title={t(editor.isEditing ? form.edit : form.create)}
      icon={form.icon}
      accentColor="#22c55e"
      steps={translateLabels(t, STEPS)}
      canProceed={(step > 0 || !fault) && !upload.isUploading}
      previewMode="raw"
      preview={<AudioPreview audio={draft} />}
      onSave={save}
    >
      {step === 0 ? (
        <SourceStep {...{ editor, isEffect, source, upload }} />
      ) : (
        <PlaybackStep editor={editor} />
      )}
    </ElementWizardShell>
  )
}
