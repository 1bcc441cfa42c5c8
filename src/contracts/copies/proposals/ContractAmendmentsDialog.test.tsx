/*
 * Drives the amendments dialog through a rendered page with a fake API, to pin down what a
 * background reread may change. `open` supplies the mocks and a way to make every query stale. The
 * tests type a wording, change what the API answers, reread, and then look at the saved ids or at
 * the text still in the field.
 */
import { useQueryClient } from '@tanstack/react-query'
import { act, fireEvent, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { wait } from '@/lib/async/wait'
import { WithQueries } from '@/lib/testing/WithQueries'
import { contractsError } from '../../core/client/errors'
import { sampleCopy } from '../../library/testing/sampleCopy'
import type { CopyDialogProps } from '../sentCopy'
import { ContractAmendmentsDialog } from './ContractAmendmentsDialog'

function open(getHostProposals: () => Promise<object>) {
  const saveAmendment = vi.fn(async () => ({ revision: 2 }))
  // Replaced on each render of `Page`, because the query cache is reachable only through a hook.
  // The returned wrapper therefore looks the variable up when it is called.
  let readAllAgain = async () => {}
  function Page() {
    const cache = useQueryClient()
    readAllAgain = async () => {
      await cache.invalidateQueries()
      await wait(10)
    }
    const props = { copy: sampleCopy('c1'), api: { getHostProposals }, changes: { saveAmendment } }
    return <ContractAmendmentsDialog {...(props as unknown as CopyDialogProps)} onClose={() => {}} />
  }
  render(<Page />, { wrapper: WithQueries })
  return { saveAmendment, readAllAgain: () => act(() => readAllAgain()) }
}

/**
 * The wait matters: with nothing typed, the field appears only after the first page has brought
 * the amendments.
 */
const type = async () =>
  fireEvent.change(await screen.findByLabelText('Amendment wording'), { target: { value: 'No pets' } })

it('settles the proposals that the host has read, and none that came while they reviewed the wording', async () => {
  const proposals = [{ id: 'one', name: 'Gus', text: 'Cats?', createdAt: '2027-01-01T10:00:00Z' }]
  // Copies the array for each answer. Otherwise the later push would also alter the page that was
  // already read.
  const { saveAmendment, readAllAgain } = open(async () => ({
    amendments: '',
    proposals: [...proposals],
    nextCursor: null,
  }))
  await type()
  fireEvent.click(screen.getByText('Review new wording'))
  // Arrives after the review began, so the save must still name only 'one'.
  proposals.push({ ...proposals[0]!, id: 'two' })
  await readAllAgain()
  fireEvent.click(screen.getByText('Save new revision'))
  expect(saveAmendment).toHaveBeenCalledWith(expect.anything(), 'No pets', ['one'], expect.anything())
})

it('keeps the typed wording on the screen when a colleague has saved another revision', async () => {
  const getHostProposals = vi.fn(async () => ({ amendments: '', proposals: [], nextCursor: null }))
  const { readAllAgain } = open(getHostProposals)
  await type()
  // From here each read is refused. The typed text must survive without any loaded amendments.
  getHostProposals.mockRejectedValue(contractsError('revision_changed', 409))
  await readAllAgain()
  await screen.findByText('This contract changed in the meantime. Close this and refresh the list.')
  expect(screen.getByLabelText<HTMLTextAreaElement>('Amendment wording').value).toBe('No pets')
})
