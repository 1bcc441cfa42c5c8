/*
 * Checks how ContractLibraryStore decides which of several overlapping requests may change its
 * state, and how loadTemplateForEditor tells a matching PDF from another. The store runs over a
 * fake service that leaves each request for copies open until the test answers it by number.
 * Number 0 belongs to the read that startLibrary begins, so the requests of a test count from 1.
 */
import { expect, it, vi } from 'vitest'
import type { ContractManagerApi } from '../../core/api/createContractManagerApi'
import { sampleCopy } from '../testing/sampleCopy'
import { ContractLibraryStore } from './ContractLibraryStore'
import { loadTemplateForEditor } from './loadTemplateForEditor'

const PAGES = [{ width: 612, height: 792 }]
// The factory is hoisted above the imports, but PAGES is touched only when inspectContractPdf is
// called, and by then it has its value.
vi.mock('../../core/pdf/inspectContractPdf', () => ({
  inspectContractPdf: async () => ({ sha256: 'right', pages: PAGES }),
}))

/**
 * A timer fires after the promise callbacks that are already waiting, so chains over ready answers
 * run through first.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve))
const template = (sha256 = 'right', pages = PAGES) => ({ document: { documentId: 'd', sha256, pages } })

/** A service that ignores aborts, and whose lists of copies the test answers in the order that it likes. */
async function startLibrary() {
  const asked: { resolve: (page: unknown) => void; reject: (error: Error) => void }[] = []
  const api = {
    listTemplates: async () => ({ items: [{ id: 't' }], nextCursor: null }),
    // The index is the order of the calls. A second page of one read takes a number of its own.
    listCopies: () => new Promise((resolve, reject) => asked.push({ resolve, reject })),
    getHostSignEligibilities: vi.fn(async (_ids: string[]) => []),
    getTemplate: async () => template(),
    readPdf: async () => new Blob(),
  }
  const library = new ContractLibraryStore(api as unknown as ContractManagerApi)
  const answer = async (index: number, ids: string[] | Error, nextCursor: string | null = null) => {
    // The request has to exist before it can be answered: a full read asks for copies only after
    // its templates have come.
    await settle()
    if (ids instanceof Error) asked[index]!.reject(ids)
    else asked[index]!.resolve({ items: ids.map((id) => sampleCopy(id)), nextCursor })
    await settle()
  }
  const stop = library.start()
  await answer(0, ['first'])
  const shown = () => [library.get().read, ...library.get().copies.map(({ id }) => id)].join(' ')
  return { api, library, answer, shown, stop }
}

it('lets no late answer win: not an older read, not a quiet one, none after the end', async () => {
  const { library, answer, shown, stop } = await startLibrary()
  void library.refreshCopies()
  void library.refresh()
  // Lets the first full read get past its templates and ask for copies as number 2. Without the
  // pause it would be aborted before that, and the numbers below would shift.
  await settle()
  void library.refresh()
  await answer(3, ['newest'])
  await answer(2, new Error('late'))
  await answer(1, ['stale'])
  expect(shown()).toBe('confirmed newest')
  void library.refreshCopies()
  stop()
  await answer(4, ['after the end'])
  expect(shown()).toBe('confirmed newest')
})

it('reads once more when a copy changed while it was reading', async () => {
  const { library, answer, shown } = await startLibrary()
  // The first call starts request 1; the second marks it outdated and the third finds that mark
  // already set. One more read, number 2, follows.
  for (let news = 0; news < 3; news += 1) void library.refreshCopies()
  await answer(1, ['before the signature'])
  await answer(2, ['signed'])
  expect(shown()).toBe('confirmed signed')
})

it('keeps its rows through failures, and says so only of a full read', async () => {
  const { library, answer, shown } = await startLibrary()
  void library.refreshCopies()
  await answer(1, new Error('down'))
  expect(shown()).toBe('confirmed first')
  void library.refresh()
  await answer(2, ['a'], 'a')
  // Cursor "a" comes back a second time, so the read fails and its rows are dropped.
  await answer(3, ['a'], 'a')
  expect(shown()).toBe('failed first')
  // Template "t" is still listed, but a failed read blocks every opening.
  expect(await library.openDraft('t')).toBe(false)
})

it('asks about signing in portions that the service takes', async () => {
  const { api, library, answer } = await startLibrary()
  void library.refresh()
  await answer(
    1,
    Array.from({ length: 70 }, (_, index) => String(index)),
  )
  // The single id is from the first read; the 70 sent copies are then split into 50 and 20.
  expect(api.getHostSignEligibilities.mock.calls.map(([ids]) => ids.length)).toEqual([1, 50, 20])
})

it('does not put a template that loads late in place of a new contract', async () => {
  const { library } = await startLibrary()
  const opening = library.openDraft('t')
  library.newDraft()
  // newDraft has ended this opening, so its result is dropped although the template loads.
  expect(await opening).toBe(false)
  expect(library.get().editor).toMatchObject({ at: 'template', loaded: null })
  expect(await library.openDraft('t')).toBe(true)
})

// The first case differs in its digest alone. The other two have the right digest, so only the
// comparison of pages, by height and then by number, can refuse them.
it.each([
  template('other'),
  template('right', [{ width: 612, height: 791 }]),
  template('right', [...PAGES, ...PAGES]),
])('refuses a PDF that is not the one of the template', async (saved) => {
  const api = {
    getTemplate: async () => saved,
    readPdf: async () => new Blob(),
  } as unknown as ContractManagerApi
  await expect(loadTemplateForEditor(api, 't')).rejects.toMatchObject({ code: 'source_pdf_mismatch' })
})
