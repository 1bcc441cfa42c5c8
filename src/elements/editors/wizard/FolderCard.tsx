/*
 * Lets the user choose a folder from a list or create one without leaving the dialog. The chosen
 * id belongs to the parent; only the text of the new folder's name is kept here. A created folder
 * is reported through the same callback as a picked one, so it is selected at once. When there are
 * no folders yet, the row for a new one stands open and cannot be closed. The surrounding dialog
 * must use the exported key handler, or Escape in that row would reach it too.
 */
import { FolderPlus } from 'lucide-react'
import { useId, useState, type KeyboardEvent } from 'react'
import { useAction } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { ErrorText } from '@/components/ui/ErrorText'
import { Input } from '@/components/ui/Input'
import { Label } from '@/components/ui/Label'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '@/components/ui/Select'
import { elementRecordId, isWritableLibraryItem } from '@/lib/elements/elementFolders'
import { getFolderLabel } from '@/lib/elements/recordFields'
import { text, useTranslation } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import type { ElementFolder } from '../../records/common/elementRecord'
import { FOLDER_NAME_MAX_LENGTH, folderNameFault } from '../../records/common/folderRules'
import type { CreateFolder } from '../router/ElementEditorProps'

/**
 * Set on the input and looked up by the dialog's handler, which can tell the field apart only by
 * this attribute.
 */
const KEEPS_ESCAPE_MARK = 'data-keeps-escape'

/** For the dialog around the card: Escape in the field of a new folder closes that field alone. */
export function keepEscapeInField(event: Event): void {
  // Preventing the default tells the dialog not to close. The field's own key handler still runs
  // and closes the row.
  if (event.target instanceof Element && event.target.hasAttribute(KEEPS_ESCAPE_MARK)) event.preventDefault()
}

function FolderItem({ folder }: { folder: ElementFolder }) {
  const t = useTranslation()
  const whole = getFolderLabel(folder)
  // Cuts long labels to 40 characters in all: 40 stay whole, while 41 become the first 37 plus
  // three dots. The full label remains in the title.
  const name = whole.length > 40 ? `${whole.slice(0, 37)}...` : whole
  // Folders that cannot be written to stay in the list but cannot be picked, and their label says
  // so.
  const isWritable = isWritableLibraryItem(folder)
  return (
    <SelectItem value={elementRecordId(folder)} title={whole} disabled={!isWritable}>
      {isWritable ? name : t('{name} (read-only)', { name })}
    </SelectItem>
  )
}

/**
 * Holds the typed name and runs the creation: check the name, create the folder, report its id,
 * close the row. A failure at any point leaves the typed text in place, so the user can correct it
 * and try again.
 */
function useNewFolder(onCreateFolder: CreateFolder | undefined, onCreated: (id: string) => void) {
  const t = useTranslation()
  /** Null while the field is closed. */
  const [typed, setTyped] = useState<string | null>(null)
  // Blank input and a closed field both give an empty name, for which create does nothing.
  const name = typed?.trim() ?? ''
  const { run, isBusy, error, clearError } = useAction(
    async () => {
      // Checked before the request, so a name that breaks the rules is never sent.
      const fault = folderNameFault(name)
      if (fault) throw new Error(t(fault.text, fault.vars))
      const folder = await onCreateFolder?.({ name }).catch((failure: unknown) => {
        logger.error('Failed to create folder:', failure)
        // Thrown again after logging, so that the action fails and the lines below do not run.
        throw failure
      })
      const id = elementRecordId(folder)
      // A result without an id counts as a failure, because the parent could not select such a
      // folder.
      if (!id) throw new Error(text('Could not create folder. Please try again.'))
      onCreated(id)
      setTyped(null)
    },
    { showsErrorInPlace: true, failed: t('Could not create folder. Please try again.') },
  )
  return {
    typed,
    // A string opens the row or updates its text, and null closes it. Either way an earlier error
    // goes, since it belonged to the old input.
    type(next: string | null) {
      setTyped(next)
      clearError()
    },
    create: () => name && void run(),
    isCreating: isBusy,
    error,
    clearError,
  }
}

interface FolderCardProps {
  folders: readonly ElementFolder[]
  folderId: string
  /** Shown while a folder is still to be chosen. */
  hint?: string
  isSaving: boolean
  onFolderChange: (folderId: string) => void
  onCreateFolder?: CreateFolder
}

/** The choice of an element's folder, where a new one can be made in place. */
export function FolderCard({
  folders,
  folderId,
  hint,
  isSaving,
  onFolderChange,
  onCreateFolder,
}: FolderCardProps) {
  const t = useTranslation()
  const id = useId()
  // Passing onFolderChange as the second argument is what selects a folder right after its
  // creation.
  const { typed, type, create, isCreating, error, clearError } = useNewFolder(onCreateFolder, onFolderChange)
  const hasFolders = folders.length > 0
  const isBusy = isSaving || isCreating
  // Open on request, or permanently while there are no folders. In the latter case typed may still
  // be null, so the input falls back to an empty text.
  const showsRow = !!onCreateFolder && (typed !== null || !hasFolders)
  const closeRow = () => type(null)
  const onKeyDown = ({ key }: KeyboardEvent) => {
    if (key === 'Enter') create()
    // Ignored without folders, as the row could not close. The input then lacks the Escape mark as
    // well, so the key is left to the dialog.
    if (key === 'Escape' && hasFolders) closeRow()
  }
  const choose = (chosen: string) => {
    onFolderChange(chosen)
    // An old creation error no longer matters once a folder is picked, and it would keep the hint
    // hidden.
    clearError()
  }
  return (
    <div className="flex flex-col gap-2 rounded-xl border bg-muted/40 p-3">
      <div className="flex items-center gap-2">
        <Label htmlFor={id} className="mr-1 shrink-0 after:ml-0.5 after:text-highlight after:content-['*']">
          {t('Folder')}
        </Label>
        <Select value={folderId} disabled={!hasFolders || isBusy} onValueChange={choose}>
          <SelectTrigger id={id} className="min-w-0 flex-1">
            <SelectValue placeholder={hasFolders ? t('Select a folder...') : t('No folders yet')} />
          </SelectTrigger>
          <SelectContent>
            {folders.filter(elementRecordId).map((folder) => (
              <FolderItem key={elementRecordId(folder)} folder={folder} />
            ))}
          </SelectContent>
        </Select>
        {onCreateFolder && !showsRow && (
          <Button
            type="button"
            variant="outline"
            title={t('Create a new folder')}
            disabled={isBusy}
            onClick={() => type('')}
          >
            <FolderPlus aria-hidden />
            <span className="max-sm:sr-only">{t('New')}</span>
          </Button>
        )}
      </div>
      {showsRow && (
        <div className="flex gap-2">
          <Input
            // oxlint-disable-next-line jsx-a11y/no-autofocus -- a press has just opened the field
            autoFocus
            {...(hasFolders && { [KEEPS_ESCAPE_MARK]: '' })}
            aria-label={t('New folder name...')}
            placeholder={t('New folder name...')}
            maxLength={FOLDER_NAME_MAX_LENGTH}
            disabled={isBusy}
            value={typed ?? ''}
            onChange={(event) => type(event.target.value)}
            onKeyDown={onKeyDown}
          />
          <Button type="button" variant="outline" disabled={isBusy || !typed?.trim()} onClick={create}>
            {isCreating ? t('Adding...') : t('Add')}
          </Button>
          {hasFolders && (
            <Button type="button" variant="ghost" disabled={isCreating} onClick={closeRow}>
              {t('Cancel')}
            </Button>
          )}
        </div>
      )}
      {error && <ErrorText>{error}</ErrorText>}
      {hint && !error && !showsRow && <p className="text-xs text-warning">{hint}</p>}
      {showsRow && !hasFolders && (
        <p className="text-xs text-muted-foreground">
          {t('Name a folder and click Add to save this element.')}
        </p>
      )}
    </div>
  )
}
