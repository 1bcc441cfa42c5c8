/*
 * Reduces the installed library with keepUsedGroups, imports the result from a temporary folder
 * and checks that it is smaller but still resolves conflicts between classes.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { keepUsedGroups } from './usedClassGroups'

it('drops from the library what no source uses, and still tells which classes set the same thing', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'class-groups-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const file = join(folder, 'library.mjs')
  const library = readFileSync('node_modules/tailwind-merge/dist/bundle-mjs.mjs', 'utf8')
  // The source map isn't copied, so the reference to it goes.
  writeFileSync(file, keepUsedGroups(library.replace(/^\/\/# sourceMappingURL.*$/m, '')))
  const { twMerge, getDefaultConfig } = (await import(file)) as typeof import('tailwind-merge')
  const groups = Object.keys(getDefaultConfig().classGroups)
  expect(groups).not.toContain('mask-type')
  expect(groups.length).toBeLessThan(300)
  // `text-lg` replaces `text-sm` but leaves `text-primary` alone, because size and colour belong
  // to different groups.
  expect(twMerge('px-4 text-sm md:w-4 bg-primary', 'p-2 text-lg md:w-8 text-primary')).toBe(
    'bg-primary p-2 text-lg md:w-8 text-primary',
  )
})
