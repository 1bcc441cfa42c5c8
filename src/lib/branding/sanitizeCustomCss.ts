const MAX_LENGTH = 50_000
/** An honest style sheet is clean after one or two rounds; one that still changes after these was made to get through. */
const MAX_ROUNDS = 50

const FORBIDDEN = [
  /@(?:import|charset)\b[^;]*;?/gi,
  /expression\s*\([^)]*\)?/gi,
  // Not the end of "scroll-behavior" and its like, which are harmless and common.
  /(?<![\w-])behavior\s*:[^;}]*;?/gi,
  /-moz-binding\s*:[^;}]*;?/gi,
  /<\/?\s*(?:style|script)\b[^>]*>?/gi,
]

const cleanOnce = (css: string): string => FORBIDDEN.reduce((rest, pattern) => rest.replace(pattern, ''), css)

/** A brand's own style sheet without what could load or run something. What is taken out may join into a new one, so it repeats. */
export function sanitizeCustomCss(value: unknown): string {
  if (typeof value !== 'string') return ''
  let css = value.slice(0, MAX_LENGTH)
  for (let round = 0; round < MAX_ROUNDS; round += 1) {
    const cleaned = cleanOnce(css)
    if (cleaned === css) return css.trim()
    css = cleaned
  }
  return ''
}
