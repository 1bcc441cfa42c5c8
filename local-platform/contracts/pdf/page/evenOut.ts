/** In dots: about as high as a line of text. */
const BLOCK = 24
const TILE = 4
/** Of 255: a smaller difference between every other dot and the rest is not seen. */
const LEAST_APART = 12
/** Strokes of print are wider than a dot: less than this share of their ink is in every other. */
const MAX_SHARE = 0.6
const COLORS = [0, 8, 16]

/** Whether every other column, row or diagonal of a block says something else than those between. */
function isWoven(dots: Int32Array, width: number, start: number, color: number): boolean {
  let [darkest, lightest, sum] = [255, 0, 0]
  let [byColumns, byRows, byDiagonals] = [0, 0, 0]
  for (let top = 0; top < BLOCK; top += TILE)
    for (let left = 0; left < BLOCK; left += TILE) {
      let [one, two, three, four] = [0, 0, 0, 0]
      for (let row = top; row < top + TILE; row += 2)
        for (let column = left; column < left + TILE; column += 2) {
          const at = start + row * width + column
          const [a, b] = [(dots[at]! >> color) & 255, (dots[at + 1]! >> color) & 255]
          const [c, d] = [(dots[at + width]! >> color) & 255, (dots[at + width + 1]! >> color) & 255]
          darkest = Math.min(darkest, a, b, c, d)
          lightest = Math.max(lightest, a, b, c, d)
          one += a
          two += b
          three += c
          four += d
        }
      sum += one + two + three + four
      byColumns += Math.abs(one + three - two - four)
      byRows += Math.abs(one + two - three - four)
      byDiagonals += Math.abs(one + four - two - three)
    }
  const count = BLOCK * BLOCK
  const apart = Math.max(byColumns, byRows, byDiagonals)
  const ink = Math.min(lightest * count - sum, sum - darkest * count)
  return 2 * apart > LEAST_APART * count && apart > MAX_SHARE * ink
}

function isPlain(dots: Int32Array, width: number, start: number): boolean {
  for (let row = 0; row < BLOCK; row++)
    for (let at = start + row * width; at < start + row * width + BLOCK; at++)
      if (dots[at] !== dots[start]) return false
  return true
}

/** Mixes each dot with those around it, which turns a pattern in every other dot into gray. */
function soften(dots: Int32Array, before: Int32Array, width: number, start: number) {
  const near = [-width, 0, 0, width].flatMap((row) => [row - 1, row, row, row + 1])
  for (let row = 0; row < BLOCK; row++)
    for (let at = start + row * width; at < start + row * width + BLOCK; at++) {
      let [redAndBlue, green] = [0, 0]
      for (const place of near) {
        const dot = before[at + place] ?? before[at]!
        redAndBlue += dot & 0xff00ff
        green += dot & 0xff00
      }
      dots[at] = (255 << 24) | ((redAndBlue >> 4) & 0xff00ff) | ((green >> 4) & 0xff00)
    }
}

/**
 * Programs that shrink a picture average its dots, or leave some out. Words in every other dot
 * would be seen in one program and not in another, so such blocks are softened.
 */
export function evenOut(dots: Int32Array, width: number) {
  const woven: number[] = []
  for (let top = 0; top + BLOCK <= dots.length / width; top += BLOCK)
    for (let left = 0; left + BLOCK <= width; left += BLOCK) {
      const start = top * width + left
      if (!isPlain(dots, width, start) && COLORS.some((color) => isWoven(dots, width, start, color)))
        woven.push(start)
    }
  const before = woven.length > 0 ? dots.slice() : dots
  for (const start of woven) soften(dots, before, width, start)
}
