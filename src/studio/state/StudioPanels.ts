import type { ComponentProps } from 'react'
import { createLiveRecord, type Live } from '@/lib/live/Live'
import type { DIALOGS } from '../places/dialogs'
import type { DialogProps, PanelId } from '../places/Place'

export type DialogName = keyof typeof DIALOGS

type OwnProps<Name extends DialogName> = Omit<ComponentProps<(typeof DIALOGS)[Name]>, keyof DialogProps>
type DialogArguments<Name extends DialogName> =
  object extends OwnProps<Name> ? [props?: OwnProps<Name>] : [props: OwnProps<Name>]

interface PanelsState {
  tab: PanelId
  isPanelOpen: boolean
  /** The dialogs that have been opened. A closed one keeps its props, so that it looks the same while it fades. */
  dialogs: Partial<Record<DialogName, { isOpen: boolean; props: object }>>
  /**
   * The person with whom to open a private chat. The chat panel sets it to null when it has done
   * so.
   */
  directMessage: { id: string; name: string } | null
}

/** What is open on the page: the side panel with its tab, and the dialogs. */
export class StudioPanels implements Live<PanelsState> {
  readonly #state = createLiveRecord<PanelsState>({
    tab: 'chat',
    isPanelOpen: false,
    dialogs: {},
    directMessage: null,
  })

  readonly get = this.#state.get
  readonly subscribe = this.#state.subscribe

  readonly openPanel = (tab: PanelId = this.get().tab): void => this.#state.patch({ tab, isPanelOpen: true })

  readonly closePanel = (): void => this.#state.patch({ isPanelOpen: false })

  /** Opens the chat at the private conversation with somebody. */
  readonly startDirectMessage = ({ id, name }: { id: string | number; name?: string | null }): void =>
    this.#state.patch({
      directMessage: { id: String(id), name: name || 'Host' },
      tab: 'chat',
      isPanelOpen: true,
    })

  readonly clearDirectMessage = (): void => this.#state.patch({ directMessage: null })

  readonly openDialog = <Name extends DialogName>(name: Name, ...[props]: DialogArguments<Name>): void =>
    this.#state.patch({ dialogs: { ...this.get().dialogs, [name]: { isOpen: true, props: props ?? {} } } })

  readonly closeDialog = (name: DialogName): void => {
    const { dialogs } = this.get()
    const dialog = dialogs[name]
    if (dialog?.isOpen) this.#state.patch({ dialogs: { ...dialogs, [name]: { ...dialog, isOpen: false } } })
  }

  /** Takes a dialog off the page at once, with all its state. */
  readonly forgetDialog = (name: DialogName): void => {
    const { [name]: _, ...dialogs } = this.get().dialogs
    this.#state.patch({ dialogs })
  }

  readonly isDialogOpen = (name: DialogName): boolean => this.get().dialogs[name]?.isOpen === true
}
