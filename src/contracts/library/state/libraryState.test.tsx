/*
 * Checks the library as React sees it: useLibraryLists over a query cache, together with the
 * refreshes and the editor of a ContractWorkspace. The hook is rendered once per test over a fake
 * service, and each request for copies waits until the test answers it by its number. Time is
 * faked, so queries and renders move on only when settle lets them.
 */
import { useQueryClient } from '@tanstack/react-query'
import { act, renderHook } from '@testing-library/react'
import { useState } from 'react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { WithQueries } from '@/lib/testing/WithQueries'
import type { ContractManagerApi } from '../../core/api/createContractManagerApi'
import { ContractWorkspace } from '../actions/ContractWorkspace'
import { sampleCopy } from '../testing/sampleCopy'
import { loadTemplateForEditor } from './loadTemplateForEditor'
import { useLibraryLists } from './useLibraryLists'

const PAGES = [{ width: 612, height: 792 }]
// Stands in for the module that loadTemplateForEditor imports on demand, so an empty Blob passes
// as the PDF with digest "right" and one page.
vi.mock('../../core/pdf/inspectContractPdf', () => ({
  inspectContractPdf: async () => ({ sha256: 'right', pages: PAGES }),
}))

// With real timers the lists' refresh every 30 seconds would depend on the clock; faked, it comes
// only if a test goes that far.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * Five milliseconds are enough for pending promises and short timers, and far from the 30,000 of
 * the quiet refresh, which would add a request and shift the numbers. act applies the renders that
 * follow.
 */
const settle = () => act(() => vi.advanceTimersByTimeAsync(5))
const template = (sha256 = 'right', pages = PAGES) => ({ document: { documentId: 'd', sha256, pages } })

/** A service that ignores aborts, and whose lists of copies the test answers in the order that it likes. */
async function startLibrary() {
  const asked: { resolve: (page: unknown) => void; reject: (error: Error) => void }[] = []
  const api = {
    listTemplates: async () => ({ items: [{ id: 't' }], nextCursor: null }),
    // Calls are numbered in the order that they come, whether a full read, a quiet one or a
    // further page made them.
    listCopies: () => new Promise((resolve, reject) => asked.push({ resolve, reject })),
    getHostSignEligibilities: vi.fn(async (_ids: string[]) => []),
    getTemplate: async () => template(),
    readPdf: async () => new Blob(),
  }
  const { result, unmount } = renderHook(
    () => {
      const cache = useQueryClient()
      // The initializer runs once per mount, so later renders keep the same workspace, and with it
      // the same query keys.
      const [workspace] = useState(() => new ContractWorkspace(api as unknown as ContractManagerApi, cache))
      return { workspace, lists: useLibraryLists(workspace) }
    },
    { wrapper: WithQueries },
  )
  // Waits first, so that the request has been made, and afterwards, so that its result is
  // rendered.
  const answer = async (index: number, ids: string[] | Error, nextCursor: string | null = null) => {
    await settle()
    if (ids instanceof Error) asked[index]!.reject(ids)
    else asked[index]!.resolve({ items: ids.map((id) => sampleCopy(id)), nextCursor })
    await settle()
  }
  await answer(0, ['first'])
  const { workspace } = result.current
  // Looked up at each call, because every render returns a new object and a stored one would show
  // old rows.
  const lists = () => result.current.lists
  const shown = () => [lists().read, ...lists().copies.map(({ id }) => id)].join(' ')
  return { api, workspace, lists, answer, shown, stop: unmount }
}

it('lets no late answer win: not an older read, not a quiet one, none after the end', async () => {
  const { workspace, answer, shown, stop } = await startLibrary()
  workspace.refreshCopies()
  workspace.refresh()
  // Gives the first full read time to receive its templates and ask for copies, which makes it
  // number 2 and the next one number 3.
  await settle()
  workspace.refresh()
  await answer(3, ['newest'])
  await answer(2, new Error('late'))
  await answer(1, ['stale'])
  expect(shown()).toBe('confirmed newest')
  workspace.refreshCopies()
  // Unmounting is the end here: request 4 is still open and gets its answer when nobody observes
  // the queries.
  stop()
  await answer(4, ['after the end'])
  expect(shown()).toBe('confirmed newest')
})

it('reads once more when a copy changed while it was reading', async () => {
  const { workspace, answer, shown } = await startLibrary()
  // Request 1 may hold rows from before the later news, so the test expects a request 2 and the
  // rows of that one.
  for (let news = 0; news < 3; news += 1) workspace.refreshCopies()
  await answer(1, ['before the signature'])
  await answer(2, ['signed'])
  expect(shown()).toBe('confirmed signed')
})

it('keeps its rows through failures, and says so only of a full read', async () => {
  const { workspace, lists, answer, shown } = await startLibrary()
  workspace.refreshCopies()
  await answer(1, new Error('down'))
  // The read status comes from the full query alone, so a failed quiet read leaves it at
  // "confirmed".
  expect(shown()).toBe('confirmed first')
  workspace.refresh()
  await answer(2, ['a'], 'a')
  // The second page names cursor "a" again, which fails the full read; the row "a" never reaches
  // the lists.
  await answer(3, ['a'], 'a')
  expect(shown()).toBe('failed first')
  await workspace.editor.openDraft('t', lists())
  // The editor was not even set to "opening", as the lists it was given say "failed".
  expect(workspace.editor.state.get().at).toBe('closed')
})

it('asks about signing in portions that the service takes', async () => {
  const { api, workspace, answer } = await startLibrary()
  workspace.refresh()
  await answer(
    1,
    Array.from({ length: 70 }, (_, index) => String(index)),
  )
  // One id from the start, then 70 in steps of 50: 50 and 20.
  expect(api.getHostSignEligibilities.mock.calls.map(([ids]) => ids.length)).toEqual([1, 50, 20])
})

it('does not put a template that loads late in place of a new contract', async () => {
  const { workspace, lists } = await startLibrary()
  const { editor } = workspace
  const opening = editor.openDraft('t', lists())
  editor.newDraft()
  // openDraft resolves without a value, so only the editor's state can tell which of the two won.
  await opening
  expect(editor.state.get()).toMatchObject({ at: 'template', loaded: null })
  await editor.openDraft('t', lists())
  expect(editor.state.get()).toMatchObject({ at: 'template', loaded: { initialTemplate: template() } })
})

// Wrong digest, a page one unit lower, one page too many: each alone has to be enough for a
// refusal.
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
