/*
 * Makes storage fail under a live session and checks what a host is told and what is kept. Each
 * test enters a room first, then blocks writes, tries its actions, lifts the block and sends the
 * same actions again. The ids stay the same between attempts, so the second attempt is a repeat
 * and not a new action.
 */
import { expect, it, vi } from 'vitest'
import { recordKind } from '../../ground/storage/records'
import { SessionParts } from '../../ground/storage/sessionParts'
import { watchWrites } from '../../hostile/crashBeforeEachWrite'
import { startLiveTest } from '../startLiveTest'

const test = startLiveTest()

const fail = () => {
  throw new Error('database or disk is full')
}

it.each([
  // Either the session's own change fails, or the transaction that it belongs to.
  () => {
    // The spy sits on the prototype, so it also reaches an instance that the running session
    // already holds.
    const disk = vi.spyOn(SessionParts.prototype, 'write').mockImplementation(fail)
    return () => disk.mockRestore()
  },
  () => watchWrites(fail),
])(
  'confirms nothing while the disk is full, and each repeated action once when there is space again',
  async (fill) => {
    const hana = await test.host().enter()
    const say = (id: string) => hana.ask('meeting-state:chat-message', { message: { id, message: id } })
    const press = () =>
      hana.ask('meeting-state:host-controls-update', {
        controls: { allowGuestAnnotate: true },
        actionDelivery: { id: 'press' },
      })
    const said = async () =>
      (await hana.snapshot()).body.snapshot.chatMessages.map(({ id }: { id: string }) => id)
    const log = vi.spyOn(console, 'error').mockImplementation(() => {})
    const makeRoom = fill()

    const refusal = { ok: false, reason: 'state_unavailable', retryable: true }
    // Three refused actions may log only one error between them.
    expect(await say('first')).toMatchObject(refusal)
    expect(await say('second')).toMatchObject(refusal)
    expect(await press()).toMatchObject(refusal)
    expect(await said()).not.toContain('second')
    expect(log).toHaveBeenCalledOnce()

    makeRoom()
    // The array awaits its items in turn, so the messages arrive in the order that is compared
    // after the restart.
    for (const answer of [await say('first'), await say('second'), await press()])
      expect(answer).not.toHaveProperty('reason')
    await test.platform.restart({ port: 0 })
    // The exact list fails on a lost message as well as on a doubled one.
    expect(await said()).toEqual(['first', 'second'])
  },
)

it('stores a vote and its record as soon as there is space again', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const hana = await test.host().enter()
  const data = { title: 'Lunch?', options: [{ text: 'Yes' }, { text: 'No' }] }
  // The poll has to be added before writes fail, as the vote needs it.
  await hana.ask('meeting-state:element-add', { element: { id: 'poll', type: 'poll', data } })
  const vote = () =>
    hana.ask('meeting-state:poll-vote', {
      elementId: 'poll',
      optionIndices: [0],
      actionDelivery: { id: 'vote' },
    })
  const makeRoom = watchWrites(fail)
  expect(await vote()).toMatchObject({ reason: 'state_unavailable', retryable: true })
  makeRoom()
  expect(await vote()).toMatchObject({ ok: true })
  // A record left by the refused vote would make this 2.
  expect(test.platform.records.of(recordKind('poll-vote')).count()).toBe(1)
})
