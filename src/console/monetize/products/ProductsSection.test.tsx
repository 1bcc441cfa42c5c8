import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import ProductsSection from './ProductsSection'

/**
 * Holds the resolver of the latest upload, so that a test can decide when the upload ends.
 */
const upload = vi.hoisted(() => ({}) as { finish: (file: { file_url: string }) => void })
vi.mock('@/lib/api/integrations/uploads', () => ({
  uploadFile: () => new Promise((resolve) => (upload.finish = resolve)),
}))

/**
 * Has to be hoisted, because vi.mock is moved above the imports and its factory reads this while
 * the section is being loaded.
 */
const agrees = vi.hoisted(() => vi.fn<() => Promise<boolean>>())
vi.mock('@/lib/dialogs/confirmDialog', () => ({ confirmDialog: agrees }))

/**
 * The second product has a stock count of 0 and tags, neither of which the editor shows, to prove
 * that both survive a save.
 */
const PRODUCTS = [
  { _id: 'p1', name: 'Guide', price: 5 },
  { _id: 'p2', name: 'Course', price: 50, stockCount: 0, tags: ['live'] },
]

function show() {
  // Only the empty search is answered with products; any other search is refused with a 500.
  const sent = fakeApi({
    'GET /commerce/products': ({ path }) => (path.endsWith('search=') ? { data: PRODUCTS } : refusal(500)),
    // A colleague has mended its price since the list was read.
    'GET /commerce/products/p1': () => ({ data: { ...PRODUCTS[0], price: 500 } }),
    'GET /commerce/products/p2': () => ({ data: PRODUCTS[1] }),
    '*': () => ({ success: true }),
  })
  render(
    <MemoryRouter>
      <WithQueries>
        <ProductsSection />
      </WithQueries>
    </MemoryRouter>,
  )
  return sent
}

afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

it('keeps its rows and says so when the list cannot be read', async () => {
  show()
  await screen.findByText('Guide')
  fireEvent.change(screen.getByRole('searchbox'), { target: { value: 'x' } })
  await screen.findByText('Could not load your products. Please refresh to try again.')
  expect(screen.getByText('Guide')).toBeTruthy()
})

it('lets no late upload land on another product, and keeps the fields that it does not show', async () => {
  const sent = show()
  fireEvent.click(await screen.findByLabelText('Edit Guide'))
  fireEvent.change(screen.getByLabelText('Image'), { target: { files: [new File([''], 'guide.png')] } })
  // Nothing has been patched yet while the upload is pending, so this switch raises no question.
  fireEvent.click(screen.getByLabelText('Edit Course'))
  await act(async () => upload.finish({ file_url: 'https://example.com/guide.png' }))
  fireEvent.click(screen.getByText('Save Changes'))
  // The image is still empty although the upload for the other product has ended by now.
  await waitFor(() =>
    expect(sent.find(({ method }) => method === 'PUT')).toMatchObject({
      path: '/commerce/products/p2',
      body: { image: '', stockCount: 0, seenStockCount: 0, tags: ['live'] },
    }),
  )
})

it('asks before typed words are lost to another product or to Cancel, and not after they are saved', async () => {
  const sent = show()
  fireEvent.click(await screen.findByLabelText('Edit Guide'))
  fireEvent.change(screen.getByLabelText('Name *'), { target: { value: 'Field guide' } })
  // Tries three ways out: the other product's edit button and both Cancel buttons, at the top and
  // the bottom of the form.
  for (const way of [screen.getByLabelText('Edit Course'), ...screen.getAllByText('Cancel')]) {
    // The count starts again for each way, so every one has to ask exactly once. The answer is no,
    // and the typed name must still be there.
    agrees.mockClear().mockResolvedValueOnce(false)
    await act(async () => fireEvent.click(way))
    expect(agrees).toHaveBeenCalledOnce()
    expect(screen.getByLabelText<HTMLInputElement>('Name *').value).toBe('Field guide')
  }
  fireEvent.click(screen.getByText('Save Changes'))
  await waitFor(() => expect(screen.queryByLabelText('Name *')).toBeNull())
  // This is still the one call from the last round of the loop: saving and closing added none.
  expect(agrees).toHaveBeenCalledOnce()
  // The list said 5, but the price sent is the 500 that was read just before saving.
  expect(sent.find(({ method }) => method === 'PUT')).toMatchObject({
    body: { name: 'Field guide', price: 500 },
  })
})
