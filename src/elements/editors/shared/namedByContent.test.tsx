/*
 * Opens five element editors on stored content, changes the content that the name came from, walks
 * to the last step and saves. Each editor goes through this twice: a name equal to the one its
 * content gives must follow the change, while a name that a person chose must stay.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { fakeApi } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import CtaElementModal from '../cta/CtaElementModal'
import LeadCaptureElementModal from '../lead-form/LeadCaptureElementModal'
import PollElementModal from '../poll/PollElementModal'
import ProductShowcaseElementModal from '../showcase/ProductShowcaseElementModal'
import CryptoTickerElementModal from '../ticker/CryptoTickerElementModal'

// The DOM of the test environment may lack `animate`, so a stub with a `cancel` stands in for it.
beforeEach(() => void Object.assign(Element.prototype, { animate: () => ({ cancel() {} }) }))
afterEach(cleanup)

const press = (button: HTMLElement) => act(async () => button.click())
const next = () => press(screen.getByRole('button', { name: 'Next' }))

/**
 * The wanted field may be on the second step, so Next is pressed once if the label isn't found on
 * the first.
 */
const correct = (label: RegExp) => async () => {
  if (screen.queryAllByLabelText(label).length === 0) await next()
  fireEvent.change(screen.getAllByLabelText(label)[0]!, { target: { value: 'Coffee' } })
}
const addCoin = () => press(screen.getByTestId('crypto-coin-ethereum'))

/**
 * The stored name, then the name expected after the correction.
 */
const TYPO = ['Cofee', 'Coffee'] as const
const OPTIONS = [{ text: 'Yes' }, { text: 'No' }]
const PRODUCT = { name: 'Cofee', price: 5, ctaType: 'none' }

it.each([
  ['poll', PollElementModal, { question: 'Cofee', options: OPTIONS }, correct(/^Question/), TYPO],
  ['lead form', LeadCaptureElementModal, { formConfig: { headline: 'Cofee' } }, correct(/^Headline/), TYPO],
  ['call to action', CtaElementModal, { headline: { text: 'Cofee' } }, correct(/^Headline/), TYPO],
  ['showcase', ProductShowcaseElementModal, { products: [PRODUCT] }, correct(/^Product name/i), TYPO],
  [
    'ticker',
    CryptoTickerElementModal,
    { coins: ['bitcoin'] },
    addCoin,
    ['Crypto Ticker (1 coin)', 'Crypto Ticker (2 coins)'],
  ],
] as const)(
  'the name of a %s follows the content from which it was taken',
  async (_, Editor, data, change, names) => {
    fakeApi({ '*': () => [] })
    // For the ticker, the first round stores 'Crypto Ticker (1 coin)' with bitcoin alone; adding
    // ethereum must save 'Crypto Ticker (2 coins)'. The second round makes the same change under
    // 'For Monday', which must be saved untouched.
    for (const [name, expected] of [names, ['For Monday', 'For Monday']]) {
      const onSave = vi.fn<(payload: object) => Promise<void>>(async () => {})
      const folder = { id: 'f', name: 'Show' }
      render(
        <WithQueries>
          <Editor
            kind="poll"
            value={{ ...data, name }}
            elementId="e"
            isSaving={false}
            folders={[folder]}
            currentFolder={folder}
            initialBrandKitId={null}
            onSave={onSave}
            onClose={() => {}}
          />
        </WithQueries>,
      )
      await change()
      // The editors differ in their number of steps, so this presses Next until the save button
      // appears. The limit of 8 keeps a wizard that won't advance from looping forever.
      for (let step = 0; step < 8 && !screen.queryByRole('button', { name: /^Save Changes/ }); step += 1)
        await next()
      await press(screen.getByRole('button', { name: /^Save Changes/ }))
      expect(onSave.mock.lastCall?.[0]).toMatchObject({ name: expected })
      // `afterEach` runs only after both rounds; without this, the second round would find the
      // buttons of two editors.
      cleanup()
    }
  },
)
