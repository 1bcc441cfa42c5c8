import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import type { ElementRendererProps } from '@/elements/layer/ElementStage'
import QrCodeRenderer from './QrCodeCard'

afterEach(cleanup)

it.each([
  ['https://shop.example.com/mug', 'attendee', 'https://shop.example.com/mug'],
  ['https://shop.example.com/mug', 'recorder', undefined],
  ['javascript:alert(1)', 'attendee', undefined],
])('leads from "%s", pressed by the %s, to %s', (url, view, href) => {
  const element = { id: 'q', type: 'qr_code', data: { url } }
  render(<QrCodeRenderer {...({ element, stage: { view } } as unknown as ElementRendererProps)} />)
  expect(screen.queryByRole('link')?.getAttribute('href')).toBe(href)
})
