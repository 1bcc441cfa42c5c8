/*
 * Checks the rules behind a presented deck: which toolbar groups stay at a given width, where the
 * notes and the bar go, which keys turn pages, and how speaker notes are asked for again. The
 * layout cases call plain functions with made-up sizes, so they need no real layout. The key cases
 * render a small toolbar and record what reaches `goTo`, and the last case runs on fake timers
 * against a stubbed socket.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import type { DeliverySocket } from '@/realtime/room/delivery/DeliverySocket'
import { chooseNotesLayout, presenterBarBeside } from './deckLayout'
import { askForSpeakerNotes } from './notes/useSpeakerNotesChannel'
import { handlePresentationKeys } from './presentationKeys'
import { fitToolbarGroups } from './toolbar/fitToolbarGroups'
import { PRESENTER_TOOLBAR_ORDER, PRESENTER_TOOLBAR_PRIORITY } from './toolbar/presentationBars'

// Without the cleanup, toolbars of earlier rows would stay in the document and `getByRole` would
// find several. Real timers come back here even when the fake-timer test fails halfway.
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

/**
 * All six full groups add up to 510, and to 360 without the name, which is why the first two rows
 * sit exactly on the limit.
 */
const WIDTHS: Record<string, number> = {
  name: 150,
  nav: 100,
  zoom: 100,
  fullscreen: 40,
  notes: 40,
  end: 80,
  endCompact: 40,
}

// At 330, nav, zoom, end and the 40 for More need 320, and fullscreen would make it 360. At 290
// the compact end brings the sum down to 280. At 270 neither form of end fits and the fitting
// stops there, so zoom is not tried alone although it would need just 240. At 10 nav stays,
// because the first group is kept unmeasured.
it.each([
  [510, 'name nav zoom fullscreen notes end', false],
  [360, 'nav zoom fullscreen notes end', false],
  [330, 'nav zoom end', false],
  [290, 'nav zoom end', true],
  [270, 'nav', false],
  [10, 'nav', false],
])('keeps in %i px: %s', (room, keys, compactEnd) => {
  const fitted = fitToolbarGroups({
    order: PRESENTER_TOOLBAR_ORDER,
    priority: PRESENTER_TOOLBAR_PRIORITY,
    dropOnly: ['name'],
    hasCompactEnd: true,
    fits: (shown, withMore) => shown.reduce((sum, key) => sum + WIDTHS[key]!, withMore ? 40 : 0) <= room,
  })
  expect(fitted).toEqual({ keys: keys.split(' '), compactEnd })
})

it.each([
  ['a wide stage', [1060, 700, false], 'beside'],
  ['a stage between two panels', [460, 540, false], 'below'],
  ['a low tablet', [740, 440, false], 'beside'],
  ['an upright phone', [380, 580, false], 'below'],
  ['a phone held sideways', [790, 290, true], 'beside'],
  ['a thumbnail', [300, 200, false], 'replace'],
] as const)('shows the slide and its notes on %s', (_, [width, height, isBarBeside], layout) => {
  expect(chooseNotesLayout(width, height, isBarBeside)).toBe(layout)
})

it('puts the bar beside the slide only where the slide gains much by it', () => {
  expect([presenterBarBeside(1280, 720, 74), presenterBarBeside(1000, 400, 120)]).toEqual([false, true])
})

it.each([
  ['toolbar', { key: 'End' }, [9]],
  ['toolbar', { key: ' ' }, [3]],
  ['toolbar', { key: 'ArrowRight', shiftKey: true }, []],
  ['button', { key: 'ArrowLeft' }, [1]],
  ['button', { key: ' ' }, []],
  ['textbox', { key: 'Home' }, []],
])('on a %s, %o turns to %o', (role, key, pages) => {
  const turned: number[] = []
  const deck = { page: 2, pageCount: 9, bar: null, goTo: (page: number) => void turned.push(page) }
  render(
    <div role="toolbar" tabIndex={0} onKeyDown={(event) => handlePresentationKeys(event, deck)}>
      <button type="button" data-page-step="previous">
        Previous
      </button>
      <input />
    </div>,
  )
  fireEvent.keyDown(screen.getByRole(role), key)
  expect(turned).toEqual(pages)
  // From page 2, ArrowLeft on the "previous" button reaches page 1, where that button may become
  // disabled, so the toolbar must hold the focus. No other row moves it.
  expect(document.activeElement === screen.getByRole('toolbar')).toBe(key.key === 'ArrowLeft')
})

it('asks ever more slowly until the notes are those of the deck’s version', async () => {
  vi.useFakeTimers({ now: 0 })
  const askedAt: number[] = []
  // `push` returns the new length, so the first five answers carry version 1 and the sixth carries
  // the wanted version 2.
  const emit = (_event: string, _request: unknown, answer: (error: null, reply: object) => void) =>
    answer(null, { ok: true, elementId: 'd', notes: ['Hi'], version: askedAt.push(Date.now()) > 5 ? 2 : 1 })
  const socket = { timeout: () => ({ emit }) } as unknown as DeliverySocket
  const request = { meetingId: 'm', sessionId: 's', stageScope: '', elementId: 'd' }
  const notes = askForSpeakerNotes(socket, request, {
    version: 2,
    onMiss() {},
    signal: new AbortController().signal,
  })
  await vi.runAllTimersAsync()
  expect(await notes).toEqual({ pages: ['Hi'], notesStatus: 'read', notesOpen: false })
  // The waits are 1, 2, 4, 8 and 8 seconds: they double and then stay at 8.
  expect(askedAt).toEqual([0, 1000, 3000, 7000, 15_000, 23_000])
})
