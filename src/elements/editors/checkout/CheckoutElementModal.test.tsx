/*
 * Opens a saved checkout whose mug may since have changed currency in the catalog, and checks that
 * saving is refused exactly when the currencies of today differ.
 */
import { act, cleanup, render, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { fakeApi } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import { MIXED_CURRENCIES } from './checkoutDraft'
import CheckoutElementModal from './CheckoutElementModal'

afterEach(cleanup)

it.each([
  ['EUR', false],
  ['USD', true],
])(
  'adds a product in euros to one that the catalog now sells in %s: refuses it %s',
  async (currency, isRefused) => {
    const onSave = vi.fn<(payload: object) => Promise<void>>(async () => {})
    fakeApi({
      'GET /commerce/products': () => ({ data: [{ _id: 'mug', name: 'Mug', price: 34, currency }] }),
      '*': () => [],
    })
    const folder = { id: 'f', name: 'Show' }
    // The mug is saved in the opposite currency to the catalog's, so the saved record alone would
    // give the wrong answer in both cases. The apron has no productId and stays in euros.
    const products = [
      { id: 'a', productId: 'mug', name: 'Mug', price: 34, currency: isRefused ? 'EUR' : 'USD' },
      { id: 'b', name: 'Apron', price: 20, currency: 'EUR' },
    ]
    render(
      <MemoryRouter>
        <WithQueries>
          <CheckoutElementModal
            kind="checkout"
            value={{ name: 'Kiln sale', products }}
            elementId="e"
            isSaving={false}
            folders={[folder]}
            currentFolder={folder}
            initialBrandKitId={null}
            onSave={onSave}
            onClose={() => {}}
          />
        </WithQueries>
      </MemoryRouter>,
    )
    // Waits for the catalog's answer. Until it arrives the message follows the saved currencies,
    // so in the first case it shows and then has to vanish.
    await vi.waitFor(() => expect(screen.queryByText(MIXED_CURRENCIES) !== null).toBe(isRefused))
    const press = (button: RegExp) => act(async () => screen.getByRole('button', { name: button }).click())
    // Five presses lead through the six steps to the last one. Next is not blocked by mixed
    // currencies; only the save is.
    for (let step = 0; step < 5; step += 1) await press(/^Next/)
    await press(/^Save/)
    expect(onSave).toHaveBeenCalledTimes(isRefused ? 0 : 1)
  },
)
