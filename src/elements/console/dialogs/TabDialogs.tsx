/*
 * Turns the dialog value of the tab into the dialog to draw. The tab holds one such value at a
 * time, so two of these dialogs cannot be open together, and null draws nothing. The name in the
 * value picks the branch, and except for the preview each branch hands the element or folder of
 * that value back to a method of the tab when the user confirms.
 */
import { useAction } from '@/components/actions/useAction'
import { PartBoundary } from '@/components/parts/PartBoundary'
import { Button } from '@/components/ui/Button'
import { DialogFooter } from '@/components/ui/Dialog'
import { TitledDialog } from '@/components/ui/TitledDialog'
import { useTranslation } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { useLive } from '@/lib/live/useLive'
import { ElementModals } from '../../editors/router/ElementModals'
import { ElementFolderDialog } from '../../folders/ElementFolderDialog'
import { elementKey, type LibraryElement } from '../../records/common/elementRecord'
import type { LibraryTab } from '../state/LibraryTab'
import { libraryRecordName } from '../state/viewItems'
import { MoveElementDialog } from './MoveElementDialog'

/**
 * Imported when a preview is first drawn, so the other dialogs do not wait for its code.
 * PartBoundary surrounds it where it is used.
 */
const ElementPreviewDialog = lazyPage(() => import('./ElementPreviewDialog'))

function DeleteElementDialog({
  element,
  onConfirm,
  onClose,
}: {
  element: LibraryElement
  /**
   * Has to close the dialog after the deletion, because the dialog itself calls onClose only when
   * it is dismissed.
   */
  onConfirm: () => Promise<void>
  onClose: () => void
}) {
  const t = useTranslation()
  // While isBusy is set, both buttons are disabled and dismissal is ignored, so a second press
  // cannot start a second deletion.
  const { run, isBusy } = useAction(onConfirm)
  // An empty name gets the fallback too, which ?? would let through.
  const name = libraryRecordName(element) || t('this element')
  return (
    <TitledDialog
      title={t('Delete element?')}
      description={t('Delete “{name}”? This cannot be undone.', { name })}
      onClose={() => isBusy || onClose()}
      role="alertdialog"
      className="max-w-md"
      closeButton={false}
    >
      <DialogFooter>
        <Button variant="outline" disabled={isBusy} onClick={onClose}>
          {t('Cancel')}
        </Button>
        <Button variant="destructive" disabled={isBusy} onClick={() => void run()}>
          {isBusy ? t('Deleting…') : t('Delete')}
        </Button>
      </DialogFooter>
    </TitledDialog>
  )
}

/** Draws the dialog that the tab has open. */
export function TabDialogs({ tab }: { tab: LibraryTab }) {
  const dialog = useLive(tab.dialog)
  const folders = useLive(tab.library.store, (state) => state.folders)
  // The method is taken off the tab and called without it, so closeDialog has to work without the
  // tab as its this.
  const onClose = tab.closeDialog
  if (!dialog) return null
  switch (dialog.name) {
    // The key is made of the element and the kind. When either changes, React mounts a new editor,
    // so input typed for one element cannot show up in another.
    case 'edit':
      return (
        <ElementModals
          key={elementKey(dialog.element, dialog.kind)}
          {...{ folders, onClose }}
          kind={dialog.kind}
          element={dialog.element}
          selectedBrandKitId={dialog.brandKitId}
          onCreateFolder={tab.library.folders.create}
          onSave={(payload) => tab.save(dialog.element, payload)}
        />
      )
    case 'folder':
      return (
        <ElementFolderDialog
          folder={dialog.folder}
          onSave={(fields) => tab.saveFolder(dialog.folder, fields)}
          onClose={onClose}
        />
      )
    case 'delete':
      return (
        <DeleteElementDialog
          element={dialog.element}
          onConfirm={() => tab.remove(dialog.element)}
          onClose={onClose}
        />
      )
    // The single element goes in as a list of one, which gives the dialog its singular wording and
    // marks the current folder.
    case 'move':
      return (
        <MoveElementDialog
          {...{ folders, onClose }}
          elements={[dialog.element]}
          onMove={(id) => tab.move(dialog.element, id)}
        />
      )
    // The dialog is the same as for a move. That a copy is made follows from tab.copy alone, not
    // from the mode.
    case 'copy':
      return (
        <MoveElementDialog
          {...{ folders, onClose }}
          mode="copy"
          elements={[dialog.element]}
          onMove={(id) => tab.copy(dialog.element, id)}
        />
      )
    // The elements were gathered by the toolbar when the button was pressed. A later change of the
    // selection or the filter does not change what is moved.
    case 'move-selected':
      return (
        <MoveElementDialog
          {...{ folders, onClose }}
          elements={dialog.elements}
          onMove={(id) => tab.moveAll(dialog.elements, id)}
        />
      )
    // The preview is what remains. A new dialog name needs its own case above, or it ends up here.
    default:
      return (
        <PartBoundary id="element-preview">
          <ElementPreviewDialog element={dialog.element} onClose={onClose} />
        </PartBoundary>
      )
  }
}
