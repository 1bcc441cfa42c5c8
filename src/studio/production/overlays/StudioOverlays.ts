import type { StageElement } from '@protocol/room/records'
import { stageElementSignature } from '@/elements/records/common/stageForm'
import { wait } from '@/lib/async/wait'
import { layEditsOver } from '@/lib/forms/layEditsOver'
import { translate } from '@/lib/language/translate'
import { createLive, type Live } from '@/lib/live/Live'
import { toast } from '@/lib/toasts/toast'
import {
  buildStreamOverlaysStageElement,
  findOverlaysElement,
  readOverlays,
  type StageOverlay,
} from '@/stage/rules/overlays/stageOverlay'
import type { Studio } from '../../state/Studio'
import { studioPart } from '../../state/studioPart'

type Overlays = readonly StageOverlay[]

/** The pause between two messages to the room. Typing and dragging change the list more often. */
const BETWEEN_SENDS_MS = 150

const signatureOf = (overlays: Overlays) => stageElementSignature(buildStreamOverlaysStageElement(overlays))

/**
 * The room's overlays, with this page's changes that haven't been sent. The room keeps them for the
 * session.
 */
class StudioOverlays implements Live<Overlays> {
  readonly #studio: Studio
  /** This page's list, and the room's from which it was made: a colleague may change that meanwhile. */
  readonly #unsent = createLive<{ edited: Overlays; initial: Overlays } | null>(null)
  #shared: { element?: StageElement; overlays: Overlays } = { overlays: [] }
  #isSending = false

  constructor(studio: Studio) {
    this.#studio = studio
  }

  readonly get = (): Overlays => this.#unsent.get()?.edited ?? this.#readShared()

  #readShared(): Overlays {
    const element = findOverlaysElement(this.#studio.room.get().activeElements)
    if (element !== this.#shared.element)
      this.#shared = { element, overlays: readOverlays(element?.data.overlays) }
    return this.#shared.overlays
  }

  readonly subscribe = (onChange: () => void): (() => void) => {
    const ends = [this.#unsent.subscribe(onChange), this.#studio.room.subscribe(onChange)]
    return () => ends.forEach((end) => end())
  }

  /** Changes the list, and shows it to everybody. */
  change(edit: (overlays: Overlays) => Overlays): void {
    const edited = edit(this.get())
    const unsent = this.#unsent.get()
    if (!unsent && signatureOf(edited) === signatureOf(this.get())) return
    this.#unsent.set({ edited, initial: unsent?.initial ?? this.#readShared() })
    void this.#send()
  }

  /** Changes one overlay. `changesTo` gets its newest version. */
  edit(id: string, changesTo: (overlay: StageOverlay) => Partial<StageOverlay>): void {
    this.change((overlays) =>
      overlays.map((overlay) => (overlay.id === id ? { ...overlay, ...changesTo(overlay) } : overlay)),
    )
  }

  async #send(): Promise<void> {
    const unsent = this.#unsent.get()
    if (!unsent || this.#isSending) return
    this.#isSending = true
    const sent = layEditsOver(this.#readShared(), unsent.edited, unsent.initial)
    const { ok } = await this.#studio.room.get().emitElementAdd(buildStreamOverlaysStageElement(sent))
    const now = this.#unsent.get()
    const isEditedSince = now !== null && now !== unsent
    if (ok)
      this.#unsent.set(
        isEditedSince ? { edited: layEditsOver(sent, now.edited, unsent.edited), initial: sent } : null,
      )
    if (ok) await wait(BETWEEN_SENDS_MS)
    this.#isSending = false
    if (ok) return this.#send()
    toast.error(translate("Couldn't update the overlays"), {
      description: translate('Your changes are kept here, but nobody else sees them yet.'),
      action: { label: translate('Try again'), onClick: () => void this.#send() },
    })
  }
}

/** The overlays of this page's room. */
export const overlaysOf = studioPart((studio) => new StudioOverlays(studio))
