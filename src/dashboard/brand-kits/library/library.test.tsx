/*
 * Runs the kit actions and the generate dialog against a fake API and collected toasts. The tests
 * pin two outcomes that are easy to lose: a write that was skipped is reported as a failure, and
 * an answer that arrives after closing never reaches the parent.
 */
import { cleanup, fireEvent, render, renderHook, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { createSignal } from '@/lib/live/Live'
import { collectToasts } from '@/lib/testing/collectToasts'
import { fakeApi } from '@/lib/testing/fakeApi'
import { decorateBrandKits } from '../kitRecords'
import { GenerateBrandKitDialog } from './GenerateBrandKitDialog'
import { useKitActions } from './useKitActions'

// Answers every question with yes, so the actions go straight on to their write.
vi.mock('@/lib/dialogs/confirmDialog', () => ({ confirmDialog: async () => true }))
afterEach(cleanup)

it('reports a write that was never sent as a failure', async () => {
  const toasts = collectToasts()
  // Success and skipped together: skipped has to win.
  const skip = async () => ({ success: true, skipped: true })
  const { result } = renderHook(() => useKitActions({ onDelete: skip, onSetGlobalDefault: skip }), {
    wrapper: MemoryRouter,
  })
  const kit = decorateBrandKits([{ name: 'Without an id' }])[0]!
  await result.current.remove?.(kit)
  await result.current.setDefault?.(kit)
  expect(toasts.titles()).toEqual(['Could not delete brand kit.', 'Could not set as global default.'])
})

it("drops a website's kit that comes after the dialog was closed", async () => {
  // Holds the answer back. The promise's resolve function is the subscriber, so the request stays
  // open until emit is called.
  const answers = createSignal<[object]>()
  const sent = fakeApi({ 'POST /brand-kit/generate': () => new Promise<object>(answers.subscribe) })
  const props = { onGenerated: vi.fn(), onOpenChange: vi.fn(), onStartBlank: vi.fn() }
  const { rerender } = render(<GenerateBrandKitDialog open {...props} />)
  fireEvent.change(screen.getByLabelText('Website URL'), { target: { value: 'https://acme.test' } })
  fireEvent.click(screen.getByRole('button', { name: 'Generate' }))
  // Without this wait the dialog could close before anything was sent, and the test would pass
  // without proving anything.
  await vi.waitFor(() => expect(sent).toHaveLength(1))

  // The order matters: close, answer, then open again, so the late answer meets a dialog that
  // looks ready for one.
  rerender(<GenerateBrandKitDialog open={false} {...props} />)
  answers.emit({ data: { colors: { primary: '#e11d48' } } })
  rerender(<GenerateBrandKitDialog open {...props} />)
  // The button reads "Generating..." while the action is busy, so finding "Generate" means the run
  // has settled.
  await screen.findByRole('button', { name: 'Generate' })
  expect(props.onGenerated).not.toHaveBeenCalled()
})
