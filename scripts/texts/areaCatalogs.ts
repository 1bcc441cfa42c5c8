import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/** The languages besides English, in the order in which an entry lists its translations. */
export const LOCALES = ['es', 'pt-BR'] as const

/** English sentence → its translations. */
export type Entries = Map<string, readonly string[]>

const FOLDER = 'src/locales'
const fileOf = (area: string) => join(FOLDER, `${area}.json`)

/** Reads a file of entries: `{ "English": ["Español", "Português"] }`. */
export const readEntries = (file: string): Entries =>
  new Map(Object.entries(JSON.parse(readFileSync(file, 'utf8')) as Record<string, string[]>))

/** The areas that have a catalog. */
export const listAreas = (): string[] =>
  readdirSync(FOLDER)
    .filter((file) => file.endsWith('.json'))
    .map((file) => file.slice(0, -'.json'.length))

/** The entries of all areas together. */
export const readAllEntries = (): Entries =>
  new Map(listAreas().flatMap((area) => [...readEntries(fileOf(area))]))

/** Writes an area's catalog sorted, an entry on each line, so that two people's additions never collide. */
export function writeArea(area: string, entries: Entries): void {
  const file = fileOf(area)
  if (entries.size === 0) return rmSync(file, { force: true })
  const quote = (sentence: string) => JSON.stringify(sentence)
  const lines = [...entries]
    .toSorted(([one], [other]) => (one < other ? -1 : 1))
    .map(([sentence, translations]) => `  ${quote(sentence)}: [${translations.map(quote).join(', ')}]`)
  const content = `{\n${lines.join(',\n')}\n}\n`
  if (!existsSync(file) || readFileSync(file, 'utf8') !== content) writeFileSync(file, content)
}

/** The entries of one area. */
export const readArea = (area: string): Entries => readEntries(fileOf(area))
