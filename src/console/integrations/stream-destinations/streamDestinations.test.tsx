/*
 * Tests the cards and their dialog as rendered, against a fake API, and the address check of
 * `checkRtmpForm` directly. `showCards` renders a list of destinations and returns a reader for
 * the changes sent; `press` waits for a button and clicks it.
 */
import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, it, vi } from 'vitest'
import * as tokens from '@/lib/session/tokenStore'
import { fakeApi } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import { checkRtmpForm, newRtmpDraft } from './rtmpForm'
import { StreamDestinationCards } from './StreamDestinationCards'

// Unmounts what a test rendered, so the next one does not find its buttons twice.
afterEach(cleanup)

const MAIN = {
  id: 'a',
  provider: 'youtube',
  label: 'YouTube Live',
  rtmpUrl: 'rtmp://a/b',
  hasStreamKey: true,
}
/**
 * The long timeout leaves room for the dialog's code, which is imported only when a card is
 * pressed.
 */
const press = async (name: string | RegExp) =>
  userEvent.click(await screen.findByRole('button', { name }, { timeout: 10_000 }))

function showCards(destinations: object[] = [MAIN]) {
  vi.spyOn(tokens, 'getAuthToken').mockReturnValue('token')
  // The "*" entry answers the other requests with an empty object, so a save goes through.
  const sent = fakeApi({ 'GET /streaming/destinations': () => ({ destinations }), '*': () => ({}) })
  render(
    <WithQueries>
      <StreamDestinationCards />
    </WithQueries>,
  )
  // Returned as a function because the requests come later; each call reads what was sent up to
  // then. Reads of the list are left out.
  return () => sent.filter(({ method }) => method !== 'GET').map(({ body }) => body)
}

it.each([
  ['RTMPS://a/b ', 'filled'],
  ['', 'needed'],
  ['rtmp://', 'check'],
  ['rtmp:// a', 'check'],
  ['https://a/b', 'check'],
])('takes the address "%s" as %s', (rtmpUrl, state) => {
  expect(checkRtmpForm({ ...newRtmpDraft('custom', []), rtmpUrl }).states.rtmpUrl).toBe(state)
})

it('keeps the saved key when none is typed', async () => {
  const changes = showCards()
  await press('Manage')
  await press('Save Destination')
  // The body has no `streamKey`, which is how the saved one is kept.
  expect(changes()).toEqual([
    { provider: 'youtube', label: 'YouTube Live', rtmpUrl: 'rtmp://a/b', enabled: true },
  ])
})

it('offers no change of a colleague’s destination to whom the platform would refuse it', async () => {
  showCards([{ ...MAIN, label: 'Main channel', isReadOnly: true }])
  await press('Manage')
  await screen.findByText(/^This belongs to a colleague/)
  expect(screen.queryByRole('button', { name: /Main channel/ })).toBeNull()
  expect(screen.queryByRole('button', { name: 'Save Destination' })).toBeNull()
  // With no editable destination the dialog opens on a draft, hence this button.
  await screen.findByRole('button', { name: 'Add Destination' })
})

it('asks for the key of another server', async () => {
  showCards()
  await press('Manage')
  await userEvent.type(screen.getByLabelText('RTMP Server URL'), 'c')
  expect(screen.getByRole('button', { name: 'Save Destination' })).toHaveProperty('disabled', true)
  await userEvent.type(screen.getByLabelText('Stream Key'), 'hush')
  expect(screen.getByRole('button', { name: 'Save Destination' })).toHaveProperty('disabled', false)
})

it('brings a draft back after Escape, and not after Cancel', async () => {
  showCards()
  await press('Manage')
  await press('New destination')
  // "YouTube Live" is taken by `MAIN`, so numbering starts at 2.
  expect(screen.getByLabelText('Destination Name')).toHaveProperty('value', 'YouTube Live 2')
  await userEvent.type(screen.getByLabelText('Stream Key'), 'hush{Escape}')
  await press('Manage')
  expect(await screen.findByLabelText('Stream Key')).toHaveProperty('value', 'hush')
  await press('Cancel')
  await press('Manage')
  // This label appears only with a saved key, so it shows that `MAIN` is open again and not the
  // draft.
  expect(await screen.findByLabelText('Replace Stream Key')).toHaveProperty('value', '')
})
