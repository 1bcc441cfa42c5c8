import { act, cleanup, render, renderHook, screen } from '@testing-library/react'
import { useState, type ReactNode } from 'react'
import { afterEach, expect, it } from 'vitest'
import { ChatComposerProvider, useChatComposerDraft } from './ChatComposerProvider'
import { useScopedState } from './useScopedState'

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
  act(() => screen.getAllByRole('button', { name: 'Everyone: empty' })[0]?.click())
  press('Panel')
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
  cleanup()
  render(<Composer chat={null} />)
  press('Everyone: empty')
  expect(screen.getByRole('button').textContent).toBe('Everyone: empty')
})

it('keeps a value for each stage until the stage is gone', () => {
  const { result, rerender } = renderHook(({ scope }) => useScopedState(scope, 0), {
    initialProps: { scope: undefined as string | undefined },
  })
  const [, set, prune] = result.current
  act(() => {
    set(null, 1)
    set('a', 5)
    set('a', (value) => value + 1)
    set('b', 9)
  })
  const shown = () =>
    [undefined, 'a', 'b', 'c'].map((scope) => {
      rerender({ scope })
      return result.current[0]
    })
  expect(shown()).toEqual([1, 6, 9, 0])
  act(() => prune(['b']))
  expect(shown()).toEqual([1, 0, 9, 0])
})
