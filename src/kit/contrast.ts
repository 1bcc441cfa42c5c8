type Rgb = readonly [number, number, number]

/** The color a browser paints for any CSS color on a ground, whatever notation it is in. */
function paintedColor(color: string, ground: string): Rgb {
  const canvas = document.createElement('canvas')
  canvas.width = canvas.height = 1
  const context = canvas.getContext('2d', { willReadFrequently: true })
  if (!context) return [0, 0, 0]
  for (const layer of [ground, color]) {
    context.fillStyle = layer
    context.fillRect(0, 0, 1, 1)
  }
  const [red = 0, green = 0, blue = 0] = context.getImageData(0, 0, 1, 1).data
  return [red, green, blue]
}

function luminance(color: Rgb): number {
  const [red, green, blue] = color.map((channel) => {
    const share = channel / 255
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
  }) as unknown as Rgb
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

/** Contrast of two colors, 1 to 21. Text needs 4.5, the edge of a control 3. */
function contrastRatio(one: Rgb, other: Rgb): number {
  const [dark = 0, light = 0] = [luminance(one), luminance(other)].toSorted((a, b) => a - b)
  return (light + 0.05) / (dark + 0.05)
}

/** Contrast of an element's text with the first solid ground behind it. */
export function measuredContrast(element: HTMLElement): number {
  const grounds: string[] = []
  for (let box: HTMLElement | null = element; box; box = box.parentElement)
    grounds.unshift(getComputedStyle(box).backgroundColor)
  const ground = grounds.reduce(
    (below, above) => `rgb(${paintedColor(above, below).join(' ')})`,
    'rgb(255 255 255)',
  )
  return contrastRatio(paintedColor(getComputedStyle(element).color, ground), paintedColor(ground, ground))
}
