/*
 * Turns a drawing into compressed picture data and the entries that describe it. A first pass
 * rounds the dots at sharp edges and numbers the colors that remain; their count then decides
 * between one byte for each dot, with a list of colors, and three bytes without one.
 */
import { deflateSync } from 'node:zlib'
import { PDFHexString } from '../pdfLib'

/** Beside a sharp edge, eight shades are enough: nobody sees more, and they pack far better. */
const SHADE = 255 / 7
const SHARP = 60
const MAX_COLORS = 256

/**
 * For example, 100 is 2.7 steps of 36.4, so it becomes 3 steps: 109.
 */
const ROUNDED = Uint8Array.from({ length: 256 }, (_, part) => Math.round(Math.round(part / SHADE) * SHADE))

const redOf = (dot: number) => dot & 255
const greenOf = (dot: number) => (dot >> 8) & 255
const blueOf = (dot: number) => (dot >> 16) & 255
const SOLID = 255 << 24
const isSharp = (one: number, other: number) => Math.abs(greenOf(one) - greenOf(other)) > SHARP

/** Rounds the shades of sharp edges, and numbers all colors that are left. */
function settleColors(dots: Int32Array, width: number): Map<number, number> {
  const numbers = new Map<number, number>()
  let last = 0
  for (let at = 0; at < dots.length; at++) {
    let dot = dots[at]!
    // The first and last rows are left out, as they lack a neighbour above or below.
    if (at >= width && at < dots.length - width) {
      const left = dots[at - 1]!
      const right = dots[at + 1]!
      const above = dots[at - width]!
      const below = dots[at + width]!
      // A dot that equals a neighbour both along and up or down belongs to an even area and keeps
      // its exact color. Left and above are already settled, right and below are not.
      const isInArea = (dot === left || dot === right) && (dot === above || dot === below)
      if (!isInArea && (isSharp(left, right) || isSharp(above, below))) {
        dot = SOLID | (ROUNDED[blueOf(dot)]! << 16) | (ROUNDED[greenOf(dot)]! << 8) | ROUNDED[redOf(dot)]!
        dots[at] = dot
      }
    }
    if (dot === last) continue
    last = dot
    // Numbers count up from 0 in the order of first sight. The map keeps that order, so its keys
    // later serve as the list of colors.
    if (!numbers.has(dot)) numbers.set(dot, numbers.size)
  }
  return numbers
}

/** Packs a drawing without blurring it. This changes `dots`. */
export function packDots(dots: Int32Array, width: number): { data: Buffer; look: object } {
  const numbers = settleColors(dots, width)
  const look = { BitsPerComponent: 8, Filter: 'FlateDecode' }
  // One byte can tell only 256 colors apart.
  if (numbers.size > MAX_COLORS) {
    const parts = new Uint8Array(dots.length * 3)
    for (let at = 0, to = 0; at < dots.length; at++) {
      const dot = dots[at]!
      parts[to++] = redOf(dot)
      parts[to++] = greenOf(dot)
      parts[to++] = blueOf(dot)
    }
    return { data: deflateSync(parts), look: { ...look, ColorSpace: 'DeviceRGB' } }
  }
  const signs = new Uint8Array(dots.length)
  for (let at = 0, last = 0, number = 0; at < dots.length; at++) {
    const dot = dots[at]!
    if (dot !== last) number = numbers.get(dot)!
    last = dot
    signs[at] = number
  }
  const list = Buffer.from([...numbers.keys()].flatMap((dot) => [redOf(dot), greenOf(dot), blueOf(dot)]))
  // The format wants the highest number here, not the count: 255 for 256 colors.
  const colors = ['Indexed', 'DeviceRGB', numbers.size - 1, PDFHexString.of(list.toString('hex'))]
  return { data: deflateSync(signs), look: { ...look, ColorSpace: colors } }
}
