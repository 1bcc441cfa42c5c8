/*
 * Renders overlays through readOverlays, as raw data, and checks the words, pieces and links that
 * come out. Most cases go through the composed layer; the last one uses the live card.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { readOverlays } from '../../rules/overlays/stageOverlay'
import { StageOverlayCard } from './StageOverlayCard'
import StreamOverlayLayer from './StreamOverlayLayer'

afterEach(() => vi.useRealTimers())

/**
 * Overlays are visible by default here; a row hides its own with isVisible: false.
 */
const layerOf = (overlay: object) =>
  render(<StreamOverlayLayer overlays={readOverlays([{ is_visible: true, ...overlay }])} />).container

it.each([
  [{ type: 'countdown', settings: { targetTime: '2030-01-02T02:03:30' } }, '1d 2h 3m'],
  [
    { type: 'countdown', settings: { targetTime: '2030-01-01T00:59:05', showLabel: true, label: 'In' } },
    'In00:59:05',
  ],
  [{ type: 'countdown', settings: { targetTime: '2029-01-01T00:00:00' } }, '00:00:00'],
  [{ type: 'lower-third', settings: { title: 'Hana' } }, 'Hana'],
  [{ type: 'lower-third', settings: { title: 'Hana' }, isVisible: false }, ''],
  [{ type: 'constructor' }, ''],
])('composes %j as "%s"', (overlay, words) => {
  // The clock is fixed before rendering, since the expected words depend on the exact distance to
  // the target: 26 hours, 3 minutes and 30 seconds in the first row.
  vi.useFakeTimers({ now: new Date('2030-01-01T00:00:00') })
  expect(layerOf(overlay).textContent).toBe(words)
})

it.each([
  ['confetti', 25],
  ['fireworks', 0],
])('lets %s fall as %d pieces', (type, count) => {
  // "low" has no entry in the table of counts, so this also covers the fallback of 25.
  const layer = layerOf({ type: 'celebration', settings: { type, intensity: 'low' } })
  expect(layer.querySelectorAll('.hv-overlay-confetti')).toHaveLength(count)
})

it('opens no script from a call to action', () => {
  const open = vi.spyOn(window, 'open').mockReturnValue(null)
  for (const url of ['javascript:alert(1)', 'https://example.com/'])
    layerOf({ type: 'cta', settings: { url } })
  // Both layers are still in the document, so both buttons are clicked, yet only one call may
  // arrive.
  for (const button of screen.getAllByRole('button')) fireEvent.click(button)
  expect(open.mock.calls).toEqual([['https://example.com/', '_blank', 'noopener,noreferrer']])
})

it('fills in what a live card lacks, and has none for a countdown', () => {
  const overlays = readOverlays(['lower-third', 'ticker', 'countdown'].map((type) => ({ type })))
  const { container } = render(
    overlays.map((overlay) => <StageOverlayCard key={overlay.id} overlay={overlay} />),
  )
  // The texts of the first two cards follow each other directly, so the countdown has added
  // nothing.
  expect(container.textContent).toBe('Speaker NameWelcome to our live stream!')
})
