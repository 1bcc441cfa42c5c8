/*
 * Feeds `joinChunks` small made-up import graphs and counts the distinct files that the chosen
 * modules end up in, so 1 means joined.
 */
import { expect, it } from 'vitest'
import { joinChunks, type Chunk } from './joinChunks'

const chunk = (
  fileName: string,
  bytes: number,
  imports: string[] = [],
  startsAs?: Chunk['startsAs'],
): Chunk => ({
  fileName,
  name: fileName,
  modules: { [`${fileName}.ts`]: bytes },
  imports,
  startsAs,
})
const filesOf = (chunks: Chunk[]) => {
  const plan = joinChunks(chunks)
  return (...modules: string[]) => new Set(modules.map((module) => plan.get(`${module}.ts`))).size
}

it('joins small pieces that the same pages load, but no piece that a page would load in vain', () => {
  const filesFor = filesOf([
    chunk('main', 90_000, [], 'application'),
    chunk('home', 900, ['icon', 'button', 'chart'], 'page'),
    chunk('list', 900, ['icon', 'button'], 'page'),
    chunk('door', 900, ['button'], 'page'),
    chunk('icon', 300),
    chunk('button', 300),
    chunk('chart', 50_000),
  ])
  // `home` and `list` load both, at weight 10 each: 4,000 × 20 saved, less 300 × 10 because `door`
  // loads `icon` in vain, gains 77,000.
  expect(filesFor('icon', 'button')).toBe(1)
  expect(filesFor('button', 'chart')).toBe(2)
  expect(filesFor('main', 'home', 'list', 'door')).toBe(4)
})

it('counts what a joined piece imports', () => {
  const filesFor = filesOf([
    chunk('home', 900, ['one'], 'page'),
    chunk('list', 900, ['one', 'two'], 'page'),
    chunk('more', 900, ['one', 'two'], 'page'),
    chunk('one', 100),
    chunk('two', 100, ['large']),
    chunk('large', 60_000),
  ])
  // `two` joins `large` first, for 80,000 against 79,000 with `one`. That piece exceeds 5,000
  // bytes and `home` needs `one` without it, so `one` stays apart.
  expect(filesFor('one', 'two')).toBe(2)
})
