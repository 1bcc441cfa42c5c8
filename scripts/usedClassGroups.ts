import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { createTailwindMerge, getDefaultConfig } from 'tailwind-merge'
import type { Plugin } from 'vite'

const config = getDefaultConfig()
type Groups = ReturnType<Parameters<typeof createTailwindMerge>[0]>['classGroups']

/**
 * Returns a test for classes of these groups. Only such classes are removed when they occur twice.
 */
function classTest(classGroups: Groups): (word: string) => boolean {
  const merge = createTailwindMerge(() => ({ ...config, cacheSize: 0, classGroups }))
  return (word) => merge(`${word} ${word}`) === word
}

/**
 * Every class in the sources. Like the style sheet's compiler, this treats any matching word as a
 * class.
 */
function listClasses(): string[] {
  const words = new Set<string>()
  for (const file of readdirSync('src', { recursive: true, encoding: 'utf8' }))
    if (/\.tsx?$/.test(file))
      for (const [word] of readFileSync(join('src', file), 'utf8').matchAll(/[^\s'"`]+/g)) words.add(word)
  const isArbitrary = classTest({})
  return [...words].filter(classTest(config.classGroups)).filter((word) => !isArbitrary(word))
}

function listUsedGroups(): Set<string> {
  const classes = listClasses()
  const groups = Object.entries(config.classGroups).filter(([name, group]) =>
    classes.some(classTest({ [name]: group })),
  )
  return new Set(groups.map(([name]) => name))
}

/** The groups in the library's source code: one property each, indented by six blanks. */
const GROUP = /^ {6}'?([\w-]+)'?: \[(?:.*\],|[^]*?^ {6}\S*\],)$/gm
const GROUPS = /^ {4}classGroups: \{$[^]*?^ {4}\},$/m

export function keepUsedGroups(library: string): string {
  const used = listUsedGroups()
  return library
    .replace(GROUPS, (groups) =>
      groups.replace(GROUP, (group, name: string) => (used.has(name) ? group : '')),
    )
    .replaceAll(' = fromTheme(', ' = /* @__PURE__ */ fromTheme(')
}

/**
 * To join class names, one must know which of them set the same property. The library knows all
 * that exist. Half of them aren't used in our sources, so they are removed from every first load.
 */
export const usedClassGroups = (): Plugin => ({
  name: 'halvo-used-class-groups',
  apply: 'build',
  transform: {
    filter: { id: /\/tailwind-merge\/dist\/bundle-mjs\.mjs$/ },
    handler: keepUsedGroups,
  },
})
