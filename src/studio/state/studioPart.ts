import type { Studio } from './Studio'

/**
 * Gives a feature state of its own that lasts as long as the page, without a member in `Studio`. The part is made
 * when it is first asked for.
 *
 *     export const handsOf = studioPart((studio) => new Hands(studio))
 *     const { lowerAll } = handsOf(useStudio())
 */
export function studioPart<Part extends object>(create: (studio: Studio) => Part): (studio: Studio) => Part {
  const parts = new WeakMap<Studio, Part>()
  return (studio) => {
    const part = parts.get(studio) ?? create(studio)
    parts.set(studio, part)
    return part
  }
}
