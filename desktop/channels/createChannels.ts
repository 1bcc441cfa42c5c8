import type { WebFrameMain } from 'electron'
import type { Page, Runtime } from '../runtime/Runtime'

/** Checks who may use a channel. Returns what the page belongs to, or null if it may not use it. */
export type FindOwner<Owner> = (page: Page, frameUrl: string) => Owner | null

interface Sender<Owner> {
  owner: Owner
  page: Page
  frame: WebFrameMain
}

export interface Channels {
  /** Handles a request. All other pages get the answer of `refuse`. */
  answer: <Owner, Answer>(
    channel: string,
    findOwner: FindOwner<Owner>,
    refuse: () => Answer,
    handle: (sender: Sender<Owner>, ...values: unknown[]) => Answer | Promise<Answer>,
  ) => void
  /** Handles a message without an answer. Messages of other pages are ignored. */
  hear: <Owner>(
    channel: string,
    findOwner: FindOwner<Owner>,
    handle: (sender: Sender<Owner>, ...values: unknown[]) => void,
  ) => void
}

interface MessageEvent {
  sender: Page
  senderFrame: WebFrameMain | null
}

/**
 * The only way from pages to the main process. Every message is checked here: it must come from the
 * top frame of a page that may use the channel. So frames inside a page can't reach anything.
 */
export function createChannels({ channels }: Runtime): Channels {
  function identify<Owner>(event: MessageEvent, findOwner: FindOwner<Owner>): Sender<Owner> | null {
    const { sender: page, senderFrame: frame } = event
    if (!frame || frame.parent !== null || page.isDestroyed()) return null
    const owner = findOwner(page, frame.url)
    return owner === null ? null : { owner, page, frame }
  }
  return {
    answer(channel, findOwner, refuse, handle) {
      channels.handle(channel, (event, ...values: unknown[]) => {
        const sender = identify(event, findOwner)
        return sender ? handle(sender, ...values) : refuse()
      })
    },
    hear(channel, findOwner, handle) {
      channels.on(channel, (event, ...values: unknown[]) => {
        const sender = identify(event, findOwner)
        if (sender) handle(sender, ...values)
      })
    },
  }
}
