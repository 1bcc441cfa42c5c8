const BLACK = /^#?000(000)?(ff)?$|black/i

const resolved = new Map<string, string | null>()

function askCanvas(value: string): string | null {
  const pen = document.createElement('canvas').getContext('2d')
  if (!pen) return null
  // A canvas ignores a value that is not a color, and keeps the one before.
  pen.fillStyle = '#000'
  pen.fillStyle = value
  return pen.fillStyle === '#000000' && !BLACK.test(value) ? null : pen.fillStyle
}

/** A typed color as "#rrggbb" or "rgba(…)"; null if it is not a color. */
export function resolveCssColor(value: string): string | null {
  if (typeof document === 'undefined') return null
  if (!resolved.has(value)) resolved.set(value, askCanvas(value))
  return resolved.get(value) ?? null
}
