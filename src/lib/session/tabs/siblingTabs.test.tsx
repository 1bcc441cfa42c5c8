/*
 * Plays several tabs inside one page: a BroadcastChannel object hears the others that share its
 * name but not itself, so extra channels can stand for other tabs. The cases cover both sides, a
 * new tab that collects grants and a signed-in tab that answers, and each starts from an emptied
 * store.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { tokenOf } from '@/lib/testing/fakeApi'
import { clearAuthStore, getAuthToken, setAuthToken, suppressRestore } from '../tokenStore'
import { answerSiblingTabs, probeSiblingTabSession } from './siblingTabs'

const ADA = tokenOf('ada')
const channels: BroadcastChannel[] = []

/** Another tab that answers every question with its token. */
function openTabWith(token: string, userId: string): void {
  const channel = new BroadcastChannel('halvo.session')
  channel.addEventListener('message', ({ data }: MessageEvent<{ type: string; id: string }>) => {
    if (data.type === 'request') channel.postMessage({ type: 'grant', id: data.id, token, userId })
  })
  channels.push(channel)
}

beforeEach(() => {
  clearAuthStore()
  localStorage.clear()
})

afterEach(() => {
  // `splice(0)` empties the list as well, and a channel left open would go on answering the probes
  // of later tests.
  for (const channel of channels.splice(0)) channel.close()
})

test.each([
  [
    'takes over a session of the one person in the other tabs',
    [
      [ADA, 'ada'],
      [tokenOf('ada', '2'), 'ada'],
    ],
    true,
  ],
  [
    'takes none where several people are signed in',
    [
      [ADA, 'ada'],
      [tokenOf('bob'), 'bob'],
    ],
    false,
  ],
  ['takes no session that names another user than its token', [[ADA, 'bob']], false],
  ['finds nothing where no other tab is open', [], false],
])('a new tab %s', async (_case, tabs, isTaken) => {
  for (const [token = '', userId = ''] of tabs) openTabWith(token, userId)
  expect(await probeSiblingTabSession()).toBe(isTaken)
  // With two grants for one user the first to arrive is stored, here `ADA` and not the token made
  // with '2'.
  expect(getAuthToken()).toBe(isTaken ? ADA : '')
  // The session is taken over with `remember: false`, so the storage that all tabs share has to
  // stay without it.
  expect(localStorage.getItem('halvo.session.token')).toBeNull()
})

test('a new tab asks nobody after a sign-out', async () => {
  suppressRestore()
  // This tab would grant a usable session, so the false below comes from the suppression alone.
  openTabWith(ADA, 'ada')
  expect(await probeSiblingTabSession()).toBe(false)
})

test('a signed-in tab answers', async () => {
  setAuthToken(ADA)
  const stop = answerSiblingTabs()
  const asking = new BroadcastChannel('halvo.session')
  channels.push(asking)
  const answer = new Promise((resolve) => {
    asking.addEventListener('message', ({ data }) => resolve(data))
  })
  asking.postMessage({ type: 'request', id: 'x' })
  expect(await answer).toEqual({ type: 'grant', id: 'x', token: ADA, userId: 'ada' })
  stop()
})
