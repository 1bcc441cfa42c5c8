/*
 * Lets the user pick a folder, or name a new one, and saves an element into it. Each way in, be it
 * a press on a folder, the confirm button or a new name, runs the same `saveInto` action, which
 * disables the controls while it is busy. The chosen folder is remembered before the save begins,
 * so a failed save can be repeated from the confirm button without making the folder again.
 */
import { Check, Folder, FolderPlus } from 'lucide-react'
import { useState } from 'react'
import { useAction } from '@/components/actions/useAction'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { DialogFooter } from '@/components/ui/Dialog'
import { Input } from '@/components/ui/Input'
import { TitledDialog } from '@/components/ui/TitledDialog'
import { isWritableLibraryItem, pickElementFolder } from '@/lib/elements/elementFolders'
import { getFolderLabel } from '@/lib/elements/recordFields'
import { useTranslation } from '@/lib/language/translate'
import type { CreateFolder } from '../editors/router/ElementEditorProps'
import { folderKey, type ElementFolder } from '../records/common/elementRecord'
import { DEFAULT_FOLDER_COLOR, FOLDER_NAME_MAX_LENGTH } from '../records/common/folderRules'

/** One folder of a list to choose from. */
export function FolderChoice({
  folder,
  isCurrent,
  onClick,
}: {
  folder: ElementFolder
  isCurrent: boolean
  onClick: () => void
}) {
  const t = useTranslation()
  return (
    <Button
      variant="outline"
      title={getFolderLabel(folder)}
      aria-pressed={isCurrent}
      className="h-11 justify-start aria-pressed:border-highlight/70 aria-pressed:bg-primary/15"
      onClick={onClick}
    >
      <Folder
        aria-hidden
        className="fill-current/30 dark:brightness-150"
        style={{ color: folder.color ?? DEFAULT_FOLDER_COLOR }}
      />
      <span className="flex-1 truncate text-left">{getFolderLabel(folder)}</span>
      {folder.is_default && <Badge variant="outline">{t('Default')}</Badge>}
      {isCurrent && <Check aria-hidden className="text-highlight" />}
    </Button>
  )
}

function NewFolderRow({ onAdd }: { onAdd: (name: string) => void }) {
  const t = useTranslation()
  // Null shows the button; any string, also an empty one, shows the field.
  const [name, setName] = useState<string | null>(null)
  if (name === null) {
    return (
      <Button variant="outline" className="h-11 border-dashed" onClick={() => setName('')}>
        <FolderPlus aria-hidden />
        {t('Create New Folder')}
      </Button>
    )
  }
  // Enter gets here even while the Add button is disabled, so a blank name has to be stopped here
  // too. ' Launch ' is passed on as 'Launch'.
  const add = () => name.trim() && onAdd(name.trim())
  return (
    <div className="flex gap-2">
      <Input
        // oxlint-disable-next-line jsx-a11y/no-autofocus -- a press has just opened the field
        autoFocus
        aria-label={t('Folder Name')}
        placeholder={t('Folder name...')}
        maxLength={FOLDER_NAME_MAX_LENGTH}
        value={name}
        onChange={({ target }) => setName(target.value)}
        onKeyDown={({ key }) => key === 'Enter' && add()}
      />
      <Button variant="outline" disabled={!name.trim()} onClick={add}>
        {t('Add')}
      </Button>
    </div>
  )
}

interface ElementFolderChooserProps {
  folders: readonly ElementFolder[]
  title?: string
  description?: string
  confirmLabel?: string
  busyLabel?: string
  /** Returns false to keep the dialog open. */
  onSelect: (folder: ElementFolder) => Promise<unknown>
  /** The new folder must be in `folders` once this resolves. */
  onCreateFolder: CreateFolder
  /**
   * Called by Cancel, by dismissing the dialog while it isn't busy, and after a save unless
   * `onSelect` resolved to false.
   */
  onClose: () => void
}

/** Asks which folder an element goes to. It is open while it is mounted. */
export function ElementFolderChooser({
  folders,
  onSelect,
  onCreateFolder,
  onClose,
  ...words
}: ElementFolderChooserProps) {
  const t = useTranslation()
  // Stays undefined until a save has got its folder; `pickElementFolder` chooses without an id up
  // to then.
  const [selectedId, setSelectedId] = useState<string>()
  const current = pickElementFolder(folders, selectedId)
  const { run: saveInto, isBusy } = useAction(
    async (target: ElementFolder | string) => {
      // A string is the name of a folder still to be made, while a folder object is used as it is.
      // A second try passes the object, so nothing is created twice.
      const folder = typeof target === 'string' ? await onCreateFolder({ name: target }) : target
      // Without a folder nothing is saved, and the dialog stays open.
      if (!folder) return
      // Has to come before `onSelect`: should that fail, the folder is already the current one for
      // the next try. The id is also the key of `NewFolderRow`, so a changed id remounts that row
      // with its field closed and its text gone.
      setSelectedId(folderKey(folder))
      // Only a plain false keeps the dialog open; a callback that resolves to nothing closes it.
      // If `onSelect` rejects, `onClose` isn't reached.
      if ((await onSelect(folder)) !== false) onClose()
    },
    { failed: t('Could not save this element') },
  )
  return (
    <TitledDialog
      title={words.title ?? t('Choose Folder')}
      description={words.description ?? t('Select a folder to save this element')}
      onClose={() => isBusy || onClose()}
      className="max-w-md"
      aria-busy={isBusy}
    >
      <fieldset disabled={isBusy} className="-m-1 flex max-h-80 min-w-0 flex-col gap-1.5 overflow-y-auto p-1">
        {folders.filter(isWritableLibraryItem).map((folder) => (
          <FolderChoice
            key={folderKey(folder)}
            folder={folder}
            isCurrent={folder === current}
            onClick={() => void saveInto(folder)}
          />
        ))}
        <NewFolderRow key={selectedId} onAdd={(name) => void saveInto(name)} />
      </fieldset>
      <DialogFooter>
        <Button variant="outline" disabled={isBusy} onClick={onClose}>
          {t('Cancel')}
        </Button>
        <Button disabled={isBusy || !current} onClick={() => current && void saveInto(current)}>
          {isBusy ? (words.busyLabel ?? t('Saving…')) : (words.confirmLabel ?? t('Save to Folder'))}
        </Button>
      </DialogFooter>
    </TitledDialog>
  )
}
