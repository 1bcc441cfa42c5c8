/*
 * Keeps the state of the elements tab in live values and carries out its actions through the
 * element library. An action on stored records first checks that they have ids, then awaits the
 * library, and goes on to its success steps only when the result is truthy. Saving, moving and
 * copying an element end in the same step, which opens the target folder, writes a log line and
 * closes the dialog. Folders and elements are looked up in the library's store when they are
 * needed, so the tab holds no list of its own that could grow old.
 */
import { idText, type AnyRecord } from '@protocol/fields'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import type { ElementKind } from '@/lib/elements/elementKinds'
import { getFolderLabel } from '@/lib/elements/recordFields'
import { text, translate } from '@/lib/language/translate'
import { createLive, createLiveRecord } from '@/lib/live/Live'
import { toast } from '@/lib/toasts/toast'
import { hasElementEditor } from '../../editors/router/hasElementEditor'
import { markReported } from '../../editors/router/reportedErrors'
import type { ElementLibrary } from '../../library/ElementLibrary'
import {
  elementFolderIdOrNull,
  elementKey,
  folderKey,
  isElementKind,
  sameElementRecord,
  type ElementFolder,
  type LibraryElement,
} from '../../records/common/elementRecord'
import type { ElementTone } from '../../records/common/kindCatalog'
import { openTabTweaks } from './tabTweaks'
import { elementsInScope, findFolderById, folderOfElement, libraryRecordName } from './viewItems'

/**
 * Upper bound of the session log: when it holds 200 lines, the next note pushes out the oldest
 * one.
 */
const LOG_LENGTH = 200

/** The one dialog that the tab has open. */
export type TabDialog =
  | { name: 'edit'; kind: ElementKind; element: LibraryElement; brandKitId?: string | null }
  | { name: 'preview' | 'delete' | 'move' | 'copy'; element: LibraryElement }
  | { name: 'move-selected'; elements: readonly LibraryElement[] }
  | { name: 'folder'; folder: ElementFolder | null }

/**
 * The parts that have to change together, such as scope and selection, sit in one record so that a
 * single patch covers them.
 */
interface TabView {
  /** "all", "faves", "favorite_folders" or a folder's id. */
  scope: string
  /** The folder that was last chosen or filed into; new elements go there. */
  targetFolderId: string | null
  /**
   * Independent of the scope: opening another folder leaves the search text and the tone as they
   * are.
   */
  search: string
  tone: ElementTone | null
  /**
   * Belongs to the current scope. Opening any scope replaces it with an empty set, so a selection
   * made in one folder cannot be acted on from another.
   */
  selectedIds: ReadonlySet<string>
  /**
   * Set from the moment the person confirms until the library has answered, and null at other
   * times.
   */
  deletingFolderId: string | null
}

/** A line of the session log; its kind is empty for a step. */
export interface LogLine {
  /**
   * Local time of day as HH:MM:SS, without a date.
   */
  time: string
  kind: '' | 'ok' | 'err'
  text: string
}

/** Errors for records that came without an id. The server finds a record by its id. */
const WITHOUT_ID = {
  delete: text('Unable to delete this element because its ID is missing.'),
  move: text('Unable to move this element because its ID is missing.'),
  moveAll: text('Unable to move the selected elements because their IDs are missing.'),
  copy: text('Unable to copy this element because its ID is missing.'),
  favorite: text('Unable to favorite this element because its ID is missing.'),
  favoriteFolder: text('Unable to favorite this folder because its ID is missing.'),
}

/** Returns whether the records can be changed on the server, and tells the person when not. */
function haveIds(records: readonly object[], action: keyof typeof WITHOUT_ID): boolean {
  // One record without an id stops the whole batch before a request goes out. An empty list
  // passes, because every() is true for it.
  const areKnown = records.every((record) => elementKey(record) !== '')
  if (!areKnown) toast.error(translate(WITHOUT_ID[action]))
  return areKnown
}

/**
 * The name is trimmed before the fallback is chosen, so a name made of spaces also ends up as the
 * general word.
 */
const nameOf = (element: LibraryElement) => libraryRecordName(element) || translate('element')

/** What the console's elements tab shows, and all that can be done in it. Failures are told by the library. */
export class LibraryTab {
  readonly library: ElementLibrary
  readonly tweaks = openTabTweaks()
  readonly dialog = createLive<TabDialog | null>(null)
  readonly log = createLive<readonly LogLine[]>([])
  /** The request that Wendro works on. */
  readonly generating = createLive<{ prompt: string; tone: ElementTone } | null>(null)
  /**
   * Emptied by each save that succeeds, and by a deletion when it holds the deleted element.
   */
  readonly lastShipped = createLive<LibraryElement | null>(null)
  /** Each new value puts its request into the composer. */
  readonly remixSeed = createLive<{ prompt: string; type?: ElementKind } | null>(null)
  readonly view = createLiveRecord<TabView>({
    scope: 'all',
    targetFolderId: null,
    search: '',
    tone: null,
    selectedIds: new Set(),
    deletingFolderId: null,
  })

  constructor(library: ElementLibrary) {
    this.library = library
  }

  readonly closeDialog = () => this.dialog.set(null)
  readonly newFolder = () => this.dialog.set({ name: 'folder', folder: null })
  /**
   * A type that is no known element kind is left out instead of passed on: a prompt with an
   * unknown type becomes a seed with the prompt alone. The seed is a new object at each call, so
   * asking for the same prompt twice still sets a new value.
   */
  readonly remix = ({ prompt, type }: { prompt: string; type?: string }) =>
    this.remixSeed.set({ prompt, ...(isElementKind(type) && { type }) })
  readonly preview = (element: LibraryElement) => this.dialog.set({ name: 'preview', element })

  /** New elements go to the folder that was opened last. */
  readonly show = (scope: string) => {
    // Scopes such as "all" and "faves" match no folder, and then the patch leaves targetFolderId
    // out. After opening folder A and then "faves", new elements still go to A.
    const isFolder = !!findFolderById(this.#folders, scope)
    this.view.patch({ scope, selectedIds: new Set(), ...(isFolder && { targetFolderId: scope }) })
  }

  note(text: string, kind: LogLine['kind'] = ''): void {
    // toTimeString starts with the time in a fixed width, as in "14:05:09 GMT+0200", so the first
    // 8 characters are "14:05:09".
    const time = new Date().toTimeString().slice(0, 8)
    this.log.update((lines) => [...lines, { time, kind, text }].slice(-LOG_LENGTH))
  }

  /**
   * Gives a general phrase when the id is null, names no folder in the store, or names one without
   * a label, so callers can put the result straight into a sentence.
   */
  folderName(id: string | null): string {
    return getFolderLabel(findFolderById(this.#folders, id)) || translate('Selected folder')
  }

  /**
   * Chooses between three dialogs. A shared copy, or a kind without an editor, is only previewed.
   * An element in a known folder opens in its editor. One without such a folder, including one
   * whose folder no longer exists, gets the move dialog first, because editing requires a folder.
   */
  edit(element: LibraryElement): void {
    const kind = element.type
    if (element.sharedSourceElementId || !hasElementEditor(kind)) return this.preview(element)
    if (folderOfElement(this.#folders, element)) return this.dialog.set({ name: 'edit', kind, element })
    toast.error(translate('Choose a folder for this element before editing.'))
    this.dialog.set({ name: 'move', element })
  }

  /** Rejects when the element was not stored, so that its editor stays open. */
  async save(element: LibraryElement, payload: AnyRecord): Promise<void> {
    // The first folder found wins: the one in the payload, then the element's own, then the target
    // folder. An element in A that is saved without a folder in its payload stays in A, even when
    // B was opened last.
    const folder_id =
      idText(payload.folder_id) || elementFolderIdOrNull(element) || this.view.get().targetFolderId
    if (!folder_id) {
      const fault = element.id
        ? text('Choose a folder before saving this element.')
        : text('Choose a folder before creating an element.')
      toast.error(translate(fault))
      // The toast has already told the person, so the error is marked as reported before it goes
      // to the editor. Throwing, rather than returning, is what tells the caller that nothing was
      // stored.
      throw markReported(new Error(fault))
    }
    // folder_id comes after the spread so that the folder chosen above replaces whatever the
    // payload held. A rejection here passes to the caller and skips all that follows.
    const saved = await this.library.elements.save(element, { ...payload, folder_id })
    // Taken from the stored record and not from the request, so the view, the log and the toast
    // name the folder that the element really ended up in.
    const folderId = elementFolderIdOrNull(saved)
    const folder = this.folderName(folderId)
    this.lastShipped.set(null)
    this.#finishIn(folderId, `${element.id ? 'saved' : 'created'} ${nameOf(saved)} in ${folder}`)
    toast.success(
      element.id ? translate('Saved in {folder}', { folder }) : translate('Created in {folder}', { folder }),
    )
  }

  /**
   * The dialog closes even when the id is missing or the library reports failure, unlike in move
   * and copy, where it stays open for another try.
   */
  async remove(element: LibraryElement): Promise<void> {
    if (haveIds([element], 'delete') && (await this.library.elements.discard(element))) {
      // Without this the tab would go on holding an element that no longer exists.
      if (sameElementRecord(this.lastShipped.get(), element)) this.lastShipped.set(null)
      this.note(`deleted ${nameOf(element)}`)
      toast.success(translate('Deleted {name}', { name: nameOf(element) }))
    }
    this.closeDialog()
  }

  async move(element: LibraryElement, folderId: string): Promise<void> {
    // The id check stands first, so the library is not called for a record without an id. After a
    // failure the scope and the dialog stay as they were.
    if (haveIds([element], 'move') && (await this.library.elements.move(element, folderId)))
      this.#finishIn(folderId, `moved ${nameOf(element)}`)
  }

  async moveAll(elements: readonly LibraryElement[], folderId: string): Promise<void> {
    if (!haveIds(elements, 'moveAll') || !(await this.library.elements.moveAll(elements, folderId))) return
    // Without those that a colleague has deleted meanwhile.
    const listed = this.library.store.get().elements
    // The store is read after the move, since the elements passed in may be older. With three
    // selected and one gone from the store, the log says "moved 2 selected elements".
    const count = elements.filter((element) => listed.some((one) => sameElementRecord(one, element))).length
    this.#finishIn(folderId, `moved ${count} selected ${count === 1 ? 'element' : 'elements'}`)
    toast.success(count === 1 ? translate('Moved 1 element') : translate('Moved {count} elements', { count }))
  }

  async copy(element: LibraryElement, folderId: string): Promise<void> {
    if (!haveIds([element], 'copy') || !(await this.library.elements.duplicate(element, folderId))) return
    this.#finishIn(folderId, `copied ${nameOf(element)}`)
    toast.success(translate('Copied {name}', { name: nameOf(element) }))
  }

  async star(element: LibraryElement): Promise<void> {
    if (haveIds([element], 'favorite')) await this.library.elements.toggleFavorite(element)
  }

  async saveFolder(folder: ElementFolder | null, fields: ElementFolder): Promise<void> {
    const { folders } = this.library
    // A null folder means a new one. When nothing comes back, the dialog stays open with what was
    // typed.
    const saved = await (folder ? folders.update(folder, fields) : folders.create(fields))
    if (!saved) return
    // Opening the new folder also makes it the target for new elements. An edited folder leaves
    // the scope alone.
    if (!folder) this.show(folderKey(saved))
    this.closeDialog()
  }

  async starFolder(folder: ElementFolder): Promise<void> {
    if (!haveIds([folder], 'favoriteFolder') || !(await this.library.folders.toggleFavorite(folder))) return
    const name = getFolderLabel(folder) || translate('folder')
    // is_favorite is read from the record passed in, as the state before the toggle: a folder that
    // was a favorite has now stopped being one.
    toast.success(
      folder.is_favorite
        ? translate('Unfavorited {name}', { name })
        : translate('Favorited {name}', { name }),
    )
  }

  /** Only an empty folder is deleted, and only after a question. */
  async removeFolder(folder: ElementFolder): Promise<void> {
    const id = folderKey(folder)
    // A colleague may have filed something there meanwhile.
    await this.library.store.reload()
    // Counted from the reloaded store, by the folder id that each element carries.
    const count = elementsInScope(this.library.store.get(), id).length
    if (count === 1) return void toast.error(translate('Move 1 element before deleting this folder.'))
    if (count > 1)
      return void toast.error(translate('Move {count} elements before deleting this folder.', { count }))
    const title = translate('Delete empty folder "{name}"?', { name: getFolderLabel(folder) })
    if (!(await confirmDialog({ title, confirmLabel: translate('Delete'), tone: 'danger', icon: 'folder' })))
      return
    // Marked only after the question is answered with yes, so cancelling leaves the view
    // untouched.
    this.view.patch({ deletingFolderId: id })
    // The scope is compared after the deletion has finished. Somebody who went to "faves" in the
    // meantime stays there, and only a person still looking at the deleted folder is sent to
    // "all".
    const wasShown = (await this.library.folders.discard(folder)) && this.view.get().scope === id
    this.view.patch({ deletingFolderId: null, ...(wasShown && { scope: 'all', targetFolderId: null }) })
  }

  /**
   * Read afresh at each use, so that lookups after an await see the current folders.
   */
  get #folders() {
    return this.library.store.get().folders
  }

  /**
   * show also empties the selection, which matters after a move because the selected elements have
   * left their old place. A null folder opens "all".
   */
  #finishIn(folderId: string | null, logLine: string): void {
    this.show(folderId ?? 'all')
    this.note(logLine, 'ok')
    this.closeDialog()
  }
}
