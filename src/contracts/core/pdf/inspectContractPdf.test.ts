/*
 * Runs `inspectContractPdf` on files made on the spot, with the real pdf.js engine behind a mocked
 * loader. The mock counts documents in `engine.open`, up on opening and down on `destroy`. All
 * tests share that count, so one that expects zero also relies on those before it having closed
 * theirs.
 */
import { degrees, PDFDocument } from '@cantoo/pdf-lib'
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { expect, it, vi } from 'vitest'
import { inspectContractPdf } from './inspectContractPdf'

/**
 * Vitest moves `vi.mock` above the imports, so the state that its factory uses has to be made by
 * `vi.hoisted`.
 */
const engine = vi.hoisted(() => ({ open: 0, onOpen: () => {} }))

// The real engine, without the worker that a page gives it.
vi.mock('./loadContractPdf', () => ({
  loadContractPdf(bytes: Uint8Array) {
    // pdf.js may transfer the buffer it is given, which would empty the caller's array, so it gets
    // a copy.
    const task = getDocument({ data: bytes.slice(), verbosity: 0 })
    engine.open += 1
    void task.promise.then(engine.onOpen, () => {})
    const destroy = () => {
      engine.open -= 1
      return task.destroy()
    }
    return { promise: task.promise, destroy }
  },
}))

async function pdfFile({ pages = 1, name = 'Lease.PDF', password = '' } = {}) {
  const pdf = await PDFDocument.create()
  for (let page = 0; page < pages; page++) pdf.addPage([600, 800]).setRotation(degrees(page === 1 ? 90 : 0))
  if (password) pdf.encrypt({ userPassword: password })
  return new File([new Uint8Array(await pdf.save())], name)
}

it('measures pages as they are shown, and leaves the bytes usable', async () => {
  const file = await pdfFile({ pages: 2 })
  const { pages, bytes } = await inspectContractPdf(file)
  expect(pages).toEqual([
    { width: 600, height: 800 },
    { width: 800, height: 600 },
  ])
  expect([bytes.length, engine.open]).toEqual([file.size, 0])
})

it.each<[string, () => File | Promise<File>]>([
  ['Choose a PDF up to 10 MiB.', () => new File([], 'empty.pdf')],
  ['Choose a PDF up to 10 MiB.', () => new File([new Uint8Array(10 * 1024 * 1024 + 1)], 'large.pdf')],
  ['Choose a PDF up to 10 MiB.', () => pdfFile({ name: 'lease.pdf.exe' })],
  ['This file is not a PDF.', () => new File(['Dear tenant'], 'letter.pdf')],
  ['This PDF could not be read. Upload a valid PDF.', () => new File(['%PDF-1.7 and no more'], 'cut.pdf')],
  ['This PDF needs a password. Upload an unlocked copy.', () => pdfFile({ password: 'sesame' })],
  ['Use a PDF with 1 to 100 pages.', () => pdfFile({ pages: 101 })],
])('says "%s"', async (sentence, makeFile) => {
  await expect(inspectContractPdf(await makeFile())).rejects.toThrow(sentence)
  // Holds in two ways: the first four files are refused before the engine starts, the last three
  // after it has started and been closed.
  expect(engine.open).toBe(0)
})

it('lets a signed PDF be longer than an upload', async () => {
  const { pages } = await inspectContractPdf(await pdfFile({ pages: 101 }), undefined, {
    finalArtifact: true,
  })
  expect(pages).toHaveLength(101)
})

it('closes the document when it is cancelled half way', async () => {
  const inspection = new AbortController()
  // Set before the inspection, because the mock reads `onOpen` as it opens the document. The abort
  // then lands after loading and before all nine pages are measured.
  engine.onOpen = () => inspection.abort()
  const cancelled = { name: 'AbortError', message: 'PDF inspection cancelled.' }
  await expect(inspectContractPdf(await pdfFile({ pages: 9 }), inspection.signal)).rejects.toMatchObject(
    cancelled,
  )
  expect(engine.open).toBe(0)
})
