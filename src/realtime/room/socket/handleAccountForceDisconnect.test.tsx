/*
 * Feeds single force-disconnect notices to the handler and checks what becomes of the stored
 * session and of the page's deletion event. Each test starts with a token of account `ana`, whose
 * participant is `p-ana`.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { ForceDisconnect } from '@protocol/room/events'
import { ACCOUNT_DELETION_STATUS_EVENT } from '@/lib/session/accountDeletion'
import { getAuthToken, setAuthToken } from '@/lib/session/tokenStore'
import { fakeApi, tokenOf } from '@/lib/testing/fakeApi'
import { handleAccountForceDisconnect } from './handleAccountForceDisconnect'

function receive(notice: ForceDisconnect): void {
  const on = vi.fn()
  handleAccountForceDisconnect({ on }, { participantId: 'p-ana' })
  // No socket is needed: the handler's `on` call is recorded, and its listener is then called by
  // hand.
  const [, listener] = on.mock.calls[0] as [string, (notice: ForceDisconnect) => void]
  listener(notice)
}

beforeEach(() => {
  fakeApi({ 'POST /auth/clear-token': () => ({}) })
  setAuthToken(tokenOf('ana'))
})

// A notice without a name concerns whoever receives it; with one, a single match is enough.
test.each<[string, Partial<ForceDisconnect>, boolean]>([
  ['nobody', {}, true],
  ['this account', { userId: 'ana' }, true],
  ['this participant', { targetParticipantId: 'p-ana' }, true],
  ['another account', { userId: 'ben' }, false],
  ['another participant', { targetParticipantId: 'p-ben' }, false],
])('"signed_out" that names %s', (_whom, named, signsOut) => {
  receive({ reason: 'signed_out', ...named })
  expect(getAuthToken() === '').toBe(signsOut)
})

test('only account reasons touch the session', () => {
  // Names this very account, so that only the reason can hold the sign-out back.
  receive({ reason: 'removed_by_host', userId: 'ana' })
  expect(getAuthToken()).not.toBe('')
})

test('tells the page that the account is being deleted', () => {
  const onStatus = vi.fn()
  window.addEventListener(ACCOUNT_DELETION_STATUS_EVENT, onStatus, { once: true })
  receive({ reason: 'account_deletion', userId: 'ana', deletionStatusToken: 'ask-with-this' })
  const [event] = onStatus.mock.calls[0] as [CustomEvent]
  expect(event.detail).toMatchObject({ pending: true, deletionStatusToken: 'ask-with-this' })
})
