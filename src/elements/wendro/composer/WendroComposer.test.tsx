/*
 * Tests the composer through its rendered buttons and textarea: preparing and sending a request,
 * unfolding the type picker, and dictating. `mount` renders it with spies as callbacks, and the
 * small helpers find controls by role and accessible name. The dictation tests use fake timers and
 * a fake recognizer whose handlers are called by hand, so each test sets the order and timing of
 * the events itself.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { WendroIntent } from '@/lib/elements/wendroCatalog'
import { enterLocaleScope } from '@/lib/language/activeLocale'
import type { SpeechRecognizer } from '@/lib/platform/speechRecognition'
import { WendroComposer, type WendroComposerProps } from './WendroComposer'

function mount(given: Partial<WendroComposerProps> = {}) {
  // `given` is spread last, so a test can replace any default. The same props are returned by
  // `mount`, which lets a test check the very spies that were rendered.
  const props = {
    onGenerate: vi.fn(async () => true),
    onNewType: vi.fn(),
    onSelectFolder: vi.fn(),
    onCreateFolder: vi.fn(),
    onSelectBrandKit: vi.fn(),
    folders: [],
    brandKits: [],
    generating: false,
    ...given,
  }
  // The category is controlled from outside, so it needs real state: the first test presses a card
  // and expects "announce" to arrive in `onGenerate`.
  function Host() {
    const [tone, setTone] = useState<WendroIntent | null>(null)
    return <WendroComposer {...props} {...{ tone, setTone }} />
  }
  return { ...render(<Host />), ...props }
}

afterEach(cleanup)

const box = () => screen.getByRole<HTMLTextAreaElement>('textbox')
const type = (value: string) => fireEvent.change(box(), { target: { value } })
/**
 * The async `act` lets promises and state updates started by the click settle first. A string has
 * to match the whole name, so "Generate" doesn't find "Generating...".
 */
const press = (name: string | RegExp) => act(async () => screen.getByRole('button', { name }).click())

test('a card prepares a request or opens an editor, and only a made element empties the box', async () => {
  // The first call resolves to false and later ones to true, so one test covers a request that
  // keeps its text and one that empties the box.
  const onGenerate = vi.fn(async () => true).mockResolvedValueOnce(false)
  const onDraft = vi.fn()
  const { onNewType } = mount({ forceExpanded: true, selectedFolderId: 'f1', onGenerate, onDraft })
  await press('Build CTA with Stream Wendro')
  type(' Sale ')
  expect(onDraft).toHaveBeenLastCalledWith({ prompt: ' Sale ', type: 'cta' })
  // Opening the timer's editor leaves the prepared request alone: the call checked below still
  // carries the type "cta".
  await press('Create Timer')
  expect(onNewType).toHaveBeenCalledExactlyOnceWith('timer', 'f1')
  await press('Generate')
  expect(onGenerate).toHaveBeenCalledWith(' Sale ', 'announce', { type: 'cta', sourceAsset: null })
  expect(box().value).toBe(' Sale ')
  await act(async () => fireEvent.keyDown(box(), { key: 'Enter' }))
  expect(box().value).toBe('')
})

test('the picker unfolds with the focus on its first card', async () => {
  mount()
  await press('Choose a type')
  // The focus moves in an animation frame after the press, hence the waiting.
  await vi.waitFor(() => expect(document.activeElement?.getAttribute('data-element-type')).toBe('cta'))
})

describe('dictation', () => {
  let made: SpeechRecognizer[]
  beforeEach(() => {
    vi.useFakeTimers()
    made = []
    vi.stubGlobal(
      'webkitSpeechRecognition',
      class {
        /**
         * The instance is recorded when it starts, so the length of `made` counts starts, not
         * constructions.
         */
        start = () => void made.push(this as never)
        stop = vi.fn()
        abort = vi.fn()
      },
    )
  })
  afterEach(() => {
    vi.useRealTimers()
    vi.unstubAllGlobals()
  })
  const latest = () => made.at(-1)!
  const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
  // Each phrase becomes one result with a single alternative. An event carries the whole list, so
  // "tea" in the second call replaces "tee" from the first.
  const say = (...phrases: string[]) =>
    act(() => latest().onresult?.({ results: phrases.map((transcript) => [{ transcript }]) }))
  const isIdle = () => !!screen.queryByRole('button', { name: 'Dictate' })
  async function listen() {
    const mounted = mount()
    type('Poll: ')
    await press('Dictate')
    act(() => latest().onstart?.())
    return mounted
  }

  test('words follow the typed text, across a silence and shortly after the stop', async () => {
    await listen()
    say('tee')
    say('tea', ' or ')
    // Silence followed by an end restarts the recognition: within 150 ms there is a second start.
    act(() => latest().onerror?.({ error: 'no-speech' }))
    act(() => latest().onend?.())
    await wait(150)
    expect(made).toHaveLength(2)
    act(() => latest().onstart?.())
    await press('Listening…')
    act(() => latest().onend?.())
    // This result arrives after the end but still counts, which gives "Poll: " + "tea" + " or " +
    // "coffee". The count stays at 2, since a requested stop causes no restart.
    say('coffee')
    await wait(1_500)
    expect([box().value, isIdle(), made.length]).toEqual(['Poll: tea or coffee', true, 2])
  })

  test('a recognizer that never ends is given up, and one that never started at once', async () => {
    await listen()
    await press('Listening…')
    // No end event comes after the stop. At 3,000 ms it is still stopping, and a further press
    // doesn't change that; by 4,000 ms the "Dictate" button is back.
    await wait(3_000)
    await press('Stopping…')
    expect(isIdle()).toBe(false)
    await wait(1_000)
    await press('Dictate')
    await press('Starting…')
    expect(isIdle()).toBe(true)
  })

  test('a refused microphone is explained and not asked again', async () => {
    await listen()
    act(() => latest().onerror?.({ error: 'not-allowed' }))
    // The wait leaves room for a restart like the one after silence; the single start shows that
    // none follows.
    await wait(1_000)
    expect(screen.getByRole('alert').textContent).toMatch(/^Microphone permission denied/)
    expect([isIdle(), made.length]).toEqual([true, 1])
  })

  test.each([
    ['en', 'en-US'],
    ['pt-BR', 'pt-BR'],
  ] as const)('with the interface in %s it hears %s', async (locale, lang) => {
    const leave = enterLocaleScope({ depth: 0, locale })
    await listen()
    expect(latest().lang).toBe(lang)
    // Leaves the locale scope so that the language doesn't carry over into later tests.
    leave()
  })

  test('sending or leaving ends it', async () => {
    const { unmount } = await listen()
    await press('Generate')
    say('late')
    expect(box().value).toBe('')
    await press('Dictate')
    unmount()
    // Two recognizers, one abort each: sending ended the first while it was listening, and
    // unmounting ended the second before it had reported a start.
    expect(made.map(({ abort }) => vi.mocked(abort).mock.calls.length)).toEqual([1, 1])
  })
})
