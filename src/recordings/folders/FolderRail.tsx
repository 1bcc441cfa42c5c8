/*
 * Draws the list of folders and lets the user choose, add, edit and delete them. The chosen folder
 * belongs to the parent; the rail itself holds just the state of its dialog. Choosing goes out
 * through onChoose, and after a save or delete onChanged lets the parent read the lists again. The
 * menus and the entry for a new folder appear only if onChanged is given.
 */
import { Ellipsis, Folder, FolderPlus, Library, Pencil, Trash2 } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { Button } from '@/components/ui/Button'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '@/components/ui/DropdownMenu'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { RecordingFolderDialog } from './RecordingFolderDialog'
import {
  deleteRecordingFolder,
  type FolderFields,
  type RecordingFolder,
  saveRecordingFolder,
} from './recordingFolders'

/**
 * The color is set as the text color, so the outline takes it in full and fill-current/25 fills
 * the shape with a quarter of it.
 */
export const FolderMark = ({ color }: { color: string }) => (
  <Folder aria-hidden className="size-4 shrink-0 fill-current/25" style={{ color }} />
)

interface EntryProps {
  mark: ReactNode
  name: string
  isChosen: boolean
  onChoose: () => void
  children?: ReactNode
}

/**
 * One row of the rail. The children stand beside the button rather than in it, because the folder
 * menu has a button of its own and buttons must not be nested. When the row is not chosen,
 * aria-current is undefined and React leaves the attribute out.
 */
function Entry({ mark, name, isChosen, onChoose, children }: EntryProps) {
  return (
    <li
      className={cn(
        'flex shrink-0 items-center rounded-lg',
        isChosen ? 'bg-accent font-medium' : 'text-muted-foreground hover:bg-accent/60',
      )}
    >
      <button
        type="button"
        aria-current={isChosen || undefined}
        className="focus-ring flex h-9 max-w-56 min-w-0 flex-1 items-center gap-2.5 rounded-lg px-3 text-sm -outline-offset-2 pointer-coarse:h-11"
        onClick={onChoose}
      >
        {mark}
        <span className="truncate">{name}</span>
      </button>
      {children}
    </li>
  )
}

/**
 * A chosenId of null stands for all recordings, not for a missing choice.
 */
export interface FolderRailProps {
  folders: readonly RecordingFolder[]
  chosenId: string | null
  onChoose: (id: string | null) => void
  /** Reads the lists again after a change. Without it folders cannot be changed. */
  onChanged?: () => Promise<unknown>
}

/** The folders beside the library; on narrow screens a row above it. */
export function FolderRail({ folders, chosenId, onChoose, onChanged }: FolderRailProps) {
  const t = useTranslation()
  // Kept apart from isOpen so that closing leaves the folder in place. The dialog then keeps its
  // title and form until it is opened again, instead of turning into the one for a new folder.
  const [dialog, setDialog] = useState<{ isOpen: boolean; folder: RecordingFolder | null }>({
    isOpen: false,
    folder: null,
  })

  // Handles both uses of the dialog: with a folder its id makes the request a change, and with
  // null the id is undefined and a folder is created. Errors are not caught here, so they reach
  // the action in the dialog's form.
  async function save(fields: FolderFields) {
    await saveRecordingFolder(fields, dialog.folder?.id)
    await onChanged?.()
  }
  async function remove(folder: RecordingFolder) {
    // False after a declined question as well as after a failed request. In both cases the folder
    // still stands, so the choice and the lists stay as they are.
    if (!(await deleteRecordingFolder(folder))) return
    // Leaves the deleted folder before the lists are read again, so the parent does not go on with
    // an id that is gone. With "a" chosen, deleting "a" chooses null, while deleting "b" changes
    // nothing here.
    if (folder.id === chosenId) onChoose(null)
    await onChanged?.()
  }
  // Called for each folder so that the menu's items close over that folder; the trigger's label
  // carries its name to tell the menus apart for screen readers.
  const menuOf = (folder: RecordingFolder) => (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button
          variant="ghost"
          size="icon"
          className="text-muted-foreground"
          aria-label={t('Open folder actions for {name}', { name: folder.name })}
        >
          <Ellipsis aria-hidden />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        <DropdownMenuItem onSelect={() => setDialog({ isOpen: true, folder })}>
          <Pencil aria-hidden />
          {t('Edit Folder')}
        </DropdownMenuItem>
        <DropdownMenuItem variant="destructive" onSelect={() => void remove(folder)}>
          <Trash2 aria-hidden />
          {t('Delete folder')}
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  )

  return (
    <nav aria-label={t('Folders')} className="min-w-0">
      <ul className="flex gap-1 overflow-x-auto [scrollbar-width:none] @4xl:flex-col">
        <Entry
          mark={<Library aria-hidden className="size-4 shrink-0" />}
          name={t('All Recordings')}
          isChosen={chosenId === null}
          onChoose={() => onChoose(null)}
        />
        {folders.map((folder) => (
          <Entry
            key={folder.id}
            mark={<FolderMark color={folder.color} />}
            name={folder.name}
            isChosen={folder.id === chosenId}
            onChoose={() => onChoose(folder.id)}
          >
            {onChanged && menuOf(folder)}
          </Entry>
        ))}
        {onChanged && (
          <Entry
            mark={<FolderPlus aria-hidden className="size-4 shrink-0" />}
            name={t('New Folder')}
            isChosen={false}
            onChoose={() => setDialog({ isOpen: true, folder: null })}
          />
        )}
      </ul>
      <RecordingFolderDialog
        {...dialog}
        onSave={save}
        onClose={() => setDialog({ ...dialog, isOpen: false })}
      />
    </nav>
  )
}
