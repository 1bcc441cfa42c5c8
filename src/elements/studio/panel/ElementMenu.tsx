/*
 * Builds the menu of one element's row from the element's kind, its origin and the rights passed
 * in as props. Entries either change the library through `library.elements`, open a dialog by
 * setting the workspace's `dialog`, or show the element on the stage. The tables of preview and
 * share dialogs are looked up by type, so a new kind gets its dialog there and not here. A missing
 * right mostly disables an entry, while an entry that does not suit the element is left out.
 */
import {
  Copy,
  Eye,
  Folder,
  FolderInput,
  Pencil,
  ScrollText,
  Share2,
  Star,
  TextCursorInput,
  Trash2,
  type LucideIcon,
} from 'lucide-react'
import {
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
} from '@/components/ui/DropdownMenu'
import { isWritableLibraryItem } from '@/lib/elements/elementFolders'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { elementFolderIdOrNull, folderKey, type LibraryElement } from '../../records/common/elementRecord'
import { DEFAULT_FOLDER_COLOR } from '../../records/common/folderRules'
import { previewOnStage, useElementWorkspace } from '../ElementWorkspace'
import { PREVIEW_DIALOGS, SHARE_DIALOGS } from '../libraryExtras'
import { RowMenu } from './RowMenu'

/** An entry of a row's menu. */
export function MenuEntry({
  icon: Icon,
  label,
  ...item
}: {
  icon: LucideIcon
  label: string
  disabled?: boolean
  variant?: 'destructive'
  onSelect?: () => void
}) {
  // Everything but icon and label goes to the menu item as it is. The icon is hidden from screen
  // readers because the label already names the entry.
  return (
    <DropdownMenuItem {...item}>
      <Icon aria-hidden />
      {label}
    </DropdownMenuItem>
  )
}

/**
 * Lists the folders the element can be moved to. The trigger is disabled when there are none, so
 * the submenu cannot open empty.
 */
function MoveToMenu({ element, disabled }: { element: LibraryElement; disabled: boolean }) {
  const t = useTranslation()
  const { store, elements } = useElementWorkspace().library
  // Follows the store, so folders added or removed elsewhere show up here. Folders that cannot be
  // written to are left out, even if the element lies in one; no row is then marked as current.
  const folders = useLive(store, (state) => state.folders).filter(isWritableLibraryItem)
  return (
    <DropdownMenuSub>
      <DropdownMenuSubTrigger disabled={disabled || folders.length === 0}>
        <FolderInput aria-hidden />
        {t('Move to')}
      </DropdownMenuSubTrigger>
      <DropdownMenuSubContent className="max-w-64">
        {folders.map((folder) => {
          // The current folder stays in the list, disabled and labelled, so that the host sees
          // where the element is. An element without a folder yields null and marks no row.
          const isCurrent = folderKey(folder) === elementFolderIdOrNull(element)
          return (
            <DropdownMenuItem
              key={folderKey(folder)}
              disabled={isCurrent}
              onSelect={() => void elements.move(element, folderKey(folder))}
            >
              <Folder
                aria-hidden
                className="fill-current"
                style={{ color: folder.color ?? DEFAULT_FOLDER_COLOR }}
              />
              <span className="flex-1 truncate">{folder.name}</span>
              {isCurrent && <span className="text-xs">{t('Current')}</span>}
            </DropdownMenuItem>
          )
        })}
      </DropdownMenuSubContent>
    </DropdownMenuSub>
  )
}

interface ElementMenuProps {
  element: LibraryElement
  /**
   * When false, the menu states the refusal and disables renaming, editing, sharing, favouriting,
   * moving and deleting. Previewing remains possible.
   */
  isEditable: boolean
  /**
   * Decides only whether copying to the person's own elements is offered.
   */
  isShared: boolean
  /** Missing for a kind that has no editor. */
  onEdit?: () => void
  /**
   * Goes through `afterClosing`, unlike the other entries' handlers.
   */
  onRename: () => void
}

/** All that can be done to an element of the panel. */
export function ElementMenu({ element, isEditable, isShared, onEdit, onRename }: ElementMenuProps) {
  const t = useTranslation()
  const workspace = useElementWorkspace()
  const { library, dialog } = workspace
  // `isSharedCopy` holds an id and is used only for being present or not. Such an element gets no
  // entries for editing, duplicating or copying. A missing `fileAccessUnavailable` counts as
  // having the file.
  const {
    name,
    type,
    sharedSourceElementId: isSharedCopy,
    fileAccessUnavailable: lacksFile = false,
  } = element
  // Requires that the element is not editable, while 'Duplicate' requires that it is, so the two
  // copying entries never appear together. Editor access is needed too.
  const isCopiable = isShared && !isEditable && library.store.source.access === 'editor'
  // Looked up by type: 'audio' has a dialog and reads 'Preview', 'poll' has none and reads
  // 'Preview (only you)'.
  const hasPreviewDialog = !!PREVIEW_DIALOGS[type]
  // Serves two entries. 'Open Teleprompter' uses it as well, and since a prompter has no preview
  // dialog, it goes to the stage. The stage's promise is not awaited.
  const preview = () =>
    hasPreviewDialog
      ? dialog.set({ name: 'preview', element })
      : void previewOnStage(workspace.stage, element)
  // An element without a name gets a general label, so that the menu's button is still named for
  // screen readers.
  return (
    <RowMenu
      label={name ? t('{name} actions', { name }) : t('Element actions')}
      refusal={isEditable ? undefined : t('Only the owner can change this element.')}
    >
      {(afterClosing) => (
        <>
          <MenuEntry
            icon={TextCursorInput}
            label={t('Rename')}
            disabled={!isEditable}
            onSelect={afterClosing(onRename)}
          />
          {!isSharedCopy && (
            <MenuEntry
              icon={Pencil}
              label={t('Edit')}
              disabled={!isEditable || lacksFile || !onEdit}
              onSelect={onEdit}
            />
          )}
          <MenuEntry
            icon={Eye}
            label={hasPreviewDialog ? t('Preview') : t('Preview (only you)')}
            disabled={lacksFile}
            onSelect={preview}
          />
          {SHARE_DIALOGS[type] && (
            <MenuEntry
              icon={Share2}
              label={t('Share')}
              disabled={lacksFile || !isEditable}
              onSelect={() => dialog.set({ name: 'share', element })}
            />
          )}
          {type === 'prompter' && (
            <MenuEntry icon={ScrollText} label={t('Open Teleprompter')} onSelect={preview} />
          )}
          {!isSharedCopy && isEditable && (
            <MenuEntry
              icon={Copy}
              label={t('Duplicate')}
              disabled={lacksFile}
              onSelect={() => void library.elements.duplicate(element)}
            />
          )}
          {!isSharedCopy && isCopiable && (
            <MenuEntry
              icon={Copy}
              label={t('Copy to my elements')}
              disabled={lacksFile}
              onSelect={() => dialog.set({ name: 'copy', element })}
            />
          )}
          <MenuEntry
            icon={Star}
            label={element.is_favorite ? t('Unfavorite') : t('Favorite')}
            disabled={!isEditable}
            onSelect={() => void library.elements.toggleFavorite(element)}
          />
          <DropdownMenuSeparator />
          <MoveToMenu element={element} disabled={!isEditable} />
          <DropdownMenuSeparator />
          <MenuEntry
            icon={Trash2}
            label={t('Delete')}
            variant="destructive"
            disabled={!isEditable}
            onSelect={() => void library.elements.remove(element)}
          />
        </>
      )}
    </RowMenu>
  )
}
