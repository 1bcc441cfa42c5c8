/*
 * Renders the watermark from a brand kit that has passed through brandKitToLiveBranding, so the
 * kit's field names and defaults are tested along with the drawing.
 */
import { render } from '@testing-library/react'
import { expect, it } from 'vitest'
import { brandKitToLiveBranding } from '../rules/branding/liveBranding'
import { BrandWatermark } from './BrandWatermark'

const ADDRESS = 'https://files.example/mark.png'

function watermarkOf(overlay_defaults: object, watermark_url = ADDRESS) {
  const branding = brandKitToLiveBranding({ logos: { watermark_url }, overlay_defaults })
  return render(<BrandWatermark branding={branding} />).container.querySelector('img')
}

it("stands in the kit's corner, as faint as the kit says", () => {
  const mark = watermarkOf({ watermark_position: 'top-left', watermark_opacity: 0.4 })
  expect(mark?.src).toBe(ADDRESS)
  // The sides that are not used must stay empty, or the picture would be tied to two opposite
  // edges.
  expect(mark?.style).toMatchObject({ left: '1rem', right: '', bottom: '', opacity: '0.4' })
  // An empty kit gives the defaults: switched on, lower right, opacity 0.7.
  expect(watermarkOf({})?.style).toMatchObject({ right: '1rem', left: '', top: '', opacity: '0.7' })
})

it('is drawn only when it is switched on and has a picture', () => {
  expect(watermarkOf({ watermark_enabled: false })).toBeNull()
  expect(watermarkOf({}, '')).toBeNull()
})
