/*
 * Renders one of two controls: a button that asks for a new folder, or a dropdown of the writable
 * folders that also ends in such an entry. Which one appears depends on the filtered list and on
 * whether loading is finished. The owner holds the selection and creates the folder; the code here
 * only reports the wish through callbacks.
 */
import { ChevronDown, Folder, Plus } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '@/components/ui/DropdownMenu'
import { isWritableLibraryItem } from '@/lib/elements/elementFolders'
import { getFolderLabel, getRecordId } from '@/lib/elements/recordFields'
import { WENDRO_POPUP_LAYER } from '@/lib/elements/wendroCatalog'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import type { ElementFolder } from '../../records/common/elementRecord'

export interface WendroFolderChooserProps {
  folders: readonly ElementFolder[]
  /** False while the folders load: an empty list then doesn't mean that there are none. */
  areFoldersLoaded?: boolean
  selectedFolderId?: string | null
  /**
   * Takes precedence over the label found in `folders`, so the trigger can name a folder that
   * isn't in the list.
   */
  selectedFolderName?: string | null
  onSelectFolder: (folderId: string) => void
  /**
   * Wrapped in arrow functions below, so that the click or select event isn't passed to it as an
   * argument.
   */
  onCreateFolder: () => void
}

/** Says which folder new elements go to, and offers the others that can be written to. */
export function WendroFolderChooser(props: WendroFolderChooserProps & { className?: string }) {
  const { selectedFolderId, selectedFolderName, onSelectFolder, onCreateFolder, className } = props
  // An owner that says nothing about loading is treated as having its folders ready.
  const { areFoldersLoaded = true } = props
  const t = useTranslation()
  // Filtering comes before the test for an empty list, so an account with only read-only folders
  // is also asked to create one.
  const folders = props.folders.filter(isWritableLibraryItem)
  // Shared by both forms of the button. `as const` keeps the variant and size as literal types
  // instead of plain strings.
  const look = { variant: 'ghost', size: 'sm', className: cn('min-w-0 shrink px-2', className) } as const
  // While the folders load this returns false, which React renders as nothing, so the request to
  // create a folder doesn't flash up too early.
  if (folders.length === 0)
    return (
      areFoldersLoaded && (
        <Button {...look} onClick={() => onCreateFolder()}>
          <Plus aria-hidden />
          {t('Create folder first')}
        </Button>
      )
    )
  // Stays undefined if the selected folder is missing or not writable. With id "f1" absent from
  // the list and the name "Show" given, the trigger reads "Show" and no row is marked as current.
  const selected = folders.find((folder) => getRecordId(folder) === selectedFolderId)
  const name = selectedFolderName || getFolderLabel(selected)
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button {...look} aria-label={name ? t('Folder: {name}', { name }) : undefined}>
          <Folder aria-hidden className="text-muted-foreground" />
          <span className="max-w-44 truncate">{name || t('Choose a folder')}</span>
          <ChevronDown aria-hidden className="size-3.5 text-muted-foreground" />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="start" className="max-w-72" style={{ zIndex: WENDRO_POPUP_LAYER }}>
        <DropdownMenuLabel>{t('Create in folder')}</DropdownMenuLabel>
        {folders.map((folder) => (
          <DropdownMenuItem
            key={getRecordId(folder)}
            aria-current={folder === selected}
            className="aria-[current=true]:font-semibold aria-[current=true]:text-highlight"
            onSelect={() => onSelectFolder(getRecordId(folder))}
          >
            <Folder aria-hidden />
            <span className="truncate">{getFolderLabel(folder)}</span>
          </DropdownMenuItem>
        ))}
        <DropdownMenuSeparator />
        <DropdownMenuItem onSelect={() => onCreateFolder()}>
          <Plus aria-hidden />
          {t('New folder')}
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
