import type { Records, Stored } from './storage/records'

export interface Message {
  channel: 'email' | 'sms'
  to: string
  subject?: string
  text: string
  html?: string
}

/** Mails and text messages end here, where a person or a test can read them. Nothing leaves the machine. */
export class Outbox {
  readonly #records: Records

  constructor(records: Records) {
    this.#records = records
  }

  send(message: Message): Stored<Message> {
    return this.#records.of<Message>('message').create(message)
  }

  /** Newest first. */
  list(): Stored<Message>[] {
    return this.#records.of<Message>('message').list().reverse()
  }
}
