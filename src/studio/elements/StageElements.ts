import { idText, textOf, type AnyRecord } from '@protocol/fields'
import type { StageElement } from '@protocol/room/records'
import type { ShownElement } from '@/elements/layer/ElementStage'
import {
  isElementKind,
  NON_ELEMENT_ACTIVE_SLOTS,
  resolveElementTypeAlias,
  sameElementRecord,
  type LibraryElement,
} from '@/elements/records/common/elementRecord'
import { withDesignStartedAt, withSharedDesignStartedAt } from '@/elements/records/common/liveElementList'
import {
  broadcastShape,
  openOnStage,
  runtimeAfterEdit,
  withoutRuntime,
} from '@/elements/records/common/stageForm'
import { createStillWanted } from '@/lib/async/stillWanted'
import { createLive, createSignal, type Live } from '@/lib/live/Live'
import { normalizeStageElement } from '@/realtime/room/records/elements/stageElements'
import { getServerNow } from '@/realtime/room/socket/serverClock'
import type { Studio } from '../state/Studio'
import { studioPart } from '../state/studioPart'
import { mirrorSharedElements } from './mirrorSharedElements'
import { RALLY_OVERLAY_KINDS, toggleRallyOverlay } from './toggleRallyOverlay'

type ByKind = Readonly<Record<string, StageElement>>

/** The prompter opens on the hosts' own pages, never on the room's stage. */
const isLiveKind = (kind: string) => isElementKind(kind) && kind !== 'prompter'

/** Another account's contract, or a copy of one. The platform makes the copy that goes on stage. */
const isSharedContract = ({ type, shared, sharedSourceElementId, data }: LibraryElement) =>
  type === 'contract' && Boolean(shared || sharedSourceElementId || data?.sharedContractTemplate)

/** Whether the host may be asked before everybody sees it. */
const asksFirst = ({ type, data }: StageElement) =>
  type === 'contract' || (type === 'checkout' && Boolean(data.wendro_prompt))

function listShown(staged: ByKind, shared: readonly StageElement[]): ShownElement[] {
  const sharedElements = shared.filter(({ type }) => !NON_ELEMENT_ACTIVE_SLOTS.has(type))
  const { activeElements, liveTypes } = mirrorSharedElements({ currentElements: staged, sharedElements })
  return Object.values(activeElements).map((element) => ({
    element,
    isStaged: !liveTypes.includes(element.type),
  }))
}

/**
 * The elements that this page shows on stage, at most one of each kind: the room's and, over them,
 * this person's private previews.
 */
class StageElements implements Live<readonly ShownElement[]> {
  /** A video or a timer has run out, or a deck shows its last slide. */
  readonly ended = createSignal<[element: StageElement]>()
  readonly #studio: Studio
  readonly #staged = createLive<ByKind>({})
  readonly #contractLaunches = createStillWanted()
  #read?: { staged: ByKind; shared: readonly StageElement[]; shown: readonly ShownElement[] }

  constructor(studio: Studio) {
    this.#studio = studio
  }

  readonly get = (): readonly ShownElement[] => {
    const [staged, shared] = [this.#staged.get(), this.#room.activeElements]
    if (this.#read?.staged !== staged || this.#read.shared !== shared)
      this.#read = { staged, shared, shown: listShown(staged, shared) }
    return this.#read.shown
  }

  readonly subscribe = (onChange: () => void): (() => void) => {
    const ends = [this.#staged.subscribe(onChange), this.#studio.room.subscribe(onChange)]
    return () => ends.forEach((end) => end())
  }

  /** How this element is on stage; undefined when it is not. */
  find(element: object): ShownElement | undefined {
    return this.get().find((shown) => sameElementRecord(shown.element, element))
  }

  /** Puts an element on stage in place of the one of its kind; without `broadcast` as a private preview. */
  readonly activateElement = (record: LibraryElement, options?: { broadcast?: boolean }): void =>
    void this.activateAndConfirm(record, options)

  /** Like `activateElement`. Returns whether the element is now shown as asked. */
  async activateAndConfirm(record: LibraryElement, { broadcast = true } = {}): Promise<boolean> {
    if (record.type === 'contract') this.#contractLaunches.end()
    if (!isSharedContract(record)) return this.#activate(record, broadcast)
    if (!broadcast)
      return this.#activate({ ...record, data: { ...record.data, sharedContractTemplate: true } }, false)
    const wanted = this.#contractLaunches.begin()
    const launch = await (await import('./launchContract')).launchContract(this.#studio, record, wanted)
    return !!launch && this.#activate(launch.record, launch.broadcast)
  }

  async #activate(record: LibraryElement, broadcast: boolean): Promise<boolean> {
    const element = openOnStage(normalizeStageElement(record), getServerNow())
    if (!element.type || !element.id) return false
    if (RALLY_OVERLAY_KINDS.includes(element.type))
      return toggleRallyOverlay(this.#studio.entry.get().room.documentId, element)
    const isShared = broadcast && this.#operates
    if (isShared && asksFirst(element) && !(await this.#mayShow(element))) return false
    if (isShared && isLiveKind(element.type)) return this.#share(element)
    // A preview must not hide from its host what the room is seeing.
    if (this.#room.activeElements.some(({ type }) => type === element.type)) return false
    this.#stage(element.type, element)
    this.#syncPrompter(element)
    return true
  }

  /** Opens or closes the prompter that all hosts share. */
  readonly showSharedPrompter = (shared: AnyRecord | null): void => {
    const { id, name, openedBy: _, ...data } = shared ?? {}
    this.#stage('prompter', shared && { id: idText(id), type: 'prompter', name: textOf(name), data })
  }

  /** Shows a private preview to everybody. A designed card starts anew. */
  readonly goLive = (element: StageElement): void =>
    element.type === 'contract' || element.type === 'checkout'
      ? this.activateElement(element)
      : void this.#share({ ...element, data: withDesignStartedAt(element.data, getServerNow()) })

  /** Takes an element off the stage: a preview off one's own, a live one off everybody's. */
  readonly deactivateElement = async (
    element: { id?: string; _id?: string; type: string },
    options?: { isOver?: boolean },
  ): Promise<'removed' | 'already_off' | 'failed'> => {
    const kind = resolveElementTypeAlias(element.type)
    if (kind === 'contract') this.#contractLaunches.end()
    const live = this.#room.activeElements.find(
      (shared) =>
        sameElementRecord(shared, element) ||
        sameElementRecord({ id: shared.sharedSourceElementId }, element),
    )
    const wasStaged = sameElementRecord(this.#staged.get()[kind], element)
    if (wasStaged) this.#stage(kind, null)
    if (wasStaged && kind === 'prompter' && this.#mayEndPrompter()) void this.#room.emitPrompterSync(null)
    if (!live) return wasStaged ? 'removed' : 'already_off'
    const outcome = this.#operates && (await this.#room.emitElementRemove(live.id, live.type, options))
    return outcome || 'failed'
  }

  /** Makes these the only elements on stage, as a scene does. Whoever reads from the prompter keeps it. */
  showOnly(elements: readonly LibraryElement[]): void {
    this.#contractLaunches.end()
    const stays = (element: StageElement) =>
      element.type === 'prompter' || elements.some((kept) => sameElementRecord(kept, element))
    for (const { element } of this.get()) if (!stays(element)) void this.deactivateElement(element)
    for (const element of elements) if (this.find(element)?.isStaged ?? true) this.activateElement(element)
  }

  /**
   * Changes the running state of an element, such as its position in a video. If the element is
   * live, it changes for everybody.
   */
  readonly setRuntime = (element: StageElement, slots: AnyRecord): void => {
    const shown = this.find(element)
    if (shown?.isStaged)
      this.#stage(element.type, { ...shown.element, data: { ...shown.element.data, ...slots } })
    else if (shown) this.#room.emitElementRuntime(element.id, slots)
  }

  /** Gives an element that is on stage other data. */
  readonly present = async (
    element: LibraryElement,
    data: AnyRecord,
    options?: { takeOver?: boolean },
  ): Promise<{ ok: boolean }> => {
    const shown = this.find(element)
    if (!shown || !this.#operates) return { ok: false }
    const changed = broadcastShape(element, data)
    if (!shown.isStaged) return this.#room.emitElementAdd(changed, options)
    this.#stage(changed.type, changed)
    this.#syncPrompter(changed)
    return { ok: true }
  }

  /** Shows the saved edit of an element that is on stage. Its running state stays. */
  readonly showEdit = (element: LibraryElement): void => {
    const shown = this.find(element)?.element
    if (!shown) return
    const edited = withoutRuntime(element.data)
    const data: AnyRecord = { ...edited, ...runtimeAfterEdit(shown.data, edited) }
    // A timer that was moved on stage stays there, unless the edit moves it. The room keeps what it
    // has of a slot that is only left out.
    if (data.position !== shown.data.position && data._timerPosition) data._timerPosition = null
    void this.present(element, withSharedDesignStartedAt(data, shown.id, [shown]))
  }

  /**
   * Previews belong to one stage. They end when this person changes stages or may no longer control
   * this one. The prompter is the hosts' own, wherever they are.
   */
  readonly dropPreviews = (): void => {
    this.#contractLaunches.end()
    const { prompter } = this.#staged.get()
    this.#staged.set(prompter && this.#operates ? { prompter } : {})
  }

  get #room() {
    return this.#studio.room.get()
  }

  get #operates(): boolean {
    return this.#studio.role.get().controlsStage
  }

  async #mayShow(element: StageElement): Promise<boolean> {
    if (element.type === 'checkout') return (await import('./askToGiveAway')).askToGiveAway(element)
    return (await import('./askToShowSigner')).askToShowSigner(this.#studio, element)
  }

  #stage(kind: string, element: StageElement | null): void {
    const { [kind]: before, ...others } = this.#staged.get()
    if (element || before) this.#staged.set(element ? { ...others, [kind]: element } : others)
  }

  #syncPrompter({ type, id, name, data }: StageElement): void {
    if (type !== 'prompter' || !this.#operates) return
    const shared = this.#room.sharedPrompter
    const openedBy = (shared?.id === id && shared.openedBy) || this.#studio.entry.get().participantId
    void this.#room.emitPrompterSync({ ...data, id, name, openedBy })
  }

  /**
   * Whether this person may close the prompter for everybody. While its opener is in the room and
   * may be reading from it, others only close it for themselves.
   */
  #mayEndPrompter(): boolean {
    const openedBy = this.#room.sharedPrompter?.openedBy
    const others = Object.values(this.#room.snapshot?.participants ?? {})
    const isOwn = openedBy === this.#studio.entry.get().participantId
    const isOpenerHere = others.some(({ participantId }) => participantId === openedBy)
    return this.#operates && (isOwn || !isOpenerHere)
  }

  /**
   * Shows an element to everybody. If the room refuses it, it stays on the host's page as a
   * preview.
   */
  async #share(element: StageElement): Promise<boolean> {
    const sent = this.#room.emitElementAdd(element)
    this.#stage(element.type, null)
    const { ok, superseded, reason } = await sent
    const isKindTaken = this.get().some((shown) => shown.element.type === element.type)
    if (!ok && !superseded && reason !== 'not_presenter' && !isKindTaken) this.#stage(element.type, element)
    return ok
  }
}

export const stageElementsOf = studioPart((studio) => new StageElements(studio))
