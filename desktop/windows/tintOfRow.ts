export interface Tint {
  tint: string
  tone: 'dark' | 'light'
}

const LIGHT_FROM_LUMINANCE = 0.6

interface Bucket {
  count: number
  red: number
  green: number
  blue: number
}

/**
 * The most frequent color in a row of pixels (four bytes each: blue, green, red, alpha). So a logo
 * at the top edge doesn't decide. Null without pixels.
 */
export function tintOfRow(row: Uint8Array): Tint | null {
  const best = findBiggestBucket(row)
  if (!best) return null
  const [red, green, blue] = [best.red, best.green, best.blue].map((sum) => Math.round(sum / best.count)) as [
    number,
    number,
    number,
  ]
  const luminance = (0.2126 * red + 0.7152 * green + 0.0722 * blue) / 255
  const tint = `#${[red, green, blue].map((channel) => channel.toString(16).padStart(2, '0')).join('')}`
  return { tint, tone: luminance > LIGHT_FROM_LUMINANCE ? 'light' : 'dark' }
}

/** Colors that differ only in the lower half of a channel share a bucket; of equal ones, the first to fill up wins. */
function findBiggestBucket(row: Uint8Array): Bucket | null {
  const buckets = new Map<number, Bucket>()
  let best: Bucket | null = null
  for (let at = 0; at + 3 < row.length; at += 4) {
    const [blue = 0, green = 0, red = 0] = row.subarray(at, at + 3)
    const key = ((red >> 4) << 8) | ((green >> 4) << 4) | (blue >> 4)
    const bucket = buckets.get(key) ?? { count: 0, red: 0, green: 0, blue: 0 }
    buckets.set(key, bucket)
    bucket.count += 1
    bucket.red += red
    bucket.green += green
    bucket.blue += blue
    if (!best || bucket.count > best.count) best = bucket
  }
  return best
}
