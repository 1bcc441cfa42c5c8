import { idText, listOf, recordOf, trimmedTextOf, type AnyRecord } from '@protocol/fields'
import { apiClient } from '@/lib/api/apiClient'
import { ApiError, statusOf } from '@/lib/api/ApiError'
import { normalizeApiRecord } from '@/lib/api/recordSpellings'
import { fingerprintOf } from '@/lib/api/requestKeys'
import { copySharedElementToFolder } from '@/lib/api/resources/sharedElements'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { canEditElementInFolder } from '@/lib/elements/elementFolders'
import { layEditsOver } from '@/lib/forms/layEditsOver'
import { text, translate } from '@/lib/language/translate'
import { createSignal } from '@/lib/live/Live'
import { toast } from '@/lib/toasts/toast'
import { readAuction } from '../records/auction/auction'
import {
  elementFolderIdOrNull,
  elementKey,
  sameElementRecord,
  type ElementFolder,
  type LibraryElement,
} from '../records/common/elementRecord'
import type { OrderEntry } from '../records/common/folderRules'
import { mergeElementEdit } from '../records/common/mergeElementEdit'
import { unsignedContract } from '../records/contract'
import { keepOptionVotes } from '../records/designed/keepOptionVotes'
import { readCheckout } from '../records/selling/checkout'
import { normalizeProductShowcase } from '../records/showcase/productShowcase'
import type { ElementLibraryStore } from './ElementLibraryStore'
import type { LibraryAction } from './libraryFailures'

const client = () => apiClient.entities.Element

const WAS_DELETED = text('This element was deleted meanwhile. Save again to keep yours as a new one.')

const DELETE_QUESTION = {
  title: text('Delete this element?'),
  description: text('It will be deleted for good, also from any other room that shows it.'),
  badge: text('Broadcast element'),
  confirmLabel: text('Delete element'),
  cancelLabel: text('Keep element'),
  tone: 'danger',
  icon: 'trash',
} as const

/** Takes the folder out of the fields: a copy in `data` would be wrong after the next move. */
function splitPayload({ folder_id: folder, folderId, ...fields }: AnyRecord) {
  return { folderId: idText(folder) || idText(folderId) || null, name: trimmedTextOf(fields.name), fields }
}

type ChangesOf = (opened: AnyRecord, edited: AnyRecord, stored: AnyRecord) => AnyRecord

/** Also within a field: one product's price, or one PayPal address among the ways to pay. */
const changesWithin =
  (read: (data: AnyRecord) => object): ChangesOf =>
  (opened, edited, stored) => {
    const [before, newest]: [AnyRecord, AnyRecord] = [{ ...read(opened) }, { ...read(stored) }]
    const merged: AnyRecord = layEditsOver(newest, { ...read(edited) }, before)
    const isChanged = ([key]: [string, unknown]) =>
      !(key in before) || JSON.stringify(merged[key]) !== JSON.stringify(newest[key])
    const changes = Object.entries(edited).filter(isChanged)
    return Object.fromEntries(changes.map(([key, value]) => [key, merged[key] ?? value]))
  }

/** Only what was changed is written: a colleague may have mended a price or written a script meanwhile. */
const CHANGES_OF: Record<string, ChangesOf | undefined> = {
  checkout: changesWithin(readCheckout),
  auction: changesWithin(readAuction),
  product_showcase: changesWithin(normalizeProductShowcase),
}
/** For all other kinds of elements. */
const changesByField: ChangesOf = (opened, edited, stored) => {
  const mergeValue = (field: string, value: unknown): unknown => {
    const [newest, initial] = [stored[field], opened[field]]
    if (isSameValue(newest, initial)) return value
    // A group or a list, such as a wheel's prizes, of which a colleague may have changed another part.
    return layEditsOver({ value: newest }, { value }, { value: initial }).value
  }
  const changes = Object.entries(edited).filter(([field, value]) => !isSameValue(value, opened[field]))
  return Object.fromEntries(changes.map(([field, value]) => [field, mergeValue(field, value)]))
}

/** The API answers what lies in a field in several spellings, of which editors keep one. */
const isSameValue = (edited: unknown, opened: unknown) =>
  [edited, normalizeApiRecord(edited)].some((value) => fingerprintOf(value) === fingerprintOf(opened))

const contentOf = ({ name, data }: LibraryElement): AnyRecord => ({ name, ...data })

function editedData(element: LibraryElement, fields: AnyRecord): AnyRecord {
  const stored = splitPayload(recordOf(element.data)).fields
  const data = mergeElementEdit(stored, fields)
  return element.type === 'poll'
    ? { ...data, options: keepOptionVotes(stored.options, listOf(data.options)) }
    : data
}

/** What can be done to the elements of a library. Every screen that saves one goes through here. */
export function createElementOperations(store: ElementLibraryStore) {
  const saved = createSignal<[element: LibraryElement]>()
  const deleted = createSignal<[element: LibraryElement]>()
  const duplicating = new Set<string>()
  /** Elements that were deleted while somebody had them open in an editor. */
  const deletedInEditor = new Set<string>()
  const isEditable = (element: LibraryElement) =>
    store.mayChange() && canEditElementInFolder(element, store.get().folders)
  const newest = (element: LibraryElement) =>
    store.get().elements.find((other) => sameElementRecord(other, element)) ?? element

  async function change(action: LibraryAction, element: LibraryElement, fields: AnyRecord): Promise<boolean> {
    return (
      isEditable(element) &&
      !!(await store.attempt(action, () => client().update(elementKey(element), fields)))
    )
  }

  const changeAtOnce = async (
    action: LibraryAction,
    elements: readonly LibraryElement[],
    fieldsOf: (index: number) => AnyRecord,
  ) =>
    elements.every(isEditable) &&
    store.changeAtOnce(
      action,
      new Map(elements.map((element, index) => [elementKey(element), fieldsOf(index)])),
      (id, fields) => client().update(id, fields),
    )
  /** Moves elements to the end of a folder, in their present order. */
  const move = (action: LibraryAction, elements: readonly LibraryElement[], folderId: string) => {
    const { order: first, ...place } = store.lastIn(folderId)
    return changeAtOnce(action, elements, (index) => ({ ...place, order: first + index }))
  }

  /** Deletes without asking. */
  async function discard(element: LibraryElement): Promise<boolean> {
    const isGone =
      isEditable(element) && !!(await store.attempt('Delete', () => client().delete(elementKey(element))))
    if (isGone) deleted.emit(element)
    return isGone
  }

  /** Stores a new element. Rejects when that failed; the person has then been told. */
  function create({ name, ...record }: LibraryElement, action: LibraryAction = 'Create') {
    const fields = { room_id: store.source.roomId, ...record, name: name || `New ${record.type}` }
    return store.write(action, () => client().create<LibraryElement>(fields))
  }

  /** Stores an editor's flat payload as a new element, or lays it over a stored one. Rejects as `create` does. */
  async function save(element: LibraryElement, payload: AnyRecord): Promise<LibraryElement> {
    const { folderId, name, fields } = splitPayload(payload)
    const id = elementKey(element)
    if (!id || deletedInEditor.has(id)) {
      // The folder may have been deleted with the element.
      const isFolderGone = id !== '' && !store.get().folders.some((folder) => elementKey(folder) === folderId)
      return create({
        type: element.type,
        name: name || element.name,
        folder_id: isFolderGone ? null : folderId,
        data: editedData(element, fields),
      })
    }
    const changesOf = CHANGES_OF[element.type ?? ''] ?? changesByField
    await store.reload()
    const stored = newest(element)
    // An editor sends the folder that it was opened with. A colleague may have moved the element since.
    const isMoved = folderId !== elementFolderIdOrNull(element)
    const folder = (isMoved && folderId) || elementFolderIdOrNull(stored)
    const changes = {
      name: (name !== element.name && name) || stored.name,
      data: editedData(stored, changesOf(contentOf(element), fields, contentOf(stored))),
      ...(folder && { folder_id: folder }),
    }
    await store.write('Save', () =>
      client()
        .update(id, changes)
        .catch((failure: unknown) => {
          if (statusOf(failure) !== 404) throw failure
          deletedInEditor.add(id)
          throw new ApiError(WAS_DELETED, {
            status: 404,
            path: '/entities/Element',
            method: 'PUT',
            cause: failure,
          })
        }),
    )
    const result = { ...stored, ...changes }
    saved.emit(result)
    return result
  }

  async function once(element: LibraryElement, work: () => Promise<unknown>): Promise<boolean> {
    const id = elementKey(element)
    if (!id || duplicating.has(id)) return false
    duplicating.add(id)
    return work()
      .then(
        () => true,
        () => false,
      )
      .finally(() => duplicating.delete(id))
  }

  return {
    /** An element's content or name has been stored anew. */
    saved,
    deleted,
    isEditable,
    create,
    save,
    discard,
    async rename(element: LibraryElement, typed: string): Promise<void> {
      const name = typed.trim()
      if (!name || name === element.name || !isEditable(element)) return
      // The data is stored as a whole, and a colleague may have edited it since the list was read.
      await store.reload()
      const stored = newest(element)
      const changes = { name, data: { ...stored.data, name } }
      if (await change('Rename', stored, changes)) saved.emit({ ...stored, ...changes })
    },
    move: (element: LibraryElement, folderId: string) => move('Move', [element], folderId),
    moveAll: (elements: readonly LibraryElement[], folderId: string) =>
      move('Move several', elements, folderId),
    toggleFavorite: (element: LibraryElement) =>
      changeAtOnce('Favorite', [element], () => ({ is_favorite: !element.is_favorite })),
    async duplicate(element: LibraryElement, folderId = elementFolderIdOrNull(element)): Promise<boolean> {
      const { type, sound_type, displayStyle } = element
      const { fields } = splitPayload(recordOf(element.data))
      const data = type === 'contract' ? unsignedContract(fields) : fields
      const name = `${element.name || 'Element'} (Copy)`
      const copy = { type, name, data, sound_type, displayStyle, folder_id: folderId }
      return isEditable(element) && once(element, () => create(copy, 'Duplicate'))
    },
    /** Makes an editable copy of a shared element in a folder of one's own. */
    copyShared: (element: LibraryElement, folder: ElementFolder) =>
      once(element, async () => {
        await store.write('Duplicate', () =>
          copySharedElementToFolder(elementKey(element), elementKey(folder)),
        )
        const description = folder.name
          ? translate('Find your editable copy in {name}.', { name: folder.name })
          : translate('Your editable copy is ready in the folder you chose.')
        toast(translate('Element copied'), { description })
      }),
    /** Asks first. */
    async remove(element: LibraryElement): Promise<void> {
      if (isEditable(element) && (await confirmDialog({ ...DELETE_QUESTION, subject: element.name })))
        await discard(element)
    },
    /** Stores the sequence of one folder's elements. */
    async reorder(elements: readonly LibraryElement[]): Promise<boolean> {
      const plan: OrderEntry[] = elements.map((element, order) => ({ id: elementKey(element), order }))
      return (
        elements.every(isEditable) &&
        store.reorder('Element reorder', plan, ({ id, order }) => client().update(id, { order }))
      )
    },
  }
}
