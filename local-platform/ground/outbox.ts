import { rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { createSignal } from '@/lib/live/Live'
import { escapeHtml } from '@/lib/safety/escapeHtml'
import { dueKind, type DueWork } from './dueWork'
import { maskSecrets } from './secrets'
import { makeOwnFolder } from './storage/makeOwnFolder'
import { recordKind, type Records, type RecordsOf, type Stored } from './storage/records'

export interface Message {
  channel: 'email' | 'sms' | 'webhook'
  to: string
  subject?: string
  text: string
  html?: string
  /** The sender as people see it; the product when there is none. */
  fromName?: string
  /** The address it comes from; the product's own when there is none. */
  fromEmail?: string
  replyTo?: string
  attachments?: readonly Attachment[]
  /** Stored files that go with a mail, by their keys: no message holds a copy of them. */
  files?: readonly { name: string; key: string }[]
}

/** A file of text that goes with a mail. */
export interface Attachment {
  name: string
  type: string
  content: string
}

const MESSAGES = recordKind<Message>('message', ['to'])

/**
 * Writes the files of messages after their records are stored. A crash loses none, and undone
 * messages get none.
 */
const PAGES = dueKind<{ messageIds: readonly string[] }>('outbox-pages')

/**
 * The end of all mails and text messages. Each becomes a record, and a file that people can open.
 * Nothing is sent over the network.
 */
export class Outbox {
  readonly folder: string
  /** Tells a line for the terminal about each message: to whom, the subject and the file, never what it says. */
  readonly sent = createSignal<[line: string]>()
  /** Tells the key of each stored file that goes with a mail. */
  readonly filesSent = createSignal<[key: string]>()
  readonly #records: Records
  readonly #messages: RecordsOf<Message>
  readonly #unwritten: string[] = []

  constructor({ records, due, dataFolder }: { records: Records; due: DueWork; dataFolder: string }) {
    this.folder = join(dataFolder, 'outbox')
    this.#records = records
    this.#messages = records.of(MESSAGES)
    due.handle(PAGES, ({ messageIds }) => {
      for (const message of messageIds.map(this.#messages.get)) if (message) this.#writePage(message)
    })
    records.beforeEachCommit(() => {
      if (this.#unwritten.length > 0) due.add(PAGES, { messageIds: this.#unwritten.splice(0) })
    })
  }

  send(message: Message): Stored<Message> {
    return this.#records.transaction(() => {
      const stored = this.#messages.create(message)
      this.#unwritten.push(stored.id)
      for (const { key } of message.files ?? []) this.filesSent.emit(key)
      return stored
    })
  }

  #writePage(stored: Stored<Message>) {
    const file = join(this.folder, fileNameOf(stored))
    // Links and codes open accounts, so only the owner of the folder may read them.
    makeOwnFolder(this.folder)
    writeFileSync(file, pageOf(stored), { mode: 0o600 })
    this.sent.emit(`${headlineOf(stored)}\n  ${file}`)
  }

  /** Newest first. */
  list(): Stored<Message>[] {
    return this.#messages.list({}, { descending: true })
  }

  removeFiles() {
    rmSync(this.folder, { recursive: true, force: true })
  }
}

function fileNameOf({ id, createdAt, to }: Stored<Message>): string {
  const time = createdAt.slice(0, 19).replaceAll(':', '-')
  return `${time}-${to.replace(/[^\w@.+-]/g, '_').slice(0, 60)}-${id.slice(-12)}.html`
}

/**
 * Strangers can choose names and subjects, so control characters are removed before they are
 * printed.
 */
function headlineOf({ channel, to, subject = '' }: Message): string {
  if (channel === 'webhook') return `Webhook to ${to}`
  const line = channel === 'sms' ? `Text message to ${to}` : `Mail to ${to}: ${subject}`
  return String(maskSecrets(line.slice(0, 200))).replace(/\p{C}/gu, ' ')
}

/** The message as a mail program would show it. Its HTML may be a user's: it stands in a frame that runs nothing. */
function pageOf({
  channel,
  to,
  subject,
  fromEmail,
  text,
  html,
  attachments = [],
  files = [],
  createdAt,
}: Stored<Message>): string {
  const title = escapeHtml(channel === 'sms' ? 'Text message' : subject || 'No subject')
  const content = html || `<p style="white-space: pre-wrap">${escapeHtml(text)}</p>`
  const framed = `<base target="_blank"><body style="margin: 24px; font: 16px/1.5 system-ui, sans-serif">${content}`
  return `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'; img-src data: http://127.0.0.1:*">
<title>${title}</title>
<style>${STYLE}</style>
<h1>${title}</h1>
<p>${fromEmail ? `From ${escapeHtml(fromEmail)} · ` : ''}To ${escapeHtml(to)} · ${new Date(createdAt).toUTCString()} · kept on this machine, not sent${[...attachments.map(downloadOf), ...files.map(linkOf)].join('')}</p>
<iframe title="Message" sandbox="allow-popups allow-popups-to-escape-sandbox" srcdoc="${escapeHtml(framed)}"></iframe>
</html>`
}

const downloadOf = ({ name, type, content }: Attachment) =>
  ` · <a download="${escapeHtml(name)}" href="data:${escapeHtml(type)};base64,${Buffer.from(content).toString('base64')}">${escapeHtml(name)}</a>`

/** The file store lies beside the outbox in the data folder. */
const linkOf = ({ name, key }: { name: string; key: string }) =>
  ` · <a href="../files/${escapeHtml(key)}">${escapeHtml(name)}</a>`

const STYLE = `
html { background: #f1f5f9; color: #0f172a; font: 16px/1.5 system-ui, sans-serif }
body { box-sizing: border-box; display: flex; flex-direction: column; height: 100vh; max-width: 46rem; margin: auto; padding: 2rem 1rem }
h1 { margin: 0; font-size: 1.4rem; line-height: 1.25 }
p { margin: .25rem 0 1rem; color: #475569; font-size: .875rem }
iframe { flex: 1; border: 1px solid #cbd5e1; border-radius: .75rem; background: #fff }
`
