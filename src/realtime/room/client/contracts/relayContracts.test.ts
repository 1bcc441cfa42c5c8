/*
 * Checks the traffic between the contract screens' window events and a fake room. openRelay
 * records the events in the order they are raised, then holds the client and admits it. The tests
 * play the room's notices with say, or dispatch a screen's request and look at its reply.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { createFakeRoom } from '../testing/createFakeRoom'

afterEach(() => void vi.useRealTimers())

function openRelay() {
  const room = createFakeRoom()
  const heard: [name: string, detail: unknown][] = []
  const names = ['contract-share', 'contract-share-view', 'contract-signers', 'contracts-changed']
  for (const name of names)
    window.addEventListener(`halvo:${name}`, (event) => heard.push([name, (event as CustomEvent).detail]))
  // The listeners are in place before this, so whatever is raised on entering is recorded too.
  const letGo = room.client.hold()
  room.admit()
  return { ...room, heard, letGo }
}

const GROUP = 'live:1'
const contractShare = { groupId: GROUP, title: 'Lease' }

it('tells the contract screens when a share begins and ends, each time once', () => {
  const { say, heard } = openRelay()
  say('meeting-state:contract-share-changed', { contractShare })
  // This notice has nothing to do with the share, so it must add no event.
  say('meeting-state:mic-state', { agoraUid: '7', micMuted: true })
  say('meeting-state:contract-share-changed', { contractShare: null })
  expect(heard).toEqual([
    ['contract-share', { contractShare }],
    ['contract-share', { contractShare: null }],
  ])
})

it.each([
  ['the leader’s place to whoever sees the share later', 8, ['contract-share', 'contract-share-view']],
  ['no place that is older than the share', 10, ['contract-share']],
])('gives %s', (_, at, told) => {
  const { say, heard } = openRelay()
  say('meeting-state:contract-share-view', { groupId: GROUP, page: 2, offset: 0.5, zoom: 1, at: 9 })
  heard.length = 0
  // The view came first, with time 9. A share of time 8 is older, so the view follows it; a share
  // of time 10 is newer, so the share is told alone.
  say('meeting-state:contract-share-changed', { contractShare: { ...contractShare, at } })
  expect(heard.map(([name]) => name)).toEqual(told)
})

it('carries a request to the room and its answer back, and nothing once the page has left', async () => {
  const { server, letGo, pass, timesOf } = openRelay()
  server.onEvent = (event) =>
    event === 'meeting-state:contract-share' ? { ok: true, canStop: true } : undefined
  const reply = vi.fn()
  const ask = () =>
    window.dispatchEvent(
      new CustomEvent('halvo:contract-share-emit', { detail: { action: 'access', groupId: GROUP, reply } }),
    )
  ask()
  await pass(0.1)
  expect(reply).toHaveBeenCalledExactlyOnceWith({ ok: true, canStop: true })
  letGo()
  await pass(0.1)
  // Asked after the page has let go, so the room still counts one request.
  ask()
  expect(timesOf('meeting-state:contract-share')).toHaveLength(1)
})
