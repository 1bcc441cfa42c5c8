/*
 * Replaces a served build three times in a temporary folder and checks which assets remain. Times
 * are passed in as numbers, so a day goes by without waiting.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { keepAssetsOfOpenPages } from './ensureBuild'

it('keeps for a day what pages of replaced builds still load, however many builds have followed', () => {
  const root = mkdtempSync(join(tmpdir(), 'build-'))
  const build = (name: string, assets: readonly string[], replacedAtMs = {}) => {
    const folder = join(root, name)
    mkdirSync(join(folder, 'assets'), { recursive: true })
    for (const asset of assets) writeFileSync(join(folder, 'assets', asset), '')
    writeFileSync(join(folder, '.stamp.json'), JSON.stringify({ startedAtMs: 0, replacedAtMs }))
    return folder
  }
  const hour = 3_600_000
  let served = build('first', ['poll-1.js', 'shared.js'])
  const listAfter = (name: string, atMs: number) => {
    const next = build(name, [`poll-${name}.js`, 'shared.js'])
    const replacedAtMs = keepAssetsOfOpenPages(served, next, atMs)
    // Writes only the stamp, as the assets are already there. Without it, the next replacement
    // would take every old asset as replaced just then.
    served = build(name, [], replacedAtMs)
    return readdirSync(join(served, 'assets')).toSorted()
  }
  expect(listAfter('2', 500 * hour)).toEqual(['poll-1.js', 'poll-2.js', 'shared.js'])
  expect(listAfter('3', 501 * hour)).toEqual(['poll-1.js', 'poll-2.js', 'poll-3.js', 'shared.js'])
  // `poll-1.js` was replaced at hour 500, 24.5 hours ago, and goes; `poll-2.js`, replaced at 501,
  // is 23.5 hours old and stays.
  expect(listAfter('4', 524.5 * hour)).toEqual(['poll-2.js', 'poll-3.js', 'poll-4.js', 'shared.js'])
  rmSync(root, { recursive: true })
})
