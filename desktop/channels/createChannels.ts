import type { WebFrameMain } from 'electron'
import type { Page, Runtime } from '../runtime/Runtime'

/** Who may use a channel: gives what the page belongs to, or null when it has no business here. */
export type FindOwner<Owner> = (page: Page, frameUrl: string) => Owner | null

interface Sender<Owner> {
  owner: Owner
  page: Page
  frame: WebFrameMain
}

export interface Channels {
  /** A question with one answer; `refuse` answers everybody else. */
  answer: <Owner, Answer>(
    channel: string,
    findOwner: FindOwner<Owner>,
    refuse: () => Answer,
    handle: (sender: Sender<Owner>, ...values: unknown[]) => Answer | Promise<Answer>,
  ) => void
  /** A message without an answer; those of others are dropped. */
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
 * The only way for pages into the main process. Each message is checked here: it must come from the top frame of a page
 * that its channel is meant for, so a frame that a page embeds reaches nothing.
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
