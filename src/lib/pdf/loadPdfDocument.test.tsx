/*
 * Drives the PDF loader with a fake worker, a fake engine and a fake clock, then checks the
 * sentences for its errors. A test queues answers, and each opening of a document takes the next
 * one. Workers and openings are recorded in order, so index 0 belongs to the first attempt and a
 * retry shows up as a second entry.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { loadPdfDocument } from './loadPdfDocument'
import { describePdfLoadError, PdfConnectionError } from './pdfErrors'

/** Stands for the browser's worker: tests end it, break it and count it. */
class FakeWorker extends EventTarget {
  /**
   * The loader creates its workers itself, so this list is how a test gets hold of them.
   */
  static all: FakeWorker[] = []
  isTerminated = false

  constructor() {
    super()
    FakeWorker.all.push(this)
  }

  terminate() {
    this.isTerminated = true
  }

  fail() {
    this.dispatchEvent(new Event('error'))
  }
}

/**
 * Answers are functions, so a rejected promise comes into being only when an attempt asks for it
 * and has a handler from the start.
 */
const engine = vi.hoisted(() => ({
  opened: [] as { data?: Uint8Array }[],
  answers: [] as (() => Promise<unknown>)[],
}))

vi.mock('pdfjs-dist/legacy/build/pdf.mjs', () => ({
  version: '1',
  PDFWorker: { create: () => ({ destroy: () => {} }) },
  getDocument: (source: { data?: Uint8Array }) => {
    engine.opened.push(source)
    let close: (reason: Error) => void = () => {}
    const closed = new Promise((_, reject) => {
      close = reject
    })
    // Without a queued answer the loading stays open until it is destroyed.
    const answer = engine.answers.shift()?.() ?? new Promise(() => {})
    return {
      promise: Promise.race([answer, closed]),
      // Rejects the race if it is still undecided; a document that has already been delivered is
      // unaffected.
      destroy: async () => close(new Error('Loading aborted')),
    }
  },
}))

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('Worker', FakeWorker)
  FakeWorker.all = []
  engine.opened = []
  engine.answers = []
})
afterEach(() => void vi.useRealTimers())

/**
 * The engine is imported asynchronously, so an opening has to be waited for. Under fake timers
 * each check also moves the clock by the interval, and 1 ms keeps that drift small.
 */
const started = (count: number) =>
  vi.waitFor(() => expect(engine.opened).toHaveLength(count), { interval: 1 })

describe('loadPdfDocument', () => {
  test('a lost worker is replaced once, with the same bytes, after a second', async () => {
    const data = new Uint8Array([1, 2, 3])
    engine.answers = [() => new Promise(() => {}), async () => 'document']
    const { promise } = loadPdfDocument({ data })
    await started(1)
    // Transferring the buffer empties the engine's bytes, as handing them to a real worker would.
    // The retry can only succeed with a fresh copy.
    structuredClone(engine.opened[0]?.data, { transfer: [engine.opened[0]?.data?.buffer as ArrayBuffer] })
    FakeWorker.all[0]?.fail()
    // 990 and then 20 more ms fall on either side of the one-second pause before the retry.
    await vi.advanceTimersByTimeAsync(990)
    expect(engine.opened).toHaveLength(1)
    await vi.advanceTimersByTimeAsync(20)
    await expect(promise).resolves.toBe('document')
    expect(engine.opened[1]?.data).toEqual(new Uint8Array([1, 2, 3]))
    expect(data).toHaveLength(3)
    expect(FakeWorker.all.map((worker) => worker.isTerminated)).toEqual([true, false])
  })

  test.each([
    ['without a quiet retry', new TypeError('Failed to fetch'), false, 'PdfConnectionError'],
    ['for a missing file', Object.assign(new Error('gone'), { status: 404 }), true, 'Error'],
  ])('one attempt %s', async (_, failure, quietRetry, name) => {
    engine.answers = [() => Promise.reject(failure)]
    // The expectation is attached before the clock moves, so the rejection never goes unhandled.
    const outcome = expect(loadPdfDocument({ url: '/a.pdf' }, { quietRetry }).promise).rejects.toMatchObject({
      name,
    })
    // Far longer than the retry pause, so an unwanted second attempt would add a worker to the
    // list.
    await vi.advanceTimersByTimeAsync(5000)
    await outcome
    expect(FakeWorker.all.map((worker) => worker.isTerminated)).toEqual([true])
  })

  test('a destroyed loading ends its worker, and never starts another', async () => {
    const loading = loadPdfDocument({ url: '/a.pdf' })
    const outcome = expect(loading.promise).rejects.toThrow('Loading aborted')
    await started(1)
    await loading.destroy()
    await outcome
    expect(FakeWorker.all[0]?.isTerminated).toBe(true)

    // The second half destroys the loading during the pause between attempts, when its worker has
    // already failed. The promise then rejects with the connection error that began the pause.
    const waiting = loadPdfDocument({ url: '/a.pdf' })
    const lost = expect(waiting.promise).rejects.toThrow(PdfConnectionError)
    // Counts from the first half carry over, so this attempt is opening 2 and worker index 1.
    await started(2)
    FakeWorker.all[1]?.fail()
    await vi.advanceTimersByTimeAsync(500)
    await waiting.destroy()
    await vi.advanceTimersByTimeAsync(5000)
    await lost
    expect(engine.opened).toHaveLength(2)
  })
})

// The rows also fix precedence: a status outranks the fetch message, that message counts as a lost
// connection under `TypeError` but not under plain `Error`, and a status may be text.
test.each([
  [{ name: 'TypeError', message: 'Failed to fetch' }, /connection dropped/],
  [{ name: 'TypeError', message: 'Failed to fetch', status: 500 }, /server is busy/],
  [{ name: 'UnknownErrorException', message: '', details: 'NetworkError when…' }, /connection dropped/],
  [{ name: 'Error', message: 'Failed to fetch' }, /^This PDF couldn't open. Try again.$/],
  [{ name: 'ResponseException', status: '410' }, /no longer available/],
  [{ name: 'ResponseException', status: 403 }, /access to it has expired/],
  [{ name: 'PasswordException' }, /password-protected/],
  [null, /^This PDF couldn't open. Try again.$/],
])('%o reads as a sentence', (error, sentence) => {
  expect(describePdfLoadError(error)).toMatch(sentence)
})
