/*
 * Checks the pixel limit of a pad that fits its box: at a ratio of 4, a box of 760 by 190 would
 * need 3040 by 760, or 2,310,400 pixels, so the density must drop while the shape stays 4 to 1.
 */
import { renderHook } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { useSignaturePad } from './useSignaturePad'

it('keeps a drawing on a large, zoomed screen within the size that is accepted', () => {
  vi.stubGlobal('devicePixelRatio', 4)
  const { result } = renderHook(() => useSignaturePad({ color: 'black', widthPx: 2, fitsBox: true }))
  const canvas = document.createElement('canvas')
  Object.defineProperties(canvas, { clientWidth: { value: 760 }, clientHeight: { value: 190 } })
  result.current.canvasRef(canvas)
  expect(canvas.width * canvas.height).toBeLessThan(2_000_000)
  expect(canvas.width / canvas.height).toBeCloseTo(4, 1)
})
