/*
 * Creates, changes, sorts and deletes the folders of a library through the store it is given. The
 * store checks access, reads the lists again after each write and reports failures, so callers
 * here get null or false instead of a rejection. Changes to an existing folder also require that
 * the folder itself is writable.
 */
import { apiClient } from '@/lib/api/apiClient'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { DEFAULT_ELEMENT_FOLDER_NAME, isWritableLibraryItem } from '@/lib/elements/elementFolders'
import { translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import {
  elementFolderIdOrNull,
  elementKey,
  elementOrderOf,
  folderKey,
  sameElementRecord,
  type ElementFolder,
} from '../records/common/elementRecord'
import { planFolderReorder } from '../records/common/folderRules'
import type { ElementLibraryStore } from './ElementLibraryStore'

const client = () => apiClient.entities.ElementFolder

/** What can be done to the folders of a library. */
export function createFolderOperations(store: ElementLibraryStore) {
  const isEditable = (folder: ElementFolder) => store.mayChange() && isWritableLibraryItem(folder)

  /** Adds a folder after the person's others. Returns null after a failure, which is shown. */
  function create({ name = DEFAULT_ELEMENT_FOLDER_NAME, color }: Pick<ElementFolder, 'name' | 'color'> = {}) {
    // The -1 makes the first folder start at 0; with own folders at 0 and 4, the new one gets 5.
    // Shared folders don't count.
    const order = Math.max(-1, ...store.get().folders.filter(isWritableLibraryItem).map(elementOrderOf)) + 1
    const fields = { name, color, order, room_id: store.source.roomId }
    return store.attempt('Create folder', () => client().create<ElementFolder>(fields))
  }

  /** Asks first. Its elements go to the first other folder, and without one they are ungrouped. */
  async function remove(folder: ElementFolder): Promise<void> {
    if (!isEditable(folder)) return
    // Chosen before the question is asked, so that the folder named there is the one that receives
    // the elements.
    const target = store
      .get()
      .folders.find((other) => isWritableLibraryItem(other) && !sameElementRecord(other, folder))
    const { name } = folder
    const question = target
      ? translate('Delete folder "{name}"? Its elements will be moved to "{target}".', {
          name,
          target: target.name ?? '',
        })
      : translate('Delete folder "{name}"? Its elements will be listed under Ungrouped.', { name })
    if (
      !(await confirmDialog({
        title: question,
        confirmLabel: translate('Delete'),
        tone: 'danger',
        icon: 'folder',
      }))
    )
      return
    // The elements are read only after the person has confirmed, so the list is the one the store
    // holds by then. Moves and deletion form one attempt: if a move fails, the folder is not
    // deleted, though elements moved before that stay in the target.
    await store.attempt('Delete folder', async () => {
      const inside = store
        .get()
        .elements.filter((element) => elementFolderIdOrNull(element) === folderKey(folder))
      if (target) {
        // Read once, before the first move: if the target's last element has order 4, three moved
        // ones get 5, 6 and 7 and keep their sequence.
        const { order: first, ...fields } = store.lastIn(folderKey(target))
        for (const [index, element] of inside.entries())
          await apiClient.entities.Element.update(elementKey(element), { ...fields, order: first + index })
      }
      await client().delete(folderKey(folder))
    })
  }

  /** Stores the sequence of the folders; shared ones keep their places. */
  async function reorder(folders: readonly ElementFolder[]): Promise<boolean> {
    // Without a plan nothing is sent, and the person is asked to drop the folder elsewhere.
    const plan = planFolderReorder(folders)
    if (plan)
      return (
        store.mayChange() &&
        store.reorder('Folder reorder', plan, ({ id, order }) => client().update(id, { order }))
      )
    toast(translate('Choose another folder position'), {
      description: translate('Drop before or after this group of shared folders.'),
    })
    return false
  }

  return {
    create,
    remove,
    reorder,
    /** Deletes without asking, and leaves its elements alone. */
    discard: async (folder: ElementFolder) =>
      isEditable(folder) &&
      !!(await store.attempt('Delete folder', () => client().delete(folderKey(folder)))),
    toggleFavorite: async (folder: ElementFolder) =>
      isEditable(folder) &&
      store.changeAtOnce(
        'Favorite folder',
        new Map([[folderKey(folder), { is_favorite: !folder.is_favorite }]]),
        (id, fields) => client().update(id, fields),
      ),
    // Null means either that the folder may not be changed or that storing failed.
    update: async (folder: ElementFolder, fields: Partial<ElementFolder>) =>
      isEditable(folder)
        ? store.attempt('Save folder', () => client().update(folderKey(folder), fields))
        : null,
  }
}
