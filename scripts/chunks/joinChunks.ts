/**
 * A file of the build as the bundler would create it: one for each group of lazy parts that share
 * code.
 */
export interface Chunk {
  fileName: string
  name: string
  /** Its modules with the bytes that are left of each. */
  modules: Record<string, number>
  imports: string[]
  /**
   * Something that can be loaded on its own: the application, a page, or a part that is loaded
   * later.
   */
  startsAs?: 'application' | 'page' | 'part'
}

/** The name of files that several parts and pages share. */
export const SHARED = 'shared'

/** The cost of each additional file for a phone, expressed in bytes of source code. */
const FILE_BYTES = 4_000
/** People wait for a page; a part is mostly loaded ahead. */
const PAGE_WEIGHT = 10
/** No page loads a larger piece only because others need it. */
const MAX_IN_VAIN = 5_000

interface Group {
  name: string
  modules: string[]
  bytes: number
  imports: Set<Group>
  /** A bit for each part and page that loads the group; pages fill the first words. */
  loadedBy: Uint32Array
  weight: number
}

function countBits(word: number): number {
  let bits = word - ((word >>> 1) & 0x55555555)
  bits = (bits & 0x33333333) + ((bits >>> 2) & 0x33333333)
  return Math.imul((bits + (bits >>> 4)) & 0x0f0f0f0f, 0x01010101) >>> 24
}

/**
 * Combines small shared files if the saved requests are worth more than the code that is loaded
 * unnecessarily.
 */
class Joining {
  readonly #pageWords: number
  readonly #groups: readonly Group[]
  readonly #shared: Set<Group>
  readonly #best = new Map<Group, { gain: number; other?: Group }>()
  readonly #apart = new Map<Group, Set<Group>>()

  constructor(pageWords: number, groups: readonly Group[], shared: readonly Group[]) {
    this.#pageWords = pageWords
    this.#groups = groups
    this.#shared = new Set(shared)
    for (const group of shared) group.weight = this.#weigh(group.loadedBy)
    for (const group of shared) this.#findBest(group)
  }

  run(): Group[] {
    for (;;) {
      let top: { group?: Group; gain: number; other?: Group } = { gain: 0 }
      for (const [group, best] of this.#best) if (best.gain > top.gain) top = { group, ...best }
      const { group, other, gain } = top
      if (!group || !other) return [...this.#shared]
      const isKnot = reachesAround(group, other) || reachesAround(other, group)
      if (isKnot || this.#costOfImports(group, other) >= gain) this.#keepApart(group, other)
      else this.#join(group, other)
    }
  }

  #weigh(words: Uint32Array, others: Uint32Array = words): number {
    let weight = 0
    for (let at = 0; at < words.length; at += 1)
      weight += countBits(words[at]! & others[at]!) * (at < this.#pageWords ? PAGE_WEIGHT : 1)
    return weight
  }

  /** Whether some page needs the one without the other. */
  #isLoadedWithout(one: Group, other: Group): boolean {
    return one.loadedBy
      .subarray(0, this.#pageWords)
      .some((word, index) => (word & ~other.loadedBy[index]!) !== 0)
  }

  #gain(one: Group, other: Group): number {
    if (other.bytes > MAX_IN_VAIN && this.#isLoadedWithout(one, other)) return 0
    if (one.bytes > MAX_IN_VAIN && this.#isLoadedWithout(other, one)) return 0
    const together = this.#weigh(one.loadedBy, other.loadedBy)
    return (
      FILE_BYTES * together - other.bytes * (one.weight - together) - one.bytes * (other.weight - together)
    )
  }

  /**
   * If the two are combined, everybody who needs one of them also loads the imports of the other.
   */
  #costOfImports(one: Group, other: Group): number {
    const loadedBy = one.loadedBy.map((word, index) => word | other.loadedBy[index]!)
    const weight = this.#weigh(loadedBy)
    let cost = 0
    for (const needed of importsOf(one, other)) {
      const isLarge = needed.bytes > MAX_IN_VAIN
      if (isLarge && this.#isLoadedWithout({ ...one, loadedBy }, needed)) return Infinity
      cost += needed.bytes * (weight - this.#weigh(loadedBy, needed.loadedBy))
    }
    return cost
  }

  #findBest(group: Group): void {
    const best: { gain: number; other?: Group } = { gain: 0 }
    for (const other of this.#shared) {
      if (other === group || this.#apart.get(group)?.has(other)) continue
      const gain = this.#gain(group, other)
      if (gain > best.gain) Object.assign(best, { gain, other })
    }
    this.#best.set(group, best)
  }

  #keepApart(one: Group, other: Group): void {
    for (const [group, without] of [[one, other] as const, [other, one] as const]) {
      this.#apart.set(group, (this.#apart.get(group) ?? new Set()).add(without))
      this.#findBest(group)
    }
  }

  #join(group: Group, other: Group): void {
    group.modules.push(...other.modules)
    group.bytes += other.bytes
    for (const loaded of [group, ...importsOf(group, other)]) {
      for (const { loadedBy } of [group, other])
        loadedBy.forEach((word, index) => (loaded.loadedBy[index]! |= word))
      loaded.weight = this.#weigh(loaded.loadedBy)
    }
    for (const imported of other.imports) group.imports.add(imported)
    group.imports.delete(group)
    group.imports.delete(other)
    this.#shared.delete(other)
    this.#best.delete(other)
    for (const one of this.#groups) if (one.imports.delete(other) && one !== group) one.imports.add(group)
    this.#findBest(group)
    for (const one of this.#shared) {
      if (one === group) continue
      const best = this.#best.get(one)
      if (best?.other === group || best?.other === other) this.#findBest(one)
      else if (best && !this.#apart.get(one)?.has(group)) {
        const gain = this.#gain(one, group)
        if (gain > best.gain) this.#best.set(one, { gain, other: group })
      }
    }
  }
}

/** All that two groups need besides each other. */
function importsOf(one: Group, other: Group): Set<Group> {
  const needed = new Set([one, other])
  for (const group of needed) for (const imported of group.imports) needed.add(imported)
  needed.delete(one)
  needed.delete(other)
  return needed
}

/**
 * Whether one group needs the other through a third one. Combining them would create a circular
 * import.
 */
function reachesAround(from: Group, to: Group): boolean {
  const waiting = [...from.imports].filter((group) => group !== to)
  const seen = new Set(waiting)
  for (const group of waiting) {
    if (group === to) return true
    for (const next of group.imports) {
      if (seen.has(next)) continue
      seen.add(next)
      waiting.push(next)
    }
  }
  return false
}

/**
 * Decides for each module which file it belongs to. Code that a page loads now stays together in
 * few files.
 */
export function joinChunks(chunks: readonly Chunk[]): Map<string, string> {
  const byFile = new Map(chunks.map((chunk) => [chunk.fileName, chunk]))
  const pages = chunks.filter(({ startsAs }) => startsAs === 'page')
  const parts = chunks.filter(({ startsAs }) => startsAs === 'part')
  const pageWords = Math.ceil(pages.length / 32)
  const wordCount = pageWords + Math.ceil(parts.length / 32)
  const groups = new Map<Chunk, Group>()
  for (const chunk of chunks)
    groups.set(chunk, {
      name: chunk.name,
      modules: Object.keys(chunk.modules),
      bytes: Object.values(chunk.modules).reduce((sum, bytes) => sum + bytes, 0),
      imports: new Set(),
      loadedBy: new Uint32Array(wordCount),
      weight: 0,
    })
  const chunksNeededBy = (chunk: Chunk) => chunk.imports.flatMap((file) => byFile.get(file) ?? [])
  for (const [chunk, group] of groups)
    for (const imported of chunksNeededBy(chunk)) group.imports.add(groups.get(imported)!)

  const markLoaded = (start: Chunk, bit: number) => {
    const waiting = new Set([start])
    for (const chunk of waiting) {
      groups.get(chunk)!.loadedBy[bit >>> 5]! |= 1 << (bit & 31)
      for (const imported of chunksNeededBy(chunk)) waiting.add(imported)
    }
  }
  pages.forEach((page, index) => markLoaded(page, index))
  parts.forEach((part, index) => markLoaded(part, pageWords * 32 + index))

  const all = [...groups.values()]
  const shared = [...groups].filter(([{ startsAs }]) => !startsAs).map(([, group]) => group)
  const joined = new Joining(pageWords, all, shared).run()
  for (const group of joined) group.name = SHARED
  return nameFiles([...all.filter((group) => !shared.includes(group)), ...joined])
}

/** Two files of one name would become one. */
function nameFiles(groups: readonly Group[]): Map<string, string> {
  const fileOf = new Map<string, string>()
  const taken = new Map<string, number>()
  for (const { name, modules } of groups) {
    const count = taken.get(name) ?? 0
    taken.set(name, count + 1)
    for (const module of modules) fileOf.set(module, count === 0 ? name : `${name}.${count}`)
  }
  return fileOf
}
