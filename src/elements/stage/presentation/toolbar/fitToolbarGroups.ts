/** The width that a row leaves free: twice its padding, which is smaller beside a More button. */
const TOOLBAR_ROW_RESERVE_PX = 32
const TOOLBAR_MORE_RESERVE_PX = 16
const TOOLBAR_FIT_TOLERANCE_PX = 0.5

export interface ToolbarShape {
  order: readonly string[]
  /** The most important group first. */
  priority: readonly string[]
  /** Groups that vanish when space is short, rather than going into the menu. */
  dropOnly?: readonly string[]
  hasCompactEnd?: boolean
}

/** Whether these groups fit, with the More button or without. */
export type ToolbarFits = (keys: readonly string[], withMore: boolean) => boolean

const fullKey = (key: string) => (key === 'endCompact' ? 'end' : key)

/** Next to "nav", "end" could be hit by mistake. So it only comes with a group between them. */
function candidatesFor(key: string, { order, priority, hasCompactEnd }: ToolbarShape): string[][] {
  if (key !== 'end') return [[key]]
  const [nav, end] = [order.indexOf('nav'), order.indexOf('end')]
  const between = nav < 0 ? [] : order.slice(Math.min(nav, end) + 1, Math.max(nav, end))
  const partner = priority.find((other) => between.includes(other))
  if (!partner) return []
  return hasCompactEnd
    ? [
        [partner, 'end'],
        [partner, 'endCompact'],
      ]
    : [[partner, 'end']]
}

/** The groups that a toolbar shows; the others go into its menu. */
export function fitToolbarGroups({ fits, ...shape }: ToolbarShape & { fits: ToolbarFits }) {
  const { order, priority, dropOnly = [] } = shape
  const withoutMenu = [order, order.filter((key) => !dropOnly.includes(key))].find((keys) =>
    fits(keys, false),
  )
  if (withoutMenu) return { keys: withoutMenu, compactEnd: false }

  const inOrder = (keys: readonly string[]) =>
    [...new Set(keys)].sort((one, other) => order.indexOf(fullKey(one)) - order.indexOf(fullKey(other)))
  let kept = priority.slice(0, 1)
  for (const key of priority) {
    if (kept.includes(key)) continue
    const grown = candidatesFor(key, shape).map((added) => inOrder([...kept, ...added]))
    const fitting = grown.find((keys) => fits(keys, true))
    if (!fitting) break
    kept = fitting
  }
  return { keys: kept.map(fullKey), compactEnd: kept.includes('endCompact') }
}

/** Adds "more" at the end. In a column it goes before the end group, which stays last. */
export function insertMoreSlot(keys: readonly string[], beforeEnd: boolean): string[] {
  const end = beforeEnd ? keys.findIndex((key) => fullKey(key) === 'end') : -1
  return end < 0 ? [...keys, 'more'] : keys.toSpliced(end, 0, 'more')
}

interface Size {
  width: number
  height: number
}

export interface ToolbarMeasures {
  /** The room inside the toolbar's borders. */
  space: Size
  columnGap: number
  rowGap: number
  sizeOf: (key: string) => Size
}

export const fitsInRow =
  ({ space, columnGap, sizeOf }: ToolbarMeasures, hasDividers: boolean): ToolbarFits =>
  (keys, withMore) => {
    const slots = withMore ? insertMoreSlot(keys, false) : keys
    const separator = hasDividers ? sizeOf('divider').width + 2 * columnGap : columnGap
    const width = slots.reduce((sum, key) => sum + sizeOf(key).width + separator, -separator)
    const reserve = withMore ? TOOLBAR_MORE_RESERVE_PX : TOOLBAR_ROW_RESERVE_PX
    return width <= space.width - reserve + TOOLBAR_FIT_TOLERANCE_PX
  }

export const fitsInColumn =
  ({ space, columnGap, rowGap, sizeOf }: ToolbarMeasures): ToolbarFits =>
  (keys, withMore) => {
    const widest = space.width - TOOLBAR_MORE_RESERVE_PX + TOOLBAR_FIT_TOLERANCE_PX
    const lines: Size[] = []
    for (const { width, height } of (withMore ? insertMoreSlot(keys, true) : keys).map(sizeOf)) {
      const line = lines.at(-1)
      if (line && line.width + columnGap + width <= widest)
        Object.assign(line, { width: line.width + columnGap + width, height: Math.max(line.height, height) })
      else lines.push({ width, height })
    }
    const height = lines.reduce((sum, line) => sum + line.height + rowGap, -rowGap)
    return height <= space.height + TOOLBAR_FIT_TOLERANCE_PX
  }
