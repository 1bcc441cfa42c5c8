/*
 * Shows at most one library dialog, chosen by the name held in the workspace's dialog state, and
 * carries out what some of them save. The helpers at the top take the workspace as an argument and
 * do the storing; after that they unfold the folder concerned. An edit or a folder closes its
 * dialog by setting that state to null, and only after the store has answered, so a failed save
 * leaves the host's input on screen.
 */
import { textOf, type AnyRecord } from '@protocol/fields'
import { pickElementFolder } from '@/lib/elements/elementFolders'
import { translate, useTranslation } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { useLive } from '@/lib/live/useLive'
import { toast } from '@/lib/toasts/toast'
import { ElementModals } from '../editors/router/ElementModals'
import { ElementFolderChooser } from '../folders/ElementFolderChooser'
import { ElementFolderDialog } from '../folders/ElementFolderDialog'
import { assetFault, elementFromAsset } from '../records/common/elementFromFile'
import { elementKey, folderKey, type ElementFolder } from '../records/common/elementRecord'
import { getElementKindMeta } from '../records/common/kindCatalog'
import { ElementCreationModal } from './creation/ElementCreationModal'
import {
  revealElement,
  useElementWorkspace,
  type ElementWorkspace,
  type LibraryDialog,
} from './ElementWorkspace'
import { PREVIEW_DIALOGS, SHARE_DIALOGS } from './libraryExtras'

const AssetLibraryModal = lazyPage(() => import('../editors/media-library/AssetLibraryModal'))
const ElementMarketplace = lazyPage(() => import('./marketplace/ElementMarketplace'))

async function createFromAsset(
  workspace: ElementWorkspace,
  asset: AnyRecord,
  folderId: string | null,
): Promise<void> {
  // The asset is checked before anything is stored, so a file that can't be used doesn't leave a
  // new folder behind.
  const fault = assetFault(asset)
  if (fault) return void toast.error(translate(fault))
  const { store, folders, elements } = workspace.library
  await store.loaded()
  // Without its folders, the first one would be made again.
  if (store.get().status !== 'ready') return void toast.error(translate("We couldn't load your library"))
  // A folder is made only when none can be picked from the loaded list. If that yields nothing,
  // the function stops before the element is created.
  const folder = pickElementFolder(store.get().folders, folderId) ?? (await folders.create())
  if (!folder) return
  const { type, data } = elementFromAsset(asset)
  const name = textOf(asset.name) || `New ${getElementKindMeta(type).label}`
  // The caller doesn't wait for this function, so a failure is turned into null here instead of
  // becoming an unhandled rejection.
  const created = await elements.create({ type, name, folder_id: folderKey(folder), data }).catch(() => null)
  if (created) revealElement(workspace, created)
}

async function saveEdit(
  workspace: ElementWorkspace,
  { element, autoLaunch }: LibraryDialog & { name: 'edit' },
  payload: AnyRecord,
) {
  // A rejected save skips all the steps below: nothing goes on stage and the dialog stays open.
  // The stage and the folder view get the element as returned by the save, not the older one held
  // by the dialog.
  const saved = await workspace.library.elements.save(element, payload)
  if (autoLaunch) workspace.stage.activateElement(saved)
  revealElement(workspace, saved)
  workspace.dialog.set(null)
}

async function saveFolder(
  { library: { folders }, dialog, view }: ElementWorkspace,
  folder: ElementFolder | null,
  fields: ElementFolder,
) {
  const saved = await (folder ? folders.update(folder, fields) : folders.create(fields))
  if (!saved) return
  // Only a new folder is unfolded and selected to take the next elements. Renaming or otherwise
  // editing one leaves the view as it was.
  if (!folder)
    view.update(({ expanded }) => ({
      expanded: [...expanded, folderKey(saved)],
      selectedId: folderKey(saved),
    }))
  dialog.set(null)
}

/** Draws the dialog that the library has open. */
export function LibraryDialogs() {
  const t = useTranslation()
  const workspace = useElementWorkspace()
  const { library } = workspace
  const dialog = useLive(workspace.dialog)
  const folders = useLive(library.store, (state) => state.folders)
  const onClose = () => workspace.dialog.set(null)
  const withFolders = { folders, onCreateFolder: library.folders.create, onClose }
  if (!dialog) return null
  switch (dialog.name) {
    case 'create':
      return <ElementCreationModal defaultFolderId={dialog.folderId} onClose={onClose} />
    case 'edit':
      // The key ties the editor to one element, so switching to another mounts a fresh editor
      // instead of keeping the fields of the previous one.
      return (
        <ElementModals
          {...withFolders}
          key={elementKey(dialog.element, dialog.element.type)}
          kind={dialog.element.type}
          element={dialog.element}
          onSave={(payload) => saveEdit(workspace, dialog, payload)}
        />
      )
    case 'folder':
      return (
        <ElementFolderDialog
          folder={dialog.folder}
          onSave={(fields) => saveFolder(workspace, dialog.folder, fields)}
          onClose={onClose}
        />
      )
    case 'copy':
      return (
        <ElementFolderChooser
          {...withFolders}
          title={t('Copy to my elements')}
          onSelect={(folder) => library.elements.copyShared(dialog.element, folder)}
        />
      )
    case 'assets':
      return (
        <AssetLibraryModal
          onSelect={(asset) => void createFromAsset(workspace, asset, dialog.folderId)}
          onClose={onClose}
        />
      )
    case 'marketplace':
      return <ElementMarketplace onClose={onClose} />
    default: {
      // Preview and share dialogs are looked up by element type. A type without an entry gives
      // undefined, and then nothing is drawn.
      const Dialog = (dialog.name === 'preview' ? PREVIEW_DIALOGS : SHARE_DIALOGS)[dialog.element.type]
      return Dialog && <Dialog element={dialog.element} onClose={onClose} />
    }
  }
}
