import { FolderPlus } from 'lucide-react'
import { useId, useState, type KeyboardEvent } from 'react'
import { Button } from '@/components/ui/Button'
import { ErrorText } from '@/components/ui/ErrorText'
import { Input } from '@/components/ui/Input'
import { Label } from '@/components/ui/Label'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '@/components/ui/Select'
import { elementRecordId, isWritableLibraryItem } from '@/lib/elements/elementFolders'
import { getRecordName } from '@/lib/elements/recordFields'
import { translateErrorMessage, type RawErrorMessage } from '@/lib/language/errorText'
import { text, useTranslation } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import type { ElementFolder } from '../../records/common/elementRecord'
import { FOLDER_NAME_MAX_LENGTH, folderNameFault } from '../../records/common/folderRules'
import type { CreateFolder } from '../router/ElementEditorProps'

const NOT_CREATED = text('Could not create folder. Please try again.')

const KEEPS_ESCAPE_MARK = 'data-keeps-escape'

/** For the dialog around the card: Escape in the field of a new folder closes that field alone. */
export function keepEscapeInField(event: Event): void {
  if (event.target instanceof Element && event.target.hasAttribute(KEEPS_ESCAPE_MARK)) event.preventDefault()
}

function FolderItem({ folder }: { folder: ElementFolder }) {
  const t = useTranslation()
  const whole = getRecordName(folder)
  const name = whole.length > 40 ? `${whole.slice(0, 37)}...` : whole
  const isWritable = isWritableLibraryItem(folder)
  return (
    <SelectItem value={elementRecordId(folder)} title={whole} disabled={!isWritable}>
      {isWritable ? name : t('{name} (read-only)', { name })}
    </SelectItem>
  )
}

type NewFolder = { at: 'closed' } | { at: 'typing' | 'creating'; name: string; error?: RawErrorMessage }

function useNewFolder(onCreateFolder: CreateFolder | undefined, onCreated: (id: string) => void) {
  const [row, setRow] = useState<NewFolder>({ at: 'closed' })
  const { name = '', error = null } = row.at === 'closed' ? {} : row
  const create = async () => {
    if (!name.trim() || row.at === 'creating' || !onCreateFolder) return
    const fail = (why: RawErrorMessage) => setRow({ at: 'typing', name, error: why })
    const fault = folderNameFault(name.trim())
    if (fault) return fail(fault)
    setRow({ at: 'creating', name })
    try {
      const id = elementRecordId(await onCreateFolder({ name: name.trim() }))
      if (!id) return fail(NOT_CREATED)
      onCreated(id)
      setRow({ at: 'closed' })
    } catch (failure) {
      logger.error('Failed to create folder:', failure)
      fail((failure instanceof Error && failure.message) || NOT_CREATED)
    }
  }
  return { at: row.at, name, error, setRow, create }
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
  const { at, name, error, setRow, create } = useNewFolder(onCreateFolder, onFolderChange)
  const hasFolders = folders.length > 0
  const isBusy = isSaving || at === 'creating'
  const showsRow = !!onCreateFolder && (at !== 'closed' || !hasFolders)
  const closeRow = () => setRow({ at: 'closed' })
  const onKeyDown = ({ key }: KeyboardEvent) => {
    if (key === 'Enter') void create()
    if (key === 'Escape' && hasFolders) closeRow()
  }
  const choose = (chosen: string) => {
    onFolderChange(chosen)
    if (error) setRow({ at: 'typing', name })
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
            onClick={() => setRow({ at: 'typing', name: '' })}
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
            value={name}
            onChange={(event) => setRow({ at: 'typing', name: event.target.value })}
            onKeyDown={onKeyDown}
          />
          <Button
            type="button"
            variant="outline"
            disabled={isBusy || !name.trim()}
            onClick={() => void create()}
          >
            {at === 'creating' ? t('Adding...') : t('Add')}
          </Button>
          {hasFolders && (
            <Button type="button" variant="ghost" disabled={at === 'creating'} onClick={closeRow}>
              {t('Cancel')}
            </Button>
          )}
        </div>
      )}
      {error && <ErrorText>{translateErrorMessage(t, error) || t(NOT_CREATED)}</ErrorText>}
      {hint && !error && !showsRow && <p className="text-xs text-warning">{hint}</p>}
      {showsRow && !hasFolders && (
        <p className="text-xs text-muted-foreground">
          {t('Name a folder and click Add to save this element.')}
        </p>
      )}
    </div>
  )
}
