/*
 * Lets a person cut a new clip from a recording or edit an existing one, in a dialog that sets the
 * trim panel beside the clip's fields. Both sides work on one ClipForm held by Editor: controls
 * hand back partial changes, which are merged into that state. Saving checks the form with
 * findClipFault, builds the draft with toClipDraft and hands it to onSave; the dialog closes once
 * the action is done. A person's edits mark the form as changed for the unsaved-work guard, while
 * the length measured from the video does not.
 */
import { X } from 'lucide-react'
import { useState } from 'react'
import { CLIP_PLATFORM_IDS, type ClipPlatformId } from '@protocol/clips'
import { useAction } from '@/components/actions/useAction'
import { useDeletedRecord } from '@/components/forms/useDeletedRecord'
import { useUnsavedWork } from '@/components/forms/useUnsavedWork'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { ChoiceField } from '@/components/ui/ChoiceField'
import { DialogFooter } from '@/components/ui/Dialog'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { TextAreaField } from '@/components/ui/TextAreaField'
import { TextField } from '@/components/ui/TextField'
import { text, useTranslation } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import type { RecordingFolder } from '../../folders/recordingFolders'
import { ClipDialog, FolderField } from '../clipControls'
import { PlatformName, UncroppedNote } from '../clipMarks'
import { CLIP_PLATFORMS, type ClipDraft, type RepurposedClip } from '../clipRecord'
import {
  type ClipForm,
  type EditorSubject,
  findClipFault,
  needsNewCut,
  openClipForm,
  toClipDraft,
} from './clipForm'
import { TrimPanel } from './TrimPanel'

/**
 * The labels are only wrapped in text here, because the translating t comes from a hook;
 * ClipFields translates them when it renders.
 */
const CLIP_ASPECT_RATIOS = [
  ['16:9', text('Landscape (16:9)')],
  ['9:16', text('Portrait (9:16)')],
  ['1:1', text('Square (1:1)')],
  ['4:5', text('Portrait (4:5)')],
] as const

interface FormProps {
  form: ClipForm
  /**
   * Takes just the fields that differ. Editor merges them over the newest form, so a control never
   * has to send back values it doesn't own.
   */
  change: (changes: Partial<ClipForm>) => void
}

function TagsField({ form: { tags }, change }: FormProps) {
  const t = useTranslation()
  // Text still in the box is not part of the form. It becomes a tag on Enter, so a save before
  // that leaves it out.
  const [typed, setTyped] = useState('')
  // Runs on Enter, except while an input method is composing, when Enter confirms the composed
  // characters instead of ending the tag.
  function add() {
    // The Set drops exact repeats, which also keeps the tags usable as React keys: with "a" and
    // "b" present, typing " a " changes nothing, whereas "A" is added. Blank input adds no tag,
    // but the box is still emptied.
    if (typed.trim()) change({ tags: [...new Set([...tags, typed.trim()])] })
    setTyped('')
  }
  return (
    <Field label={t('Tags')}>
      {(field) => (
        <>
          <Input
            {...field}
            maxLength={60}
            placeholder={t('Type tag and press Enter...')}
            value={typed}
            onChange={({ target }) => setTyped(target.value)}
            onKeyDown={({ key, nativeEvent }) => key === 'Enter' && !nativeEvent.isComposing && add()}
          />
          <div className="flex flex-wrap gap-1.5 empty:hidden">
            {tags.map((tag) => (
              <Badge key={tag} variant="secondary" className="h-7 gap-0 pr-0">
                <span className="truncate">{tag}</span>
                <button
                  type="button"
                  aria-label={t('Remove {name}', { name: tag })}
                  className="focus-ring grid size-7 shrink-0 place-items-center rounded-full -outline-offset-2 hover:text-destructive"
                  onClick={() => change({ tags: tags.filter((one) => one !== tag) })}
                >
                  <X aria-hidden className="size-3" />
                </button>
              </Badge>
            ))}
          </div>
        </>
      )}
    </Field>
  )
}

/**
 * The folder choice is hidden when the form names a folder that is not in the list. The form's
 * folderId stays untouched then, so a save keeps the clip in that folder.
 */
function ClipFields({ form, change, folders }: FormProps & { folders: readonly RecordingFolder[] }) {
  const t = useTranslation()
  // Only the custom platform leaves the ratio to the person; for the others the ratio field is
  // disabled and follows the platform.
  const isCustom = form.platform === 'custom'
  // A team member edits the owner's clip, and sees none of the owner's folders.
  const isInUnknownFolder = form.folderId !== '' && !folders.some(({ id }) => id === form.folderId)
  // Platform and ratio go out in one change, so the form never holds a new platform with the
  // former one's ratio. Switching to custom keeps the current ratio as a starting point: after a
  // 9:16 platform it stays 9:16 until another is chosen.
  const choosePlatform = (platform: ClipPlatformId) =>
    change({ platform, ratio: platform === 'custom' ? form.ratio : CLIP_PLATFORMS[platform].ratio })
  return (
    <div className="flex min-w-0 flex-col gap-4">
      <TextField
        label={t('Clip Title *')}
        maxLength={200}
        placeholder={t('Enter clip title')}
        value={form.title}
        onChange={(typed) => change({ title: typed })}
      />
      <TextAreaField
        label={t('Description')}
        help={t('Everyone who opens a link to the clip reads it.')}
        rows={3}
        maxLength={5000}
        placeholder={t('Add a description for your clip')}
        value={form.description}
        onChange={(value) => change({ description: value })}
      />
      <div className="grid gap-4 sm:grid-cols-2">
        <ChoiceField
          label={t('Target Platform')}
          value={form.platform}
          choices={CLIP_PLATFORM_IDS.map((id) => [id, <PlatformName key={id} platform={id} />])}
          onChange={choosePlatform}
        />
        <ChoiceField
          label={t('Aspect Ratio')}
          help={!isCustom && t('Auto-set based on platform')}
          disabled={!isCustom}
          value={form.ratio}
          choices={CLIP_ASPECT_RATIOS.map(([ratio, label]) => [ratio, t(label)])}
          onChange={(ratio) => change({ ratio })}
        />
      </div>
      {form.ratio !== '16:9' && <UncroppedNote />}
      {!isInUnknownFolder && (
        <FolderField
          label={t('Folder (Optional)')}
          placeholder={t('Select a folder...')}
          folders={folders}
          value={form.folderId}
          onChange={(folderId) => change({ folderId })}
        />
      )}
      <TagsField form={form} change={change} />
    </div>
  )
}

interface ManualClipEditorProps extends EditorSubject {
  folders?: readonly RecordingFolder[]
  /** Stores the draft, over the given clip or as a new one. The editor stays open when that fails. */
  onSave: (draft: ClipDraft, clip?: RepurposedClip) => Promise<unknown>
  onClose: () => void
}

function Editor({ folders = [], onSave, onClose, recording, clip: opened }: ManualClipEditorProps) {
  const t = useTranslation()
  const { deletedId, find } = useDeletedRecord()
  // Once the opened clip is the deleted one, the editor carries on as for a new clip: onSave gets
  // no clip and the draft asks for a cut with status "pending", so the typed work can still be
  // stored. Without an opened clip the result is undefined either way.
  const clip = opened?.id === deletedId ? undefined : opened
  const subject = { recording, clip }
  // The initialiser runs once per mount. When clip turns undefined after a deletion, the fields
  // therefore keep what was typed.
  const [form, setForm] = useState(() => openClipForm(subject))
  const [isChanged, setIsChanged] = useState(false)
  // Merges into the state as it is at that moment, so two changes in the same event don't
  // overwrite each other. Used on its own for the measured video length, which must not raise the
  // unsaved-work question.
  const fill = (changes: Partial<ClipForm>) => setForm((before) => ({ ...before, ...changes }))
  // For edits by a person. The mark is never taken back, so typing the old value again still
  // counts as a change.
  const change = (changes: Partial<ClipForm>) => {
    fill(changes)
    setIsChanged(true)
  }
  const leave = useUnsavedWork(isChanged)

  // Tells a plain update from one that starts a new cut, by the same test toClipDraft uses for the
  // status. With an end stored at 30, moving it to 30.04 stays within the tolerance and reads as a
  // plain update; 31 announces the reprocessing.
  function describeSaved() {
    if (!clip) return t('Clip draft saved for processing.')
    return needsNewCut(form, clip)
      ? t('Clip updated. Reprocessing with new trim...')
      : t('Clip updated successfully!')
  }

  const save = useAction(
    async () => {
      // A fault is thrown before onSave is called, so an invalid form stores nothing and is not
      // logged as a failed save.
      const fault = findClipFault(form)
      if (fault) throw new Error(fault)
      const stored = onSave(toClipDraft(form, subject), clip)
      // Only an existing clip goes through find, with its id and the running save, since a new one
      // has no record that could be gone. The error is logged and thrown again, because the action
      // must still see the failure; swallowing it would count as done and close the editor.
      await (clip ? find(clip.id, stored) : stored).catch((error: unknown) => {
        logger.error('Failed to save clip draft:', error)
        throw error
      })
    },
    {
      done: describeSaved(),
      failed: t('Failed to save clip draft. Please try again.'),
      onDone: onClose,
    },
  )

  // While a save is running this does nothing, so the dialog stays until the outcome is known.
  // Otherwise onClose is handed to the guard instead of being called directly, so that unsaved
  // changes can hold it back.
  const close = () => save.isBusy || void leave(onClose)

  return (
    <ClipDialog
      title={clip ? t('Edit Clip') : t('Create Clip from Recording')}
      description={
        clip
          ? t('After a new trim, platform or format, the clip is cut again.')
          : t('Trim a section of the recording, choose a platform, and save the clip draft for processing.')
      }
      className="max-w-5xl"
      onClose={close}
    >
      <div className="grid grid-cols-1 gap-6 lg:grid-cols-[3fr_2fr]">
        <TrimPanel
          src={recording?.file_url ?? ''}
          trim={form.trim}
          onChange={(trim) => change({ trim })}
          onMeasure={(trim) => fill({ trim })}
        />
        <ClipFields form={form} change={change} folders={folders} />
      </div>
      <DialogFooter>
        <Button variant="outline" disabled={save.isBusy} onClick={close}>
          {t('Cancel')}
        </Button>
        <Button disabled={save.isBusy} onClick={() => void save.run()}>
          {save.isBusy ? t('Saving...') : t('Save Clip Draft')}
        </Button>
      </DialogFooter>
    </ClipDialog>
  )
}

/** Cuts a clip by hand, or edits one. Its fields are filled anew only for another clip or recording, never a new copy. */
export const ManualClipEditor = (props: ManualClipEditorProps) => (
  <Editor key={props.clip?.id ?? props.recording?.id} {...props} />
)
