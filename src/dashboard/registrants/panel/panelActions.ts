/*
 * Holds the state of a registrants panel and runs what the host does in it. Actions that reach the
 * server wrap their API call in a request function and hand it to the runner; its answer decides
 * whether a dialog closes, the selection is emptied or a notice appears. Bulk actions and messages
 * are split by `askInParts`, and the answers are joined before a notice is made from them. Dialog,
 * selection and clipboard mark live in `view`, reports and outcomes in the runner's own state.
 */
import type { QueryClient } from '@tanstack/react-query'
import type { RegistrantAction, RegistrantOutcome } from '@protocol/registrants'
import { createRequestKeys } from '@/lib/api/requestKeys'
import { webinarsApi } from '@/lib/api/resources/webinarsApi'
import { createStillWanted } from '@/lib/async/stillWanted'
import { readTextFile } from '@/lib/csv/readCsv'
import { askBeforeClosing } from '@/lib/guards/askBeforeClosing'
import { translate } from '@/lib/language/translate'
import { createLiveRecord } from '@/lib/live/Live'
import { copyTextWithFallback } from '@/lib/platform/clipboard'
import type { NewRegistrant, RegistrantMessage } from '../dialogs/registrantDialogs'
import { askInParts } from '../model/askInParts'
import { type ImportAnswer, importRows } from '../model/importRows'
import { bulkNotice, joinAnswers, type Notice, type RegistrantActionResult } from '../model/outcomes'
import {
  emailKeyOf,
  groupOfStatus,
  type Registrant,
  registrationStatus,
  turnedAwayStatus,
} from '../model/registrant'
import { parseRegistrantCsv } from '../model/registrantCsv'
import { createRegistrantRunner, type RunOptions } from '../model/registrantRunner'

/**
 * A `link` dialog with `blockedUrl` follows a copy that failed, with the address at hand. Without
 * it, there was no link to copy or the link was stale.
 */
export type PanelDialog =
  | { kind: 'add' }
  | { kind: 'note'; registrant: Registrant }
  | { kind: 'message'; emails: readonly string[] }
  | { kind: 'link'; registrant: Registrant; blockedUrl?: string }

export interface PanelState {
  /**
   * By email key, the version of a registration when it was selected. It also holds people on other
   * pages.
   */
  selection: ReadonlyMap<string, number>
  dialog: PanelDialog | null
  /** Whose link the clipboard holds. */
  copiedEmail: string
}

interface MessageAnswer extends RegistrantActionResult {
  sent: number
  total: number
  failed?: readonly string[]
  /** Why messages failed, if that is known. */
  reason?: string | null
}

/**
 * Adds the parts of a split message up to one answer: 90 of 100 sent and 50 of 50 sent become 140
 * of 150. A part without a `failed` list counts as having none, and the first reason that isn't
 * empty speaks for all parts.
 */
const joinMessageAnswers = (answers: readonly MessageAnswer[]): MessageAnswer => ({
  sent: answers.reduce((sum, { sent }) => sum + sent, 0),
  total: answers.reduce((sum, { total }) => sum + total, 0),
  failed: answers.flatMap(({ failed = [] }) => failed),
  reason: answers.find(({ reason }) => reason)?.reason,
})

/**
 * Those who wait come first, in the order in which they registered: the last seats are theirs. When they are turned
 * away together with others, none of them gets a freed seat in between.
 */
function inLine(people: readonly Registrant[]): Registrant[] {
  const isWaiting = (one: Registrant) => groupOfStatus(registrationStatus(one)) === 'waiting'
  // A missing or unreadable date parses to `NaN`, which would spoil the subtraction below. As 0 it
  // sorts like the start of 1970, ahead of later dates in the same group.
  const registeredAt = ({ registeredAt: at = '' }: Registrant) => Date.parse(at) || 0
  // If only `other` waits, the first difference is 1 - 0, which puts it in front. If both or
  // neither wait it is 0, and the earlier registration wins. `toSorted` leaves the caller's array
  // as it was.
  return people.toSorted(
    (one, other) =>
      Number(isWaiting(other)) - Number(isWaiting(one)) || registeredAt(one) - registeredAt(other),
  )
}

/** How the two actions that ask first show their effect at once. */
function optimisticOptions(
  action: RegistrantAction,
  people: readonly Registrant[],
): Omit<RunOptions, 'defaultText'> {
  if (action !== 'remove' && action !== 'turn_away') return { focus: true }
  const changes = new Map<string, string>()
  // `turnedAwayStatus` may have no status for a group, and such a row then stays as it is. The key
  // has to be the one from `emailKeyOf`, as elsewhere in the panel.
  for (const one of people) {
    const status = action === 'remove' ? 'removing' : turnedAwayStatus(groupOfStatus(registrationStatus(one)))
    if (status) changes.set(emailKeyOf(one), status)
  }
  return { changes, focus: 'after-dialog', deferRefetch: action === 'remove' }
}

/** A link of a notice is stale once its person has left the list, or a later decision was made about them. */
const isStale = (link: RegistrantOutcome, current: Registrant | undefined) =>
  !current ||
  groupOfStatus(registrationStatus(current)) !== 'in' ||
  current.registrationVersion !== link.registrationVersion

function importNotice({ summary, invalidRows = [] }: ImportAnswer): Notice | null {
  if (!summary) return null
  // One invalid row is enough for the type `error`, even if all others were registered. The
  // details then name the rows by the numbers in the answer.
  return {
    type: summary.invalid > 0 ? 'error' : 'success',
    text: translate(
      'Imported {registered} · waitlisted {waitlisted} · duplicates {duplicate} · rejected {rejected} · invalid {invalid}',
      summary,
    ),
    details: invalidRows.map(({ row, reason }) => ({
      text: translate('Row {row}: {reason}', { row, reason: translate(reason) }),
    })),
  }
}

/** The state of one registrants panel, and everything that the host can do in it. */
export function createPanelActions(client: QueryClient, webinarId: string) {
  const runner = createRegistrantRunner(client, webinarId)
  const run = runner.runRegistrantAction
  const view = createLiveRecord<PanelState>({ selection: new Map(), dialog: null, copiedEmail: '' })
  // Tells `copyLink` whether its result is still wanted.
  const copies = createStillWanted()
  const messageKeys = createRequestKeys('registrant-message')
  /** A report replaces the plain "done" of its operation. */
  const report = (notice: Notice) => runner.state.patch({ report: notice, outcome: null })
  const close = () => view.patch({ dialog: null })
  // The copy is ended first, so that its late answer can't replace this dialog with the link
  // dialog or mark a link as copied.
  const open = (dialog: PanelDialog) => {
    copies.end()
    runner.state.patch({ report: null })
    view.patch({ dialog })
  }

  const onOne = (registrant: Registrant) => {
    const email = emailKeyOf(registrant)
    // The value to set, not the present one: for somebody who attended it is `false`, and the
    // toggle marks a no-show. It is worked out when `onOne` is called, so pass the current
    // registrant.
    const isThere = !registrant.attended_live
    return {
      approve: () =>
        run(() => webinarsApi.approveRegistrant(webinarId, email), {
          defaultText: translate('Approved'),
          focus: true,
        }),
      resend: () =>
        run(() => webinarsApi.resendConfirmation(webinarId, email), {
          defaultText: translate('Confirmation resent'),
        }),
      toggleAttendance: () =>
        run(() => webinarsApi.setRegistrantAttendance(webinarId, email, isThere), {
          defaultText: translate(isThere ? 'Marked attended' : 'Marked no-show'),
        }),
      turnAway: () =>
        run(() => webinarsApi.turnAwayRegistrant(webinarId, email), {
          defaultText: translate('Done'),
          ...optimisticOptions('turn_away', [registrant]),
        }),
      remove: () =>
        run(() => webinarsApi.removeRegistrant(webinarId, email), {
          defaultText: translate('Removed'),
          ...optimisticOptions('remove', [registrant]),
        }),
      async saveNote(note: string) {
        const request = () => webinarsApi.setRegistrantNote(webinarId, email, note)
        // Without an answer the dialog stays open, so the host can try again.
        if (await run(request, { defaultText: translate('Note saved') })) close()
      },
    }
  }

  async function onMany(action: RegistrantAction, people: readonly Registrant[], isManual: boolean) {
    const options = { defaultText: translate('Done'), ...optimisticOptions(action, people) }
    // Read before anything is sent. The selection may change while parts are under way, and later
    // parts must still send the versions that belong to this call.
    const { selection } = view.get()
    // People are lined up before they are split. Sorting within the parts alone could put a late
    // registration in the first request and an early one in the second, where the seats may be
    // gone.
    const request = () =>
      askInParts(inLine(people).map(emailKeyOf), (emails) => {
        // Matches `emails` by index. Somebody outside the selection gets 0, which is also what
        // `select` stores for a registration without a version.
        const seenVersions = emails.map((email) => selection.get(email) ?? 0)
        const asked = { action, emails, seenVersions }
        return webinarsApi.bulkRegistrantAction<RegistrantActionResult>(webinarId, asked)
      })
    // The joining happens inside `run`, so the runner deals with one answer however many requests
    // there were.
    const answer = await run(() => askBeforeClosing(request).then(joinAnswers), options)
    // Stands before the check of the answer, so the selection is emptied after a failure too.
    view.patch({ selection: new Map() })
    if (!answer || answer.success === false) return
    // The list's own noun lets the text say "the meeting is full"; it is missing while no list has
    // been loaded.
    const notice = bulkNotice(action, answer, isManual, runner.readList()?.noun)
    runner.state.patch({ outcome: { ...notice, focus: options.focus } })
  }

  async function add(person: NewRegistrant) {
    const request = () => webinarsApi.addRegistrant(webinarId, person)
    if (await run(request, { defaultText: translate('Registrant added') })) close()
  }

  async function message(emails: readonly string[], words: RegistrantMessage) {
    // Request keys belong to single parts, so the parts are collected here to be forgotten one by
    // one.
    const letters: object[] = []
    const request = () =>
      askInParts(emails, (part) => {
        const letter = { emails: part, ...words }
        letters.push(letter)
        // Made from the letter before the key is added to it, so that the same recipients and
        // words lead to the same key again.
        const requestKey = messageKeys.keyFor(letter)
        return webinarsApi.messageRegistrants<MessageAnswer>(webinarId, { ...letter, requestKey })
      })
    const answer = await run(() => askBeforeClosing(request).then(joinMessageAnswers), {
      defaultText: translate('Message sent'),
    })
    // Without an answer it is unknown whether the message went out. Keys and dialog stay, and
    // another try with the same words is recognizable as the same message.
    if (!answer) return
    // After a failure, those who have got it already must not get it again.
    letters.forEach(messageKeys.forget)
    const { sent, total, failed = [], reason } = answer
    if (failed.length > 0) {
      const text = translate('Sent to {sent}/{total}; {failed} failed.', {
        sent,
        total,
        failed: failed.length,
      })
      // The reason leads and is translated; the failed addresses follow as they came.
      const details = [...(reason ? [translate(reason)] : []), ...failed].map((line) => ({ text: line }))
      report({ type: 'error', text, details })
    }
    // Also reached when some messages failed: the dialog closes, and the report tells who got
    // nothing.
    view.patch({ dialog: null, selection: new Map() })
  }

  async function importFile(file: Blob) {
    const rows = await readTextFile(file)
      .then(parseRegistrantCsv)
      .catch(() => null)
    // `null` stands for a file that couldn't be read, an empty list for one without usable rows.
    // Both end here, with different texts.
    if (!rows?.length) {
      const text = translate(
        rows ? 'No valid rows found (need an email column).' : "This file couldn't be read as CSV.",
      )
      return report({ type: 'error', text })
    }
    const tellProgress = (done: number) =>
      report({
        type: 'notice',
        text: translate('Importing: {done} of {count} rows done.', { done, count: rows.length }),
      })
    const request = () => askBeforeClosing(() => importRows(webinarId, rows, tellProgress))
    const answer = await run(request, { defaultText: translate('Import complete') })
    const notice = answer && importNotice(answer)
    if (notice) report(notice)
  }

  async function copyLink(link: RegistrantOutcome, current: Registrant | undefined) {
    // For somebody who has left the list, the link's own email and name stand in, so the dialog
    // still has a person to show.
    const registrant = current ?? { email: link.email, firstName: link.name }
    if (!link.joinUrl || isStale(link, current)) return open({ kind: 'link', registrant })
    const signal = copies.begin()
    const isCopied = await copyTextWithFallback(link.joinUrl)
    // Another dialog was opened while the clipboard was being asked, so this result must change
    // nothing.
    if (signal.aborted) return
    if (isCopied) view.patch({ copiedEmail: emailKeyOf(link) })
    else open({ kind: 'link', registrant, blockedUrl: link.joinUrl })
  }

  function select(people: readonly Registrant[], isSelected: boolean) {
    // Works on a copy, so an `onMany` under way keeps the map that it took.
    const selection = new Map(view.get().selection)
    // People without an email key are passed over. Somebody already selected keeps the stored
    // version: if it was 3 and the list now says 4, selecting the whole page again leaves 3, and
    // the server is told what the host saw when choosing.
    for (const one of people.filter(emailKeyOf))
      if (!isSelected) selection.delete(emailKeyOf(one))
      else if (!selection.has(emailKeyOf(one))) selection.set(emailKeyOf(one), one.registrationVersion ?? 0)
    view.patch({ selection })
  }

  return { runner, view, open, close, select, onOne, onMany, add, message, importFile, copyLink }
}

export type PanelActions = ReturnType<typeof createPanelActions>
