/*
 * Checks how a PDF is fetched, retried and fitted, with the loader and the logger mocked so that
 * no file is really loaded. `answers` sets what each load brings, `open` calls `openPdf` directly
 * and gathers its failures, and the test of signatures goes through the viewer instead. Timers are
 * fake, so the delays between attempts pass only when a test moves the time.
 */
import { act, cleanup, render } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { loadPdfDocument, type PdfLoading } from '@/lib/pdf/loadPdfDocument'
import { PdfConnectionError } from '@/lib/pdf/pdfErrors'
import { openPdf, type PdfLoadFailure } from './openPdf'
import { fitPdfPage, MAX_RENDER_PIXELS } from './PageDrawing'
import { PdfCanvasViewer } from './PdfCanvasViewer'

vi.mock('@/lib/pdf/loadPdfDocument')
vi.mock('@/lib/logging/logger')
const load = vi.mocked(loadPdfDocument)
/**
 * A page asked of this document never arrives, so a viewer can open it but no drawing starts.
 */
const PDF = { numPages: 3, getPage: () => new Promise(() => {}) }
const BUSY = Object.assign(new Error('Too many requests'), { status: 429 })
const signed = (signature: string) =>
  `https://any.s3.amazonaws.com/a.pdf?halvo_media_exp=1&halvo_media_sig=${signature}`

/** The loader answers these in turn, and the last one from then on. */
function answers(...outcomes: object[]) {
  // The reset also clears the recorded calls, so counts and `mock.calls[0]` start anew here.
  load.mockReset().mockImplementation(() => {
    const outcome = outcomes.length > 1 ? outcomes.shift() : outcomes[0]
    const promise = outcome instanceof Error ? Promise.reject(outcome) : Promise.resolve(outcome)
    return { promise, destroy: async () => {} } as PdfLoading
  })
}

function open(address: string) {
  const failures: PdfLoadFailure[] = []
  return {
    failures,
    opened: openPdf(
      () => address,
      (failure) => void failures.push(failure),
      new AbortController().signal,
    ),
  }
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

it.each([
  [
    signed('x'),
    '/media/file?ref=https%3A%2F%2Fany.s3.amazonaws.com%2Fa.pdf',
    'HalvoMedia halvo_media_exp=1&halvo_media_sig=x',
  ],
  ['https://s3.eu.amazonaws.com/HALVO-MEDIA/a.pdf', '/media/file?ref=', undefined],
  ['http://files.example/a.pdf?key=1', 'https://files.example/a.pdf?key=1', undefined],
  ['http://127.0.0.1:3000/a.pdf', 'http://127.0.0.1:3000/a.pdf', undefined],
])('fetches %s from %s', async (address, url, authorization) => {
  answers(PDF)
  await open(address).opened
  const [source] = load.mock.calls[0]!
  expect(source.url).toContain(url)
  expect(source.httpHeaders?.Authorization).toBe(authorization)
})

it('tells of a lost network once, and tries again as soon as it is back', async () => {
  answers(new PdfConnectionError(), new PdfConnectionError(), PDF)
  const { failures, opened } = open('https://files.example/a.pdf')
  // The first wait is 1000 to 2000 ms, so the second attempt has failed by now. The next wait is
  // at least 2000 ms and the fake time stands still, so only the `online` event can end it.
  await vi.advanceTimersByTimeAsync(2000)
  window.dispatchEvent(new Event('online'))
  expect(await opened).toBe(PDF)
  expect(failures).toMatchObject([{ reconnecting: true }])
})

it('opens a file again for a new signature only after a rate limit that did not end', async () => {
  // Ten refusals use up all attempts of one opening; the document is the answer to the eleventh
  // load.
  answers(...Array.from({ length: 10 }, () => BUSY), PDF)
  const onError = vi.fn<() => void>()
  const view = render(<PdfCanvasViewer fileUrl={signed('a')} onError={onError} />)
  const loadsWith = async (signature: string) => {
    view.rerender(<PdfCanvasViewer fileUrl={signed(signature)} onError={onError} />)
    await act(() => vi.runAllTimersAsync())
    return load.mock.calls.length
  }
  expect(await loadsWith('a')).toBe(10)
  expect(view.container.querySelector('[data-pdf-render-state="error"]')).not.toBeNull()
  // `b` differs from the address that was limited, so the file is loaded once more. That load
  // succeeds, so `c`, a new signature on the same file, adds none.
  expect([await loadsWith('b'), await loadsWith('c')]).toEqual([11, 11])
  expect(onError).toHaveBeenCalledOnce()
})

it('bounds the pixels of a large page on a dense screen', () => {
  const page = { width: 2000, height: 2000 }
  // The fit is 1, so the zoom alone gives a scale of 2. Three device pixels each would make 6, or
  // 12000 pixels a side; the bound lowers that to about 1.402, or 2804 a side.
  const { scale, pixelScale } = fitPdfPage(page, page, 2, 3)
  expect(scale).toBe(2)
  expect((2000 * pixelScale) ** 2).toBeCloseTo(MAX_RENDER_PIXELS)
})
