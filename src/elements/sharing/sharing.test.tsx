/*
 * Checks the rules for sharing a presentation, what the viewer reads from one, and how the link
 * dialog copes with a lost answer. The rules and `readSharedDeck` run as plain functions over
 * tables of input and expected result. The last test renders the dialog instead: its fake API
 * keeps the links in an array that both requests share, so the dialog can learn of the new link
 * only by asking for the list again.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import PresentationShareLinkModal from './PresentationShareLinkModal'
import {
  generateShareCode,
  presentationFileUrl,
  presentationShareBlockReason,
  presentationShareFileType,
  shareExpiryDate,
} from './shareRules'
import { readSharedDeck } from './TestPresentationViewer'

// The clock stands at 0, so seven days come out as 168 × 3,600,000 = 604,800,000. "never" ignores
// the moment beside it, and the last row builds its date from local parts because a moment without
// an offset is read as local time.
test.each([
  ['7d', '', 604_800_000],
  ['never', '2999-01-01T10:00', undefined],
  ['custom', '', undefined],
  ['custom', '1969-01-01T10:00', undefined],
  ['custom', '2999-01-01T10:00', new Date(2999, 0, 1, 10).getTime()],
] as const)('the expiry "%s" with the moment "%s"', (choice, moment, expected) => {
  expect(shareExpiryDate(choice, moment, 0)?.getTime()).toBe(expected)
})

test('a share code holds 128 bits and fits a path', () => {
  expect(generateShareCode()).toMatch(/^[0-9a-f]{32}$/)
  expect(generateShareCode()).not.toBe(generateShareCode())
})

test.each([
  [{ id: '1', data: { fileUrl: 'https://example.com/a.pdf' } }, ''],
  [{ id: '1', data: { data: { file_url: 'https://example.com/a.PNG?v=2' } } }, ''],
  [{ id: '1', data: { fileUrl: 'https://example.com/files/77', converted_from: 'pptx' } }, ''],
  [{ id: '1', data: { fileUrl: 'https://example.com/a.pptx' } }, 'Only PDFs'],
  [{ id: '1', data: {} }, 'This pres'],
  [{ data: { fileUrl: 'https://example.com/a.pdf' } }, 'Save this'],
])('whether %j can be shared', (deck, reason) => {
  // The type depends on the address, so that is read first. Nine characters tell the three
  // refusals apart, and an empty reason stays empty.
  const address = presentationFileUrl(deck)
  expect(
    presentationShareBlockReason(deck, address, presentationShareFileType(deck, address)).slice(0, 9),
  ).toBe(reason)
})

test.each([
  [{ file_url: 'a.pdf' }, { pdfUrl: 'a.pdf', pictures: [] }],
  [
    { fileUrl: 'a.png', fileType: 'png' },
    { pdfUrl: '', pictures: ['a.png'] },
  ],
  [
    { fileUrl: 'a.pdf', data: { slides: [{ url: '1.png' }, { imageUrl: '2.png' }] } },
    { pdfUrl: '', pictures: ['1.png', '2.png'] },
  ],
  [
    {
      data: {
        slides: [
          { url: 'a.pdf', isPDF: true },
          { url: 'a.pdf', isPDF: true },
        ],
      },
    },
    { pdfUrl: 'a.pdf', pictures: [] },
  ],
])('what the viewer shows of %j', (presentation, shown) => {
  expect(readSharedDeck(presentation)).toEqual(shown)
})

test('a link whose answer was lost shows, so that nobody makes a second one', async () => {
  const links: object[] = []
  fakeApi({
    'GET /entities/shared-presentation': () => links,
    'POST /entities/shared-presentation'() {
      // The link is stored before the refusal goes out, so the work is done although the caller is
      // told it failed.
      links.push({ id: '1', share_code: 'made', view_count: 0 })
      return refusal(502)
    },
  })
  const element = { id: '1', type: 'presentation', data: { fileUrl: 'https://example.com/a.pdf' } }
  render(<PresentationShareLinkModal element={element} onClose={() => {}} />, { wrapper: WithQueries })
  const create = await screen.findByRole<HTMLButtonElement>('button', { name: 'Generate Shareable Link' })
  // A click on a button that is still disabled would do nothing.
  await expect.poll(() => create.disabled).toBe(false)
  fireEvent.click(create)
  expect(await screen.findByDisplayValue(/shared\/made$/)).toBeTruthy()
})
