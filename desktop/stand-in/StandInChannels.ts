/*
 * Carries messages two ways: one-way messages are plain emitter events with any number of
 * listeners, while questions go to the single handler of their channel.
 */
import { EventEmitter } from 'node:events'

type Handler = (event: object, ...values: unknown[]) => unknown

/** The main process's end of the messages. */
export class StandInChannels extends EventEmitter {
  readonly #handlers = new Map<string, Handler>()

  handle(channel: string, handler: Handler): void {
    if (this.#handlers.has(channel))
      throw new Error(`Attempted to register a second handler for '${channel}'`)
    this.#handlers.set(channel, handler)
  }

  /**
   * Being async, it turns a missing handler or a throwing one into a rejection.
   */
  async invoke(event: object, channel: string, values: unknown[]): Promise<unknown> {
    const handler = this.#handlers.get(channel)
    if (!handler) throw new Error(`No handler registered for '${channel}'`)
    return handler(event, ...values)
  }
}
