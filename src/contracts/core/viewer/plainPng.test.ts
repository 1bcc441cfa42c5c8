/*
 * Checks that a chunk inserted after a PNG's header is dropped, leaving the original bytes.
 */
import { PNG } from 'pngjs'
import { expect, it } from 'vitest'
import { plainPng } from './plainPng'

/**
 * The 8 signature bytes plus the IHDR chunk, 12 of frame and 13 of data.
 */
const HEADER_END = 33

it('takes the rules for colors out of a drawing, by which browsers would show its words as white paper', async () => {
  const drawing = PNG.sync.write(new PNG({ width: 4, height: 4 }))
  const gamma = Buffer.from('0000000467414d4100989680ffffffff', 'hex')
  const crafted = Buffer.concat([drawing.subarray(0, HEADER_END), gamma, drawing.subarray(HEADER_END)])
  const plain = await plainPng(new Blob([crafted], { type: 'image/png' }))
  expect(Buffer.from(await plain.arrayBuffer())).toEqual(drawing)
})
