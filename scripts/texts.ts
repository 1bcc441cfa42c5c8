/**
 * `npm run texts` names, area by area, the English sentences that lack a translation or lost a placeholder in it.
 *
 *     npm run texts -- src/stage        only what these folders say
 *     npm run texts -- --add new.json   takes in `{ "English": ["Español", "Português"] }` and sorts the catalogs
 *     npm run texts -- --sort           puts each entry into its area's catalog, in order
 *     npm run texts -- --prune          the same, and drops the entries that nobody says any more
 *     npm run texts -- --check          fails when there is anything to do, unused entries included
 */
import { readdirSync, readFileSync } from 'node:fs'
import { parseArgs } from 'node:util'
import {
  listAreas,
  LOCALES,
  readAllEntries,
  readArea,
  readEntries,
  writeArea,
  type Entries,
} from './texts/areaCatalogs'
import { collectRefusals, collectSentences, collectUntranslated, parseSource } from './texts/collectSentences'

/** Only developers see the kit gallery and the controls for tests, so these stay in English. */
const UNTRANSLATED = /^src\/kit\/|\/controls\/controlRoutes|\/ground\/faults|\.test\./
/** The catalog of sentences that several areas say. */
const COMMON_AREA = 'common'

/** A file's area: its folder in `src`, or the platform. */
function areaOf(file: string): string {
  const [root, folder = '', inner] = file.split('/')
  if (root !== 'src') return 'platform'
  return inner ? folder : 'app'
}

/** Each sentence, with the files that say it. */
const speakers = new Map<string, string[]>()
/** Sentences that a screen shows without asking the translator, each with its file. */
const untranslated: { file: string; sentence: string }[] = []

function readSources(): void {
  for (const [root, collect] of [
    ['src', collectSentences],
    ['local-platform', collectRefusals],
  ] as const) {
    const files = readdirSync(root, { recursive: true, encoding: 'utf8' })
      .map((file) => `${root}/${file.replaceAll('\\', '/')}`)
      .filter((file) => /\.tsx?$/.test(file) && !UNTRANSLATED.test(file))
    for (const file of files) {
      const program = parseSource(file, readFileSync(file, 'utf8'))
      for (const sentence of collect(program)) {
        speakers.set(sentence, [...(speakers.get(sentence) ?? []), file])
      }
      if (root === 'src') {
        untranslated.push(...collectUntranslated(program).map((sentence) => ({ file, sentence })))
      }
    }
  }
}

readSources()

function homeOf(sentence: string): string | undefined {
  const areas = new Set(speakers.get(sentence)?.map(areaOf))
  return areas.size > 1 ? COMMON_AREA : [...areas][0]
}

/**
 * Sorts entries into the catalogs of their areas. Unused entries stay where they are, unless
 * `dropsUnsaid` is set.
 */
function sortCatalogs(added: Entries, dropsUnsaid: boolean): void {
  const sorted = new Map<string, Entries>(listAreas().map((area) => [area, new Map()]))
  const place = (entries: Entries, formerArea: string) => {
    for (const [sentence, translations] of entries) {
      const area = homeOf(sentence) ?? (dropsUnsaid ? undefined : formerArea)
      if (area) sorted.set(area, (sorted.get(area) ?? new Map()).set(sentence, translations))
    }
  }
  for (const area of listAreas()) place(readArea(area), area)
  place(added, COMMON_AREA)
  for (const [area, entries] of sorted) writeArea(area, entries)
}

const placeholdersOf = (sentence: string): string =>
  [...new Set(sentence.match(/\{\w+\}/g))].toSorted().join(' ')

/** Words that exist neither in Spanish nor in Portuguese. */
const ENGLISH_WORDS = /\b(and|are|for|from|is|of|the|this|to|with|you|your)\b/i

function faultOf(sentence: string, translations: readonly string[] = []): string | null {
  if (LOCALES.some((_, column) => !translations[column])) return 'lacks'
  if (translations.includes(sentence) && ENGLISH_WORDS.test(sentence)) return 'has plain English for'
  const isBroken = translations.some((one) => placeholdersOf(one) !== placeholdersOf(sentence))
  return isBroken ? 'has other placeholders in' : null
}

/**
 * Prints what has to be done in these folders, or everywhere. Returns how much that is, with unused
 * entries.
 */
function report(folders: readonly string[]): number {
  const entries = readAllEntries()
  const isAsked = (file: string) => folders.length === 0 || folders.some((folder) => file.startsWith(folder))
  const asked = [...speakers].filter(([, files]) => files.some(isAsked)).map(([sentence]) => sentence)
  const lists = new Map<string, string[]>()
  for (const sentence of asked) {
    const fault = faultOf(sentence, entries.get(sentence))
    const title = `${homeOf(sentence)} ${fault}`
    if (fault) lists.set(title, [...(lists.get(title) ?? []), sentence])
  }
  for (const { file, sentence } of untranslated.filter((one) => isAsked(one.file))) {
    const title = `${file} asks no translator for`
    lists.set(title, [...(lists.get(title) ?? []), sentence])
  }
  for (const [title, sentences] of lists) {
    console.log(`${title} ${sentences.length}:\n${sentences.map((one) => JSON.stringify(one)).join('\n')}\n`)
  }
  const toDo = [...lists.values()].flat().length
  const unsaid = folders.length === 0 ? [...entries.keys()].filter((one) => !speakers.has(one)).length : 0
  console.log(`${asked.length} sentences, ${toDo === 0 ? 'all translated' : `${toDo} to do`}.`)
  if (unsaid > 0) console.log(`Nobody says ${unsaid} of the entries any more: --prune drops them.`)
  return toDo + unsaid
}

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    add: { type: 'string' },
    sort: { type: 'boolean' },
    prune: { type: 'boolean', default: false },
    check: { type: 'boolean' },
  },
})
if (values.add || values.sort || values.prune) {
  const added: Entries = values.add ? readEntries(values.add) : new Map()
  sortCatalogs(added, values.prune)
  console.log(`The catalogs are in order${added.size > 0 ? `, with ${added.size} entries taken in` : ''}.`)
} else if (report(positionals) > 0 && values.check) {
  process.exitCode = 1
}
