import { statusOf } from '@/lib/api/ApiError'
import { createLoadedRecord, type LoadedRecord } from '@/lib/live/createLoadedRecord'
import type { Live } from '@/lib/live/Live'
import { toast, type ToastId } from '@/lib/toasts/toast'
import { markReported } from '../editors/router/reportedErrors'
import { elementFolderIdOrNull, elementKey, elementOrderOf } from '../records/common/elementRecord'
import type { OrderEntry } from '../records/common/folderRules'
import type { LibraryLists } from './fetchRoomElementLibrary'
import { promptElementLibrarySignIn, reportElementMutationError, type LibraryAction } from './libraryFailures'

/** Where a library's records come from, and who works with them. */
export interface LibrarySource {
  load: () => Promise<LibraryLists>
  /** The record id of the room that new elements and folders belong to; none in the console. */
  roomId?: string
  /** "reader" is signed in but may not change the library; "guest" is not signed in. */
  access: 'editor' | 'reader' | 'guest'
  /** For a screen that words its failures itself. Returns the notice. */
  reportFailure?: (error: unknown, action: LibraryAction) => ToastId | undefined
}

const createdAt = (record: object) => ('createdAt' in record ? String(record.createdAt) : '')
const byOrder = (one: object, other: object) => elementOrderOf(one) - elementOrderOf(other)
const newestFirst = (one: object, other: object) => createdAt(other).localeCompare(createdAt(one))

/** Whether a colleague has deleted the record meanwhile. The others of a list are changed all the same. */
const isGone = (failure: unknown) => statusOf(failure) === 404

/** The lists of a library in the order in which they are shown. They are read again after every write. */
export class ElementLibraryStore implements Live<LoadedRecord<LibraryLists>> {
  readonly #lists = createLoadedRecord<LibraryLists>({ folders: [], elements: [] }, async () =>
    this.#arranged(await this.source.load()),
  )
  /** Orders that are shown already and not yet stored, by id. */
  readonly #plannedOrders = new Map<string, OrderEntry>()
  #reorders: Promise<unknown> = Promise.resolve()
  #failureNotice: ToastId | undefined

  readonly get = this.#lists.get
  readonly subscribe = this.#lists.subscribe
  readonly reload = this.#lists.reload
  readonly loaded = this.#lists.loaded
  readonly source: LibrarySource

  constructor(source: LibrarySource) {
    this.source = source
  }

  /** Whether the person may change the library; tells them when not. */
  mayChange(): boolean {
    const { access } = this.source
    if (access !== 'editor') promptElementLibrarySignIn(access === 'reader')
    return access === 'editor'
  }

  /** Writes, then reads the lists again. A failure is shown, marked as reported and rethrown. */
  async write<Result>(action: LibraryAction, work: () => Promise<Result>): Promise<Result> {
    if (!this.mayChange()) throw markReported(new Error('Authentication required'))
    // After a second try that works, "Couldn't save" must not be there any more.
    if (this.#failureNotice !== undefined) toast.dismiss(this.#failureNotice)
    try {
      return await work()
    } catch (error) {
      const { reportFailure = reportElementMutationError } = this.source
      this.#failureNotice = reportFailure(error, action)
      throw markReported(error)
    } finally {
      await this.reload()
    }
  }

  /** Like `write`, but returns null after a failure, for callers that have nothing to add. */
  attempt<Result>(action: LibraryAction, work: () => Promise<Result>): Promise<Result | null> {
    return this.write(action, work).catch(() => null)
  }

  /** Puts an element at the end of a folder: somebody has chosen the order of the others. */
  lastIn(folderId: string) {
    const inside = this.get().elements.filter((element) => elementFolderIdOrNull(element) === folderId)
    return { folder_id: folderId, order: Math.max(-1, ...inside.map(elementOrderOf)) + 1 }
  }

  /**
   * Shows the new fields of records, by id, at once, and stores them together. Returns whether all
   * were stored that still exist.
   */
  async changeAtOnce(
    action: LibraryAction,
    changes: ReadonlyMap<string, object>,
    store: (id: string, fields: object) => Promise<unknown>,
  ): Promise<boolean> {
    const changed = <Item extends object>(item: Item) => ({ ...item, ...changes.get(elementKey(item)) })
    const storeAll = async () => {
      const before = this.get()
      this.#show({ folders: before.folders.map(changed), elements: before.elements.map(changed) })
      // The lists may be read again only when the last answer has come.
      const outcomes = await Promise.allSettled([...changes].map(([id, fields]) => store(id, fields)))
      const refusals = outcomes.filter((outcome) => outcome.status === 'rejected')
      const isNothingStored = refusals.length === changes.size
      const refusal = refusals.find(({ reason }) => isNothingStored || !isGone(reason))
      if (!refusal) return true
      this.#show(before)
      throw refusal.reason
    }
    return (await this.attempt(action, storeAll)) ?? false
  }

  /** Shows the new orders at once and stores them one by one, after those of earlier drops. */
  reorder(
    action: LibraryAction,
    plan: readonly OrderEntry[],
    store: (entry: OrderEntry) => Promise<unknown>,
  ) {
    for (const entry of plan) this.#plannedOrders.set(entry.id, entry)
    this.#show(this.get())
    const storeAll = async () => {
      try {
        for (const entry of plan)
          await store(entry).catch((failure: unknown) => {
            if (!isGone(failure)) throw failure
          })
        return true
      } finally {
        for (const entry of plan)
          if (this.#plannedOrders.get(entry.id) === entry) this.#plannedOrders.delete(entry.id)
      }
    }
    const saved = this.#reorders.then(async () => (await this.attempt(action, storeAll)) ?? false)
    this.#reorders = saved
    return saved
  }

  #show(lists: LibraryLists): void {
    this.#lists.patch(this.#arranged(lists))
  }

  #arranged({ folders, elements }: LibraryLists): LibraryLists {
    const planned = <Item extends object>(item: Item): Item => {
      const entry = this.#plannedOrders.get(elementKey(item))
      return entry ? { ...item, order: entry.order } : item
    }
    return {
      folders: folders.map(planned).toSorted(byOrder),
      elements: elements
        .map(planned)
        .toSorted((one, other) => byOrder(one, other) || newestFirst(one, other)),
    }
  }
}
