import { largestFirst } from './largestFirst'

interface MemoryRules<Holder> {
  /** For all holders together. */
  most: number
  addressOf: (holder: Holder) => string | undefined
  /** Frees what a holder needs. */
  end: (holder: Holder) => void
}

/**
 * Limits what is in memory for many holders, such as connections. If it is too much, some are ended at
 * the address that needs the most.
 */
export function limitMemory<Holder>({ most, addressOf, end }: MemoryRules<Holder>) {
  const sizes = new Map<Holder, number>()
  let sum = 0
  const leave = (holder: Holder) => {
    sum -= sizes.get(holder) ?? 0
    sizes.delete(holder)
  }
  return {
    enter: (holder: Holder) => void sizes.set(holder, 0),
    leave,
    /** Notes that a holder needs more, or less if the size is negative. */
    add(holder: Holder, size: number) {
      const before = sizes.get(holder)
      if (before === undefined) return
      sizes.set(holder, before + size)
      sum += size
      if (sum <= most) return
      for (const largest of largestFirst(sizes, addressOf)) {
        if (sum <= most) return
        leave(largest)
        end(largest)
      }
    },
  }
}
