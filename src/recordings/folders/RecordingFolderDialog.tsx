/*
 * Shows a dialog in which a folder gets its name and color, for a new folder as well as an
 * existing one. The form holds a draft of both values and passes it to onSave on submit. The
 * dialog does no request itself: the caller's onSave does the work, and its promise decides
 * whether the dialog closes.
 */
import { Check } from 'lucide-react'
import { useState } from 'react'
import { useAction } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { DialogFooter } from '@/components/ui/Dialog'
import { TextField } from '@/components/ui/TextField'
import { TitledDialog } from '@/components/ui/TitledDialog'
import { useTranslation } from '@/lib/language/translate'
import {
  DEFAULT_RECORDING_FOLDER_COLOR,
  RECORDING_FOLDER_COLORS,
  type FolderFields,
  type RecordingFolder,
} from './recordingFolders'

/**
 * The promise of onSave matters: the form is busy until it settles and stays open if it rejects.
 */
export interface RecordingFolderDialogProps {
  isOpen: boolean
  onClose: () => void
  onSave: (fields: FolderFields) => Promise<unknown>
  /** Null for a new one. */
  folder: RecordingFolder | null
}

/**
 * Each swatch is a real radio button, stretched invisibly over its color. The shared name makes
 * them one group, so the arrow keys move between the colors, and the outline and check mark show
 * the state that the hidden input cannot.
 */
function Swatches({ chosen, onChoose }: { chosen: string; onChoose: (color: string) => void }) {
  const t = useTranslation()
  return (
    <fieldset className="grid grid-cols-6 gap-2.5">
      <legend className="mb-2 text-sm font-medium">{t('Color')}</legend>
      {RECORDING_FOLDER_COLORS.map(([color, label]) => (
        <label
          key={color}
          title={t(label)}
          className="relative grid h-11 place-items-center rounded-lg text-white outline-offset-2 outline-foreground has-checked:outline-2 has-focus-visible:outline-ring"
          style={{ background: color }}
        >
          <input
            type="radio"
            name="color"
            aria-label={t(label)}
            className="absolute inset-0 size-full cursor-pointer opacity-0"
            checked={color === chosen}
            onChange={() => onChoose(color)}
          />
          {color === chosen && <Check aria-hidden className="size-4" />}
        </label>
      ))}
    </fieldset>
  )
}

function FolderForm({ folder, onSave, onClose }: Omit<RecordingFolderDialogProps, 'isOpen'>) {
  const t = useTranslation()
  // The folder is read for the first render only. From then on the draft is on its own, so a list
  // that is read again does not overwrite what the user types.
  const [name, setName] = useState(folder?.name ?? '')
  const [color, setColor] = useState(folder?.color ?? DEFAULT_RECORDING_FOLDER_COLOR)
  // Closing hangs on onDone, so after a failure the form stays open with its input and can be sent
  // again.
  const save = useAction(onSave, { failed: t('Failed to save folder.'), onDone: onClose })
  const saveLabel = folder ? t('Save') : t('Create')
  return (
    <form
      className="flex flex-col gap-5"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault()
        // A name of spaces is not sent, and outer spaces are cut: " Work " is saved as "Work".
        if (name.trim()) void save.run({ name: name.trim(), color })
      }}
    >
      <TextField
        label={t('Folder Name')}
        maxLength={80}
        placeholder={t('Enter folder name...')}
        value={name}
        onChange={setName}
      />
      <Swatches chosen={color} onChoose={setColor} />
      <DialogFooter>
        <Button type="button" variant="outline" disabled={save.isBusy} onClick={onClose}>
          {t('Cancel')}
        </Button>
        <Button type="submit" disabled={save.isBusy || !name.trim()}>
          {save.isBusy ? t('Saving...') : saveLabel}
        </Button>
      </DialogFooter>
    </form>
  )
}

/** Name and color of a folder. It is filled when it opens; later copies of the same folder change nothing. */
export function RecordingFolderDialog({ isOpen, ...props }: RecordingFolderDialogProps) {
  // The key gives each folder a form of its own: going from folder "a" to "b" mounts a new form
  // and so fills it anew, while a new copy of "a" keeps the draft.
  const t = useTranslation()
  return (
    <TitledDialog
      isOpen={isOpen}
      title={props.folder ? t('Edit Folder') : t('New Folder')}
      onClose={props.onClose}
      className="max-w-sm"
    >
      <FolderForm key={props.folder?.id} {...props} />
    </TitledDialog>
  )
}
