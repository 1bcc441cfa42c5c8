/*
 * Checks that chat drafts outlive the component that writes them. Composer shows its channel and
 * draft as the text of a button and writes 'Hi' when clicked, so the tests read the state off the
 * buttons. Panel unmounts its children when it closes.
 */
import { act, cleanup, render, screen } from '@testing-library/react'
import { useState, type ReactNode } from 'react'
import { afterEach, expect, it } from 'vitest'
import { ChatComposerProvider, useChatComposerDraft } from './ChatComposerProvider'

afterEach(cleanup)

function Composer({ chat }: { chat: string | null }) {
  const [{ channel, drafts }, update] = useChatComposerDraft<string>(chat)
  const write = () => update((state) => ({ ...state, drafts: { ...state.drafts, [state.channel]: 'Hi' } }))
  return (
    <button type="button" onClick={write}>
      {channel}: {drafts[channel] ?? 'empty'}
    </button>
  )
}

function Panel({ children }: { children: ReactNode }) {
  const [isOpen, setOpen] = useState(true)
  return (
    <>
      <button type="button" onClick={() => setOpen(!isOpen)}>
        Panel
      </button>
      {isOpen && children}
    </>
  )
}

const press = (name: string | RegExp) => act(() => screen.getByRole('button', { name }).click())

it('keeps a draft while its panel is closed, each chat its own', () => {
  render(
    <ChatComposerProvider>
      <Panel>
        <Composer chat="room" />
      </Panel>
      <Composer chat="lobby" />
    </ChatComposerProvider>,
  )
  // Both composers have this name at first; index 0 is the one in the panel, which comes first in
  // the page.
  act(() => screen.getAllByRole('button', { name: 'Everyone: empty' })[0]?.click())
  press('Panel')
  // Opening again mounts a new Composer, so its 'Hi' must have been kept outside the component.
  press('Panel')
  expect(screen.getAllByRole('button').map((button) => button.textContent)).toEqual([
    'Panel',
    'Everyone: Hi',
    'Everyone: empty',
  ])
})

it('works without a provider, and keeps nothing without a key', () => {
  render(<Composer chat="room" />)
  press('Everyone: empty')
  expect(screen.getByRole('button').textContent).toBe('Everyone: Hi')
  // Without this the first button would stay, and getByRole would fail on finding two.
  cleanup()
  render(<Composer chat={null} />)
  press('Everyone: empty')
  expect(screen.getByRole('button').textContent).toBe('Everyone: empty')
})
