import { mkdirSync, mkdtempSync, readdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { keepAssetsOfOpenPages } from './ensureBuild'

it('keeps what pages of the replaced build still load, but nothing of the builds before', () => {
  const root = mkdtempSync(join(tmpdir(), 'build-'))
  const [replaced, next] = ['replaced', 'next'].map((name) => join(root, name)) as [string, string]
  const build = (folder: string, ...assets: string[]) => {
    mkdirSync(join(folder, 'assets'), { recursive: true })
    for (const name of assets) writeFileSync(join(folder, 'assets', name), '')
  }
  build(replaced, 'page-1.js', 'poll-2.js', 'shared.js')
  utimesSync(join(replaced, 'assets', 'page-1.js'), 1_000, 1_000)
  writeFileSync(join(replaced, '.stamp.json'), JSON.stringify({ startedAtMs: 2_000_000 }))
  build(next, 'poll-3.js', 'shared.js')

  keepAssetsOfOpenPages(replaced, next)
  expect(readdirSync(join(next, 'assets')).toSorted()).toEqual(['poll-2.js', 'poll-3.js', 'shared.js'])
  rmSync(root, { recursive: true })
})
