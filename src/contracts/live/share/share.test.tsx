/*
 * Plays the room by dispatching `halvo:` events on `window`, and reads what `contractShare` and
 * `contractShareSigners` make of them. Both stores belong to the imported module, so what one test
 * leaves in them is there for the next. The last test sends a request that no listener replies to.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { contractShare, contractShareSigners, holdContractShare } from './contractShare'
import { stopContractShare } from './shareRequests'

const A = `live:${'a'.repeat(40)}`
const B = `live:${'b'.repeat(40)}`
const raise = (name: string, detail: object) =>
  window.dispatchEvent(new CustomEvent(`halvo:${name}`, { detail }))
const share = (groupId: string) =>
  raise('contract-share', { contractShare: { groupId, page: 0, leaderName: 'Hana' } })

afterEach(() => vi.useRealTimers())

it('takes views and signers of the launch on stage only, and asks for its signers once', () => {
  const asked = vi.fn()
  window.addEventListener('halvo:contract-signers-request', asked)
  share(A)
  raise('contract-signers', { groupId: A, participantIds: [7] })
  expect(contractShareSigners.get().ids).toEqual(['7'])

  share(B)
  share(B)
  // A has left the stage, so its signers and its page 5 must change nothing, while page 2 of B
  // counts.
  raise('contract-signers', { groupId: A, participantIds: [7] })
  raise('contract-share-view', { groupId: B, page: 2 })
  raise('contract-share-view', { groupId: A, page: 5 })
  expect(contractShare.get()).toMatchObject({ groupId: B, page: 2, leaderName: 'Hana' })
  expect(contractShareSigners.get()).toEqual({ groupId: B, ids: [] })
  // Once for A and once for B: sharing B a second time asks for nothing.
  expect(asked).toHaveBeenCalledTimes(2)

  // An id in capitals is no valid group id, and it clears the stage instead of leaving B there.
  share(B.toUpperCase())
  expect(contractShare.get()).toBeNull()
})

it('keeps a contract that is being signed on the page until that is done', () => {
  share(A)
  // Holds are counted: the first release changes nothing, and the second lets B through with the
  // page it has reached meanwhile.
  const [releaseOne, releaseOther] = [holdContractShare(), holdContractShare()]
  share(B)
  raise('contract-share-view', { groupId: B, page: 2 })
  releaseOne()
  expect(contractShare.get()).toMatchObject({ groupId: A })
  releaseOther()
  expect(contractShare.get()).toMatchObject({ groupId: B, page: 2 })

  const release = holdContractShare()
  raise('contract-share', { contractShare: null })
  expect(contractShare.get()).toMatchObject({ groupId: B })
  release()
  expect(contractShare.get()).toBeNull()
})

it('gives up on a room that does not answer', async () => {
  // Before the request, so that its 10 s timer is a fake one.
  vi.useFakeTimers()
  const reply = stopContractShare(A)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(await reply).toEqual({ ok: false, code: 'unavailable' })
})
