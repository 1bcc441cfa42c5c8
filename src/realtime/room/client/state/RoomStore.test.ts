/*
 * Exercises the store's two layers: what the room said through `set`, and the changes laid over it
 * by `showAhead` until they are confirmed or taken back. The cases differ mainly in the order of
 * those calls, since that order decides which value wins.
 */
import { describe, expect, it, vi } from 'vitest'
import { RoomStore } from './RoomStore'

interface State {
  chat: boolean
  people: readonly string[]
}

const open = () => new RoomStore<State>({ chat: true, people: ['Ana'] })
const off = { chat: () => false }

describe('a change that is shown before the room has confirmed it', () => {
  it('is seen at once, and gone when the room did not do it', () => {
    const store = open()
    const press = store.showAhead(off)
    expect(store.get().chat).toBe(false)
    press.takeBack()
    expect(store.get().chat).toBe(true)
  })

  it('leaves what the room said meanwhile when it is taken back', () => {
    const store = open()
    const press = store.showAhead({ people: (people) => [...people, 'Ben'] })
    // The pending change is a function, so it runs again on the new list and Ben follows Cleo. A
    // stored result would have hidden Cleo.
    store.set({ people: ['Ana', 'Cleo'] })
    expect(store.get().people).toEqual(['Ana', 'Cleo', 'Ben'])
    press.takeBack()
    expect(store.get().people).toEqual(['Ana', 'Cleo'])
  })

  it('does not return over a later choice of somebody else', () => {
    const store = open()
    const press = store.showAhead(off)
    // The room announces this press, then that another host has switched chat on again; only now the answer arrives.
    store.set({ chat: false })
    store.set({ chat: true })
    // Both calls of `set` spoke of `chat` after the press, so confirming it only drops the pending
    // change.
    press.confirm()
    expect(store.get().chat).toBe(true)
  })

  it('stays when the room confirms it without a word to everybody', () => {
    const store = open()
    // No `set` has named `chat` since the press, so confirming must itself write false into the
    // confirmed state.
    store.showAhead(off).confirm()
    expect(store.getConfirmed().chat).toBe(false)
  })

  it('is undone alone when a second one succeeds, whichever ends first', () => {
    for (const isFirstToFail of [true, false]) {
      const store = open()
      const failing = store.showAhead({ people: (people) => [...people, 'Ben'] })
      const working = store.showAhead({ people: (people) => [...people, 'Cleo'] })
      if (isFirstToFail) failing.takeBack()
      working.confirm()
      if (!isFirstToFail) failing.takeBack()
      expect(store.get().people).toEqual(['Ana', 'Cleo'])
    }
  })

  it('keeps the identity of what it shows while other things change', () => {
    const store = open()
    store.showAhead({ people: (people) => [...people, 'Ben'] })
    const { people } = store.get()
    store.set({ chat: false })
    // Each `set` that changes something applies the pending changes anew; the remembered result
    // keeps the array the same while the confirmed `people` is the same.
    expect(store.get().people).toBe(people)
  })
})

it('tells nobody of a value that is the same', () => {
  const store = open()
  const listener = vi.fn()
  store.subscribe(listener)
  store.set({ chat: true })
  expect(listener).not.toHaveBeenCalled()
})
