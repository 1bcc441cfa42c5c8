import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { StageView } from '../../layer/ElementStage'
import ProductShowcaseStage from './ProductShowcaseStage'

function show(data: Record<string, unknown>, view: StageView = 'attendee') {
  const heard = { onClose: vi.fn(), clickProduct: vi.fn(), messageHost: vi.fn() }
  const stage = { view, isPlaybackAuthority: false, actions: heard }
  render(
    <ProductShowcaseStage
      element={{ id: 'e1', type: 'product_showcase', data }}
      isStaged={false}
      stage={stage}
      onClose={heard.onClose}
    />,
  )
  return heard
}

const pass = (ms: number) => act(() => vi.advanceTimersByTime(ms))

beforeEach(() => {
  vi.useFakeTimers()
  HTMLElement.prototype.animate = vi.fn()
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it.each([
  [{ price: 30, compareAtPrice: 40 }, {}, '25% OFFA$30.00$40.00Buy Now'],
  [{ price: 30, compareAtPrice: 40 }, { showComparePrice: false }, 'A$30.00Buy Now'],
  [{ inventory: 0 }, { showInventory: true }, 'Sold OutAFreeSold Out'],
  [{ inventory: 6, ctaType: 'none' }, { showInventory: true, showPricing: false }, 'A'],
])('draws %o with %o', (product, layout, words) => {
  show({ products: [{ name: 'A', ...product }], layout })
  expect(screen.getByRole('article').textContent).toBe(words)
})

it('counts every press, and opens only links that may be opened', () => {
  const open = vi.fn(() => ({}))
  vi.stubGlobal('open', open)
  const products = [
    { ctaUrl: 'javascript:alert(1)' },
    { ctaUrl: 'example.com/a' },
    { ctaUrl: 'example.com/b', ctaType: 'message_host' },
  ]
  const { clickProduct, messageHost } = show({ products })
  for (const button of screen.getAllByText('Buy Now')) fireEvent.click(button)
  expect([clickProduct.mock.calls.length, messageHost.mock.calls.length]).toEqual([3, 1])
  expect(open.mock.calls).toEqual([['https://example.com/a', '_blank']])
})

it('turns a carousel by itself, and tells the host the clicks', () => {
  const products = ['constructor', 'b', 'c'].map((id) => ({ id, name: id }))
  show(
    {
      products,
      mode: 'carousel',
      layout: { carouselAutoAdvance: true, carouselInterval: 2000 },
      _clickStats: { b: '3.7', c: -1 },
    },
    'host',
  )
  for (const position of ['2 / 3', '3 / 3', '1 / 3']) {
    void pass(2000)
    expect(screen.getByText(position)).toBeTruthy()
  }
  fireEvent.click(screen.getByLabelText('View click stats'))
  expect(screen.getByRole('complementary').textContent).toBe('Click Statsconstructor0b3c0')
})

it.each([
  ['attendee', 1],
  ['preview', 0],
] as const)('as %s closes %i times when its time is up', (view, times) => {
  const { onClose } = show({ products: [{}], layout: { autoHideSeconds: 10 } }, view)
  for (const ms of [10_000, 250]) void pass(ms)
  expect(onClose).toHaveBeenCalledTimes(times)
})

it('shows no broken picture when a shop has removed it', () => {
  show({ products: [{ name: 'Mug', image: 'https://shop.example/mug.png' }] })
  fireEvent.error(screen.getByAltText('Mug'))
  expect(screen.queryByAltText('Mug')).toBeNull()
})
