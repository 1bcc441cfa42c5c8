/*
 * Tests sharing and the recordings library through what a user sees and what is sent. Most tests
 * render real components, act on them by label or button name, and then check the screen and the
 * recorded requests or callbacks. The clipboard and the signed-in user are replaced for the whole
 * file; the server is replaced test by test, by `fakeApi` or by a callback. The clipboard accepts
 * copies unless a test says otherwise, whereas the user in `session` is not reset between tests.
 */
import { focusManager } from '@tanstack/react-query'
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AnyRecord } from '@protocol/fields'
import { copyTextWithFallback } from '@/lib/platform/clipboard'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import { copyShareLink } from '../detail/partSharing'
import { RecordingFolderDialog } from '../folders/RecordingFolderDialog'
import type { AccountViewVisit } from '../library/libraryPage'
import { RecordingsLibrary } from '../library/RecordingsLibrary'
import { normalizeRecording } from '../record/recording'
import type { ShareUpdate } from '../record/recordingRequests'
import { MeetingShareModal } from './recap/MeetingShareModal'
import { RecordingSharingDialog } from './settings/RecordingSharingDialog'
import { lastDayOf, shareUpdateOf } from './settings/saveSharing'
import { openRecordingShareWindow } from './shareLinks'

// Replaces the module for all its importers, so the components and the assertions meet the same
// mock.
vi.mock('@/lib/platform/clipboard', () => ({ copyTextWithFallback: vi.fn<() => Promise<boolean>>() }))
/**
 * `vi.mock` calls are moved above the imports, so an object that a factory uses must be hoisted as
 * well. Tests change `user` on this one object.
 */
const session = vi.hoisted(() => ({ user: {} }))
vi.mock('@/lib/session/AuthProvider', () => ({ useAuth: () => session }))
const clipboard = vi.mocked(copyTextWithFallback)
// The reset also drops the recorded calls, so no test sees the copies of an earlier one.
beforeEach(() => void clipboard.mockReset().mockResolvedValue(true))
// Undoes the stubbed time zone, the `halvoDesktop` global and the spy on `window.open`, which
// would otherwise reach later tests.
afterEach(() => {
  cleanup()
  vi.unstubAllEnvs()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

/**
 * Goes through the real normalizer, so tests write recordings in the server's shape, with `name`
 * and `shareSettings`.
 */
const recordingOf = (more: AnyRecord) => normalizeRecording({ id: 'r1', name: 'Review', ...more })
const fill = (label: string, value: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value } })
const valueOf = (label: string) => screen.getByLabelText<HTMLInputElement>(label).value
/**
 * The async `act` lets promises that the click started settle before the test goes on.
 */
const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole('button', { name })))

test('new copies of a recording or folder leave what was typed, and bring the rest', async () => {
  const onSave = vi.fn<() => Promise<AnyRecord>>(async () => ({}))
  const actions = { isOpen: true, onClose: () => {}, onSave }
  const sharing = render(<RecordingSharingDialog {...actions} recording={recordingOf({})} />)
  fill('Recording Name', 'Typed')
  sharing.rerender(
    <RecordingSharingDialog
      {...actions}
      recording={recordingOf({ name: 'Theirs', shareSettings: { expiresAt: '2099-05-01T10:00:00Z' } })}
    />,
  )
  // The untouched date follows the new copy while the typed name stays. 10:00 UTC is 1 May in
  // zones from UTC-10 to UTC+13, so the shown day rarely depends on the machine.
  expect([valueOf('Recording Name'), valueOf('Expires On (Optional)')]).toEqual(['Typed', '2099-05-01'])
  await press('Save Changes')
  // The date that came with the new copy is not sent back, because the user did not edit it.
  expect(onSave).toHaveBeenCalledWith({ name: 'Typed' })

  const folderDialog = (id: string) => (
    <RecordingFolderDialog {...actions} folder={{ id, name: `Folder ${id}`, color: '#8B5CF6' }} />
  )
  const { rerender } = render(folderDialog('a'))
  fill('Folder Name', 'Typed')
  // A new object with the same id is the same folder, so the draft survives; the other id further
  // down starts a new one.
  rerender(folderDialog('a'))
  expect(valueOf('Folder Name')).toBe('Typed')
  rerender(folderDialog('b'))
  expect(valueOf('Folder Name')).toBe('Folder b')
})

test("a link's last day is the host's own day, wherever they are", () => {
  // A zone behind UTC tells the local day from the UTC day: the end of 1 May there is 06:59:59.999
  // UTC on 2 May, so cutting the date out of the ISO text would give the wrong day.
  vi.stubEnv('TZ', 'America/Los_Angeles')
  const { expiresAt } = shareUpdateOf({ expires_at: '2099-05-01' })
  expect(new Date(expiresAt ?? '')).toEqual(new Date(2099, 4, 1, 23, 59, 59, 999))
  expect(lastDayOf(expiresAt ?? '')).toBe('2099-05-01')
  // A full timestamp is not a plain day and passes through unchanged, so it is not moved to the
  // end of a day a second time.
  expect(shareUpdateOf({ expires_at: expiresAt }).expiresAt).toBe(expiresAt)
})

test('a link that ends is no end of the replay for those who registered', () => {
  const recording = recordingOf({
    isRegistrantsReplay: true,
    shareSettings: { isPublic: true, expiresAt: '2099-05-01T10:00:00Z' },
  })
  render(<RecordingSharingDialog isOpen onClose={() => {}} onSave={async () => ({})} recording={recording} />)
  // `getByText` throws when nothing matches, which makes this line the assertion.
  screen.getByText(/People who registered for the event can still watch/)
})

// The columns after the name are whether the clipboard accepts, the expiry that the server answers
// with, and whether the dialog closes. The recording itself starts out expired in each case.
test.each([
  ['all goes well', true, null, true],
  ['the clipboard refuses', false, null, false],
  ['the saved link has expired', true, '2020-01-01', false],
])('an expired link is saved anew; when %s the dialog closes: %s', async (_, canCopy, expiresAt, closes) => {
  clipboard.mockResolvedValue(canCopy)
  const onClose = vi.fn<() => void>()
  const onSave = vi.fn<() => Promise<AnyRecord>>(async () => ({
    recording: { shareToken: 'new', shareSettings: { expiresAt } },
  }))
  render(
    <RecordingSharingDialog
      isOpen
      {...{ onClose, onSave }}
      recording={recordingOf({ shareSettings: { isPublic: true, expiresAt: '2020-01-01' } })}
    />,
  )
  expect(screen.queryByText(/will stop being shared after/)).toBeNull()
  await press('Save & Copy Link')
  // The past date in the form stops the save before anything is sent; it goes through once the
  // date is cleared.
  expect(onSave).not.toHaveBeenCalled()
  await press('Clear date')
  await press('Save & Copy Link')
  expect(onClose.mock.calls.length > 0).toBe(closes)
  // The hint to copy by hand belongs to a refused clipboard. In the expired case the dialog stays
  // open too, but without the hint, as that link is not worth copying.
  expect(screen.queryByText(/tap Copy above/) !== null).toBe(!canCopy)
})

// The columns after the name are the token, whether the clipboard accepts, the `isPublic` values
// that the server refuses, those it is asked for in order, and the resulting message. With a
// token, the copy is tried before publishing, so a refusing clipboard means that nothing is sent.
// Without one, the recording must be published first, and a failed copy is followed by a request
// to make it private again.
test.each([
  ['a token, no clipboard', 't', false, [], [], /^Failed to copy share link$/],
  ['a token, a refusing server', 't', true, [true], [true], /will stay private/],
  ['no token, no clipboard', null, false, [], [true, false], /reverted to private/],
  ['no token, no clipboard, no way back', null, false, [false], [true, false], /is now public/],
])(
  'a private recording with %s is never public by surprise',
  async (_, shareToken, canCopy, refused, sent, said) => {
    clipboard.mockResolvedValue(canCopy)
    const asked: unknown[] = []
    async function updateShare({ isPublic }: ShareUpdate) {
      // Noted before the refusal, so `sent` also lists requests that failed.
      asked.push(isPublic)
      if (refused.some((one) => one === isPublic)) throw new Error('Refused')
      return { shareToken: 'new' }
    }
    await expect(
      copyShareLink({ recording: recordingOf({ shareToken }), partId: null, updateShare }),
    ).rejects.toThrow(said)
    expect(asked).toEqual(sent)
  },
)

test.each([
  [
    'a browser gets a window at the press, which then goes there',
    false,
    ['about:blank', 'goes to /recording/t'],
  ],
  ['the desktop app gets the finished address alone', true, ['https://app.example.com/recording/t']],
])('to open the public page, %s', async (_, isDesktopShell, expected) => {
  // Window openings and the later navigation go into one list, so their order is checked too: the
  // blank window has to come before the address is known.
  const steps: string[] = []
  const location = { replace: (address: string) => steps.push(`goes to ${new URL(address).pathname}`) }
  // This global decides which of the two ways `openRecordingShareWindow` takes.
  vi.stubGlobal('halvoDesktop', { isDesktopShell })
  vi.spyOn(window, 'open').mockImplementation((address) => {
    steps.push(String(address))
    // The app refuses every window: what is outside opens in the system's browser.
    return isDesktopShell ? null : ({ location } as unknown as Window)
  })
  const makePublicUrl = (path: string) => `https://app.example.com${path}`
  await openRecordingShareWindow({ ensureToken: async () => 't', makePublicUrl })
  expect(steps).toEqual(expected)
})

test.each([true, false])(
  'a recap is escaped, and publishes the recording only when it links to it: %s',
  async (hasReplay) => {
    const sent = fakeApi({
      'PUT /recording/r1/share': () => ({ shareToken: 'abc' }),
      'POST /integrations/send-email': () => ({}),
    })
    // 130 lines, more than the mail takes, with markup in each text. The first starts at 75.5
    // seconds, which is shown as 1:15.
    const transcript = Array.from({ length: 130 }, (_, n) => ({
      timestamp_seconds: 75.5 + n,
      text: `<b>${n}</b>`,
    }))
    render(
      <MeetingShareModal
        isOpen
        onClose={() => {}}
        session={{ recordingId: 'r1', hasReplay, transcript, meetingSummary: '{"purpose":"The plan"}' }}
      />,
    )
    // Both separators are accepted, and the word without an @ is left out of the recipients.
    fill('Recipients', 'a@example.com; nobody, b@example.com')
    await press('Send Email')
    await screen.findByText('Sent!')
    const { to, html } = (sent.at(-1)?.body ?? {}) as { to: string; html: string }
    expect(to).toBe('a@example.com,b@example.com')
    expect(html).toMatch(/The plan.*\[1:15\] Speaker: &lt;b&gt;0.*&gt;99&lt;[^[]*truncated/)
    // With a replay there are two requests, the publishing and the mail; without one, the mail
    // alone and no link in it.
    expect([sent.length === 2, html.includes('/recording/abc')]).toEqual([hasReplay, hasReplay])
  },
)

test('a recap waits until each address is right, and does not leave one out', async () => {
  const sent = fakeApi({})
  render(<MeetingShareModal isOpen onClose={() => {}} session={{ meetingSummary: 'The plan' }} />)
  fill('Recipients', 'a@example.com, b@example')
  await press('Send Email')
  screen.getByText('Check b@example. It should look like name@example.com.')
  // One wrong address holds back the whole mail, also for the address that is right.
  expect(sent).toEqual([])
})

test('no recording is made public for a recap whose link has expired', async () => {
  const sent = fakeApi({})
  // The expiry is known before sending, so neither the publishing request nor the mail goes out.
  const session = { recordingId: 'r1', hasReplay: true, expiresAt: '2020-01-01T00:00:00Z' }
  render(<MeetingShareModal isOpen onClose={() => {}} session={session} />)
  fill('Recipients', 'a@example.com')
  await press('Send Email')
  screen.getByText(/^This share link has expired/)
  expect(sent).toEqual([])
})

test('a recap that is sent again, since its answer was lost, reaches nobody twice', async () => {
  const keys: unknown[] = []
  fakeApi({
    'POST /integrations/send-email': ({ headers }) => {
      keys.push(headers.get('Idempotency-Key'))
      // The key is noted first, so a length of 1 means the first try, which fails with 502; the
      // second succeeds.
      return keys.length === 1 ? refusal(502) : {}
    },
  })
  render(<MeetingShareModal isOpen onClose={() => {}} session={{ meetingSummary: 'The plan' }} />)
  fill('Recipients', 'a@example.com')
  await press('Send Email')
  await press('Send Email')
  await screen.findByText('Sent!')
  // `any(String)` is needed because two missing headers would both be null and would count as
  // equal.
  expect(keys).toEqual([expect.any(String), keys[0]])
})

test.each([
  ['who has recordings of their own', {}, true],
  ['who sees those of the workspace’s owner', { teamMemberId: 'm1' }, false],
])('folders are made by somebody %s', async (_, user, canMake) => {
  session.user = user
  fakeApi({ '*': () => ({}) })
  render(
    <WithQueries>
      <RecordingsLibrary />
    </WithQueries>,
  )
  // Waits for the loaded library. Checked earlier, a missing button could just mean that the
  // screen was not ready.
  await screen.findByText('No recordings yet')
  expect(screen.queryByText('New Folder') !== null).toBe(canMake)
})

test('whoever comes back to the library finds what was recorded meanwhile, and no folder that is gone', async () => {
  session.user = {}
  // The handlers read this object at each request, so changing it later changes what the server
  // has.
  const stored = { recordings: [{ id: 'r1', name: 'Old' }], folders: [{ id: 'f1', name: 'Sales' }] }
  fakeApi({
    'GET /recording/folders': () => ({ folders: stored.folders }),
    'GET /recording/user/list': () => ({ recordings: stored.recordings }),
  })
  render(
    <MemoryRouter>
      <WithQueries>
        <RecordingsLibrary />
      </WithQueries>
    </MemoryRouter>,
  )
  fireEvent.click(await screen.findByRole('button', { name: 'Sales' }))
  const chosen = () => screen.getByRole('button', { current: true }).textContent
  expect(chosen()).toBe('Sales')
  stored.folders = []
  stored.recordings = [{ id: 'r2', name: 'New' }]
  // The focus manager notifies on a change, so focus has to be lost before it can return and cause
  // the lists to be fetched again.
  act(() => {
    focusManager.setFocused(false)
    focusManager.setFocused(true)
  })
  await screen.findByText('New')
  await waitFor(() => expect(chosen()).toBe('All Recordings'))
  // Hands focus back to the browser's own state; a forced value would last into later tests.
  focusManager.setFocused(undefined)
})

test('staff open the folders of a customer, also after a look at their own library', async () => {
  fakeApi({
    'GET /recording/folders': () => ({ folders: [] }),
    'GET /recording/user/list': () => ({ recordings: [] }),
  })
  const screenOf = (accountView?: AccountViewVisit) => (
    <MemoryRouter>
      <WithQueries>
        <RecordingsLibrary accountView={accountView} />
      </WithQueries>
    </MemoryRouter>
  )
  const { rerender } = render(screenOf())
  await screen.findByText('No recordings yet')
  const folders = [{ id: 'f1', name: 'Sales' }]
  // Rerendered instead of mounted anew, so whatever the tree kept from the own library is still
  // there when the visit begins.
  rerender(screenOf({ id: 'visit', read: async () => ({ screen: { recordings: [], folders } }) }))
  fireEvent.click(await screen.findByRole('button', { name: 'Sales' }))
  expect(screen.getByRole('button', { current: true }).textContent).toBe('Sales')
})

test('staff can change nothing in a library, and hand out view-only links until the server blocks that', async () => {
  const sent = fakeApi({})
  // 164.6 seconds round to 165, which is 2:45; cutting off the fraction would give 2:44.
  const recordings = [{ id: 'r1', name: 'Review', status: 'completed', hasVideo: true, duration: 164.6 }]
  // The first call succeeds and each later one is refused with the code that blocks the link.
  const copyViewOnlyLink = vi
    .fn<() => Promise<AnyRecord>>()
    .mockResolvedValueOnce({ sharePath: '/recording/abc' })
    .mockRejectedValue(Object.assign(new Error('Not for this account.'), { code: 'VIEW_AS_SHARE_BLOCKED' }))
  render(
    <MemoryRouter>
      <WithQueries>
        <RecordingsLibrary
          accountView={{ id: 'visit', read: async () => ({ screen: { recordings } }), copyViewOnlyLink }}
        />
      </WithQueries>
    </MemoryRouter>,
  )
  await screen.findByText('Review')
  // Its length is the same on the cover and beside it.
  expect(document.body.textContent).toMatch(/2:45.*2m 45s/)
  const usable = () =>
    screen
      .getAllByRole<HTMLButtonElement>('button')
      .filter(({ disabled }) => !disabled)
      .map(({ textContent }) => textContent)
  expect(usable()).toEqual(['All Recordings', 'Copy view-only link'])
  await press('Copy view-only link')
  expect(clipboard).toHaveBeenCalledWith(expect.stringMatching(/^http.*\/recording\/abc$/))
  // The button carries this name while the copied mark is shown. Pressing it asks the server
  // again, and this time it is refused.
  await press('View-only link copied')
  screen.getByText('Not for this account.')
  // After the refusal the link button is disabled, and the visit has sent no request of its own to
  // the API.
  expect([usable(), sent]).toEqual([['All Recordings'], []])
})
