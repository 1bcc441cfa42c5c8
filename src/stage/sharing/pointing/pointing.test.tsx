/*
 * Fires pointer events at the drawing and laser surfaces and compares what their callbacks report
 * with a written-out list. The pad is made 100 by 100 pixels, so a pointer at 30 reads as 0.3 and
 * one at 120 is beside the picture. The helper does() moves the pointer, and draws() collects the
 * callbacks as short strings in the order they came. Two further tests look at the SVG paths that
 * are drawn for strokes of the room.
 */
import { act, cleanup, fireEvent, render } from '@testing-library/react'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { askText } from '@/lib/dialogs/textQuestion'
import { AnnotationShareSurface, type AnnotationShareSurfaceProps } from './AnnotationShareSurface'
import { LaserShareSurface, type LaserReport } from './LaserShareSurface'

// Stands in for the dialog that the desktop shell uses; the note test sets its answer.
vi.mock('@/lib/dialogs/textQuestion', () => ({ askText: vi.fn<typeof askText>() }))

beforeEach(() => {
  // Without a layout engine elements measure zero, and a position divided by zero width is no
  // usable fraction.
  vi.spyOn(HTMLDivElement.prototype, 'getBoundingClientRect').mockReturnValue(new DOMRect(0, 0, 100, 100))
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/**
 * Acts on the first pad in the document, so a test should have one surface at a time. The fields
 * in more come last and replace the defaults, such as the button or the pointer id.
 */
function does(action: 'pointerDown' | 'pointerMove' | 'pointerUp', clientX: number, more: object = {}) {
  const pad = document.querySelector('[data-drawing-pad], [data-laser-pad]') as Element
  fireEvent[action](pad, {
    clientX,
    clientY: 50,
    pointerId: 1,
    isPrimary: true,
    button: 0,
    buttons: 1,
    ...more,
  })
}

/**
 * The returned array keeps filling after the render, so a test can read it once its events are
 * done. A stroke that carries text is logged as that text in place of its start.
 */
function draws(props: Partial<AnnotationShareSurfaceProps>) {
  const sent: string[] = []
  render(
    <AnnotationShareSurface
      enabled
      shareId="share"
      onStrokeStart={({ x, text }) => sent.push(text ?? `start ${x}`)}
      onPoint={({ x }) => sent.push(`point ${x}`)}
      onStrokeEnd={() => sent.push('end')}
      onErase={(ids) => sent.push(`erase ${ids.join()}`)}
      {...props}
    />,
  )
  return sent
}

describe('drawing', () => {
  const annotationState = {
    shareId: 'share',
    strokes: [{ id: 'old', participantId: 'gus', points: [null, { x: 0.31, y: 0.5 }] }],
  }

  // The pen sends both moves, the arrow just its last spot, 0.32. The old stroke has a point at
  // 0.31, which is 0.01 from the eraser at 0.3 and at 0.32 and so within its reach of 0.02, yet it
  // is erased once. The null before that point must be skipped.
  it.each([
    [{ tool: 'pen' }, {}, ['start 0.1', 'point 0.3', 'point 0.32', 'end']],
    [{ tool: 'arrow' }, {}, ['start 0.1', 'point 0.32', 'end']],
    [{ tool: 'eraser', annotationState }, {}, ['erase old']],
    [{ tool: 'pen' }, { button: 2 }, []],
    [{ touchDraws: false }, { pointerType: 'touch' }, []],
  ] as const)('a drag off the picture with %o and %o', (props, pointer, expected) => {
    const sent = draws(props)
    does('pointerDown', 10, pointer)
    // A second finger during the drag must add nothing; if it counted, 'point 0.9' would be in the
    // list.
    does('pointerMove', 90, { pointerId: 2, isPrimary: false })
    // The step to 120 leaves the picture. It gives no point, and together with the release after
    // it yields a single 'end'.
    for (const x of [30, 32, 120]) does('pointerMove', x)
    does('pointerUp', 120)
    expect(sent).toEqual(expected)
  })

  // Each source answers with its own letter, which shows who was asked. The browser's answer
  // begins with a space, so 280 letters come out only if it is trimmed before it is cut.
  it.each([
    ['a browser', undefined, 'p'],
    ['the desktop shell', { isDesktopShell: true }, 'd'],
  ])('asks for a note in %s, and cuts it', async (_, shell, letter) => {
    vi.stubGlobal('halvoDesktop', shell)
    vi.stubGlobal('prompt', () => ` ${'p'.repeat(300)}`)
    vi.mocked(askText).mockResolvedValue('d'.repeat(300))
    const sent = draws({ tool: 'text' })
    await act(async () => does('pointerDown', 10))
    expect(sent).toEqual([letter.repeat(280), 'end'])
  })
})

it('draws in the colors of the pens alone, so that nothing looks like print on a contract', () => {
  const strokes = ['#ef4444', '#000000', '#111', 'url(#x)', undefined].map((color, index) => ({
    id: `${index}`,
    participantId: 'gus',
    color,
    points: [{ x: 0.1, y: 0.1 }],
  }))
  render(<AnnotationShareSurface shareId="share" annotationState={{ shareId: 'share', strokes }} />)
  const inks = [...document.querySelectorAll('[data-stroke]')].map((drawn) => drawn.getAttribute('stroke'))
  // Red is one of the pens and stays. The other four, the missing color among them, turn into the
  // default purple.
  expect(inks).toEqual(['#ef4444', ...Array(4).fill('#a855f7')])
})

it('paints only the end of a long line anew as it grows, so that nobody’s page is kept busy', () => {
  const spot = (_: unknown, index: number) => ({ x: (index % 100) / 100, y: 0.5 })
  const points = Array.from({ length: 25_000 }, spot)
  const shows = (drawn: object[]) => (
    <AnnotationShareSurface
      shareId="share"
      annotationState={{ shareId: 'share', strokes: [{ id: 'long', participantId: 'gus', points: drawn }] }}
    />
  )
  const { rerender, container } = render(shows(points))
  const pathsOf = () => [...container.querySelectorAll('path')].map((path) => path.getAttribute('d') ?? '')
  const before = pathsOf()
  rerender(shows([...points, { x: 1, y: 1 }]))
  const after = pathsOf()
  // What remains are the paths that were not there before the new point. The pattern allows one M,
  // so exactly one path may have changed, and it must be short and end in the new point.
  expect(after.filter((path) => !before.includes(path)).join()).toMatch(/^M[^M]{1,6000}L1,1$/)
  const [first = '', second = ''] = after
  // The second path starts at the last point of the first; otherwise the line would show a gap
  // where they meet.
  expect(second.startsWith(`M${first.split('L').at(-1)} L`)).toBe(true)
  expect(container.querySelectorAll('.hv-drawing > div')).toHaveLength(5)
})

it('the laser is seeded, reports the first and last of a burst, and hides beside the picture', () => {
  vi.useFakeTimers()
  const reports: LaserReport[] = []
  render(
    <LaserShareSurface
      laserPointerEnabled
      shareId="share"
      onLaserPointerMove={(report) => reports.push(report)}
    />,
  )
  // Ten moves without time passing are one burst: 0.01 goes out at once and 0.1 when the wait is
  // over, with nothing in between.
  for (let x = 1; x <= 10; x++) does('pointerMove', x)
  vi.advanceTimersByTime(32)
  does('pointerMove', 20)
  // The pointer leaves before 0.2 was reported, so that spot goes out as hidden. The second move
  // beside the picture adds no report.
  for (const beside of [120, 130]) does('pointerMove', beside)
  vi.advanceTimersByTime(100)
  expect(reports).toMatchObject([
    { x: 0.5, seed: true },
    { x: 0.01 },
    { x: 0.1, visible: true },
    { x: 0.2, visible: false },
  ])
})
