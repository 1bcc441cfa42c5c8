/*
 * Checks a drawn signature from its pixels to its report: measuring and placing the ink, encoding
 * it, and detecting a browser that falsifies canvas reads. It also checks which input mode is
 * offered and which links the agreement text may contain. The canvas tests run on fake pens built
 * with `Proxy`, so the pixel data and the moment an encoding ends are set by the test.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { canReadDrawings } from './canReadDrawings'
import { ContractConsentText } from './ContractConsentText'
import { SignatureCanvas } from './SignatureCanvas'
import { SignatureInput } from './SignatureInput'
import { findInk, fitOnPad } from './trimDrawing'

// `screen` searches the whole document body, so a tree left over from one case would be found by
// the queries of the next.
afterEach(cleanup)

// Alpha is set in pixels 5 and 10 of a 4 pixel wide image, at (1, 1) and (2, 2), hence a box of 2
// by 2. A 3 by 3 box meets the scale limit of 4 and becomes 12 by 12; a full pad gets min(616 /
// 640, 216 / 240) = 0.9.
it('enlarges a dot four times, and shrinks a full pad to leave a margin', () => {
  const data = new Uint8ClampedArray(4 * 4 * 3)
  data[4 * 5 + 3] = data[4 * 10 + 3] = 1
  expect(findInk({ data, width: 4 })).toEqual({ x: 1, y: 1, width: 2, height: 2 })
  expect(fitOnPad({ width: 3, height: 3 })).toEqual({ x: 314, y: 114, width: 12, height: 12 })
  expect(fitOnPad({ width: 640, height: 240 })).toEqual({ x: 32, y: 12, width: 576, height: 216 })
})

it.each<[string, (pad: SignatureCanvas) => unknown, boolean]>([
  ['nothing', () => {}, true],
  ['a new stroke', (pad) => pad.press(2, { x: 5, y: 5 }), false],
  ['clearing', (pad) => pad.clear(), false],
  ['disabling', (pad) => pad.interrupt(), false],
])('after %s, a picture that was still being encoded is reported: %s', (_, meanwhile, isReported) => {
  // Holding the callbacks back leaves the encoding unfinished until the test calls one, after
  // `meanwhile` has run.
  const encodings: BlobCallback[] = []
  const canvas = document.createElement('canvas')
  const anyMethod = () => ({ data: [] })
  const pen = new Proxy({}, { get: (_pen, name) => (name === 'canvas' ? canvas : anyMethod) })
  Object.assign(canvas, { getContext: () => pen, toBlob: (done: BlobCallback) => encodings.push(done) })
  const report = vi.fn()
  const pad = new SignatureCanvas(canvas, report)
  pad.press(1, { x: 1, y: 1 })
  // A second pointer is refused while the first is still down.
  expect(pad.press(2, { x: 9, y: 9 })).toBe(false)
  pad.release(1)
  meanwhile(pad)
  const png = new Blob(['png'])
  encodings[0]?.(png)
  // The refused cases expect a last report of null, so a pad that merely stayed silent about the
  // late picture would not pass.
  expect(report).toHaveBeenLastCalledWith(isReported ? png : null)
})

// `coverAt` gets a byte index: 16 by 16 pixels of 4 bytes make 1024, and the filled upper half
// ends at 512. Noise fails at the first alpha byte, index 3: 111 is 144 away from 255.
it.each<[string, (at: number) => number, boolean]>([
  ['the truth, a little changed', (at) => (at < 512 ? 254 : 1), true],
  ['noise', (at) => (at * 37) % 256, false],
  ['white', () => 255, false],
])('of a browser that answers %s, a drawing is taken: %s', (_, coverAt, isTaken) => {
  const data = Uint8ClampedArray.from({ length: 1024 }, (_none, index) => coverAt(index))
  const pen = new Proxy({}, { get: () => () => ({ data }) }) as CanvasRenderingContext2D
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(pen as never)
  expect(canReadDrawings()).toBe(isTaken)
})

it('offers only the mode that the contract allows', () => {
  render(<SignatureInput kind="initials" method="drawn" value={null} onChange={() => {}} />)
  expect(screen.getByLabelText('Draw your initials')).toBeTruthy()
  expect(screen.queryByLabelText('Type')).toBeNull()
})

// Only an https target directly after its bracket becomes a link in these cases; other text stays
// as written, and a blank agreement gets the default sentence.
it.each([
  ['I accept the [terms](https://example.com/t).', 'I accept the terms.', ['https://example.com/t']],
  ['[run](javascript:alert(1))', '[run](javascript:alert(1))', []],
  ['[apart] (https://example.com)', '[apart] (https://example.com)', []],
  [' ', 'I reviewed this contract and its amendments and agree to sign electronically.', []],
])('shows the agreement %j', (text, shown, links) => {
  const { container } = render(<ContractConsentText text={text} />)
  expect(container.textContent).toBe(shown)
  expect(screen.queryAllByRole('link').map((link) => link.getAttribute('href'))).toEqual(links)
})
