/*
 * These tests run the support code against replaced network calls. Field checks and the mail
 * address are tested as plain functions, while attachments and the in-call ticket are driven
 * through their methods and read back through their state. holdUploads stands in for the upload
 * call and lets a test decide when each file arrives; fakeApi takes the requests that are not
 * spied on and records them. The draft tests depend on order: what happens between submit, close
 * and an edit decides whether the key, the form and the files survive.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import * as tokens from '@/lib/session/tokenStore'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { SupportAttachments } from './attachments/SupportAttachments'
import { InCallTicket, SUPPORT_SUBMIT_TIMEOUT_MS } from './in-call/InCallTicket'
import * as api from './supportApi'
import { supportMailAddress } from './SupportTicketFallbackNotice'
import { validateTicketFields } from './ticketForm'

const DESCRIPTION = 'The sound breaks off after ten minutes.'
const picture = (name: string) => new File(['x'], name, { type: 'image/png' })

// Replaced before each test, so that code asking for a token gets one without a session.
beforeEach(() => void vi.spyOn(tokens, 'getAuthToken').mockReturnValue('token'))
// One test switches to fake timers; left on, they would carry over into the tests after it.
afterEach(() => void vi.useRealTimers())

/** Uploads that end when the test says so. */
function holdUploads() {
  // Keyed by file name, so files in one test need different names. Finished and cancelled uploads
  // stay in the map, which makes its keys the list of uploads ever started, in order.
  const running = new Map<string, { finish: () => void; signal: AbortSignal }>()
  // Looks at the first file of a call, as it expects one file per call. An abort does not settle
  // the promise; a test reads the signal instead.
  vi.spyOn(api, 'uploadSupportAttachments').mockImplementation(
    ([file], { signal }) =>
      new Promise((resolve) =>
        running.set(file!.name, { signal, finish: () => resolve([`/${file!.name}`]) }),
      ),
  )
  return running
}

function writeTicket() {
  const ticket = new InCallTicket()
  ticket.change('subject', 'No sound')
  ticket.change('description', DESCRIPTION)
  return ticket
}

// The third case is 151 characters long as typed but 150 when trimmed, and is still refused: the
// upper limit counts the spaces. The lower limit does not, so "Hi" with spaces around it counts as
// 2.
it.each([
  ['     ', 'Subject is required.'],
  ['  Hi   ', 'Subject must be at least 5 characters.'],
  [` ${'x'.repeat(150)}`, 'Subject must be under 150 characters.'],
  ['x'.repeat(150), undefined],
])('judges the subject "%s"', (subject, error) => {
  expect(validateTicketFields({ category: 'other', subject, description: DESCRIPTION }).subject).toBe(error)
})

it('uploads three files at a time up to the limit, and says why it refuses one', async () => {
  const running = holdUploads()
  const attachments = new SupportAttachments()
  const states = () => attachments.entries.get().map(({ at }) => at)
  // The refused text file keeps its place as the first entry, which shifts the pictures by one in
  // the indexes below.
  attachments.add([new File(['x'], 'notes.txt', { type: 'text/plain' })])
  attachments.add(['1', '2', '3', '4', '5', '6', '7', '8'].map(picture))
  expect(states()).toEqual(['failed', 'uploading', 'uploading', 'uploading', 'queued', 'queued', 'queued'])
  attachments.add(['9', '10'].map(picture))
  expect(attachments.entries.get().slice(7)).toMatchObject([{ error: 'You can attach up to {count} files.' }])

  // Entry 0 is the refused file, so entry 2 is picture 2. Finishing 1 and removing 2 frees two of
  // the three places, and 4 and 5 start.
  running.get('1')?.finish()
  attachments.remove(attachments.entries.get()[2]!.id)
  await vi.waitFor(() => expect([...running.keys()]).toEqual(['1', '2', '3', '4', '5']))
  expect(running.get('2')?.signal.aborted).toBe(true)
  expect(attachments.areAllUploaded()).toBe(false)
})

it('keeps a draft whose answer never came, with its files and its key, until it is edited', async () => {
  vi.useFakeTimers()
  const running = holdUploads()
  const keys: unknown[] = []
  // Settles through an abort alone, like a server that gives no answer.
  vi.spyOn(api, 'createSupportTicket').mockImplementation((_, options) => {
    keys.push(options?.idempotencyKey)
    return new Promise((__, reject) =>
      options?.signal?.addEventListener('abort', () => reject(new Error('aborted'))),
    )
  })
  const sent = fakeApi({ '*': () => ({}) })
  const ticket = writeTicket()
  void ticket.submit('demo')
  await vi.advanceTimersByTimeAsync(SUPPORT_SUBMIT_TIMEOUT_MS)
  expect(ticket.state.get().message).toMatch(/still confirming/)
  ticket.close()
  // Nothing was edited since the first attempt, so this one must carry the same key.
  void ticket.submit('demo')
  ticket.close()

  // Adding a file changes the draft, so the third attempt must carry a new key.
  ticket.attachments.add([picture('shot')])
  running.get('shot')?.finish()
  // Moves no time, but lets the finished upload reach the attachments before the ticket is sent.
  await vi.advanceTimersByTimeAsync(0)
  void ticket.submit('demo')
  await vi.advanceTimersByTimeAsync(SUPPORT_SUBMIT_TIMEOUT_MS)
  expect(ticket.state.get().isSubmitting).toBe(true)
  ticket.close()
  expect(ticket.attachments.uploaded()).toHaveLength(1)
  // No recorded request means that no file was deleted on closing.
  expect(sent).toEqual([])
  expect([keys[0] === keys[1], keys[1] === keys[2]]).toEqual([true, false])
})

it('forgets a draft that was never sent, and deletes its files', async () => {
  const running = holdUploads()
  const sent = fakeApi({ '*': () => ({}) })
  const ticket = writeTicket()
  ticket.attachments.add([picture('shot')])
  running.get('shot')?.finish()
  await vi.waitFor(() => expect(ticket.attachments.areAllUploaded()).toBe(true))
  ticket.close()
  expect(ticket.state.get().form).toEqual({ category: 'technical', subject: '', description: '' })
  // The address is the one holdUploads made from the file's name. The deletion may go out after
  // close has returned, hence the wait.
  await vi.waitFor(() => expect(sent).toMatchObject([{ method: 'DELETE', body: { url: '/shot' } }]))
})

it.each([
  [401, { isExpired: true }],
  [503, { showsFallback: true, message: '' }],
  [400, { message: 'Not like this.' }],
])('tells what a %i means', async (status, remarks) => {
  fakeApi({ '*': () => refusal(status, { message: 'Not like this.' }) })
  const ticket = writeTicket()
  // A refusal does not throw: submit resolves to null and the state holds the reason.
  expect(await ticket.submit('demo')).toBeNull()
  expect(ticket.state.get()).toMatchObject(remarks)
})

// Encoded, each "ä" takes 6 characters and each camera 12, so the whole subject would need 900 and
// the whole description 24000. A camera is also two UTF-16 units, and a cut between them would
// leave half a character that the pattern rejects.
it('offers a mail that fits into an address, without cutting a character', () => {
  const address = supportMailAddress('help@example.com', {
    subject: 'ä'.repeat(150),
    description: '🎥'.repeat(2000),
  })
  expect(address.length).toBeLessThanOrEqual(1800)
  expect(new URL(address).searchParams.get('body')).toMatch(/^(🎥)+$/u)
})
