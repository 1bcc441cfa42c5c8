/*
 * Tests the chat's composer with a send that fails once and then succeeds.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import { HostChat } from './HostChat'

/**
 * The chat doesn't own its draft, so this wrapper holds it as the real screen does.
 */
function Chat({ send }: { send: (message: string) => Promise<boolean> }) {
  const [draft, setDraft] = useState('')
  return <HostChat messages={[]} draft={draft} onDraftChange={setDraft} send={send} />
}

afterEach(cleanup)

it('keeps a message in the box until it has arrived, and says so when it has not', async () => {
  const send = vi
    .fn<(message: string) => Promise<boolean>>()
    .mockResolvedValueOnce(false)
    .mockResolvedValue(true)
  render(<Chat send={send} />)
  const box = screen.getByRole<HTMLTextAreaElement>('textbox')
  fireEvent.change(box, { target: { value: 'I am early' } })
  // Shift and Enter are for a new line and must not send.
  fireEvent.keyDown(box, { key: 'Enter', shiftKey: true })
  expect(send).not.toHaveBeenCalled()

  // The second Enter arrives while the first send is still running, so only one call may result.
  fireEvent.keyDown(box, { key: 'Enter' })
  fireEvent.keyDown(box, { key: 'Enter' })
  expect(await screen.findByRole('alert')).toBeDefined()
  expect(send).toHaveBeenCalledExactlyOnceWith('I am early')
  expect(box.value).toBe('I am early')

  // The failed text is still in the box, so pressing the button sends it again; success empties
  // the box and removes the alert.
  fireEvent.click(screen.getByRole('button', { name: 'Send' }))
  await vi.waitFor(() => expect(box.value).toBe(''))
  expect(screen.queryByRole('alert')).toBeNull()
})
