import { expect, it } from 'vitest'
import { NO_ZOOM, zoomAfterMove } from './pinchZoom'

const sizes = { surface: { width: 400, height: 600 }, picture: { width: 400, height: 225 } }
const at = (...xs: number[]) => xs.map((x) => ({ x, y: 0 }))

it('zooms around the fingers, and never moves the picture past its edges', () => {
  expect(zoomAfterMove({ zoom: NO_ZOOM, fingers: at(0) }, at(90), sizes).x).toBeCloseTo(0)
  const zoom = zoomAfterMove({ zoom: NO_ZOOM, fingers: at(50, 150) }, at(0, 200), sizes)
  expect(zoom).toMatchObject({ scale: 2, x: -100 })
  expect(zoomAfterMove({ zoom, fingers: at(0) }, at(-500), sizes)).toMatchObject({ scale: 2, x: -200 })
})
