const WENDRO_VARIANTS = ['a', 'b', 'c'] as const

export type WendroVariant = (typeof WENDRO_VARIANTS)[number]

/** Which presentation of the creation screen the address asks for. */
export function getWendroVariant(): WendroVariant {
  if (typeof window === 'undefined') return 'a'
  const query = new URLSearchParams(window.location.search)
  const asked = (query.get('shipItVariant') ?? query.get('streamWendroShipIt') ?? 'a').toLowerCase()
  return WENDRO_VARIANTS.find((variant) => variant === asked) ?? 'a'
}
