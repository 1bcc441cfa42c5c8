/**
 * `npm run texts` says which English sentences the Spanish and Portuguese catalogs lack, which entries
 * nobody uses any more and which translations lost a placeholder. With `--check` it fails when something is missing.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { collectRefusals, collectSentences } from './collectSentences'

const LOCALES = ['es', 'pt-BR']

function collectFrom(folder: string, skipped: RegExp, collect: typeof collectSentences): string[] {
  return readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((file) => /\.tsx?$/.test(file) && !file.includes('.test.') && !skipped.test(file))
    .flatMap((file) => collect(file, readFileSync(`${folder}/${file}`, 'utf8')))
}

/** What only builders see, the kit gallery and the controls for tests, stays English. */
const collectAll = (): Set<string> =>
  new Set([
    ...collectFrom('src', /^kit\//, collectSentences),
    ...collectFrom('local-platform', /\/controls\/|faults/, collectRefusals),
  ])

const placeholdersOf = (sentence: string): string =>
  [...new Set(sentence.match(/\{\w+\}/g))].toSorted().join(' ')

function report(title: string, sentences: string[]): void {
  if (sentences.length === 0) return
  console.log(`\n${title}: ${sentences.length}`)
  for (const sentence of sentences) console.log(`  ${JSON.stringify(sentence)}`)
}

function checkCatalog(locale: string, sentences: Set<string>): number {
  const catalog = JSON.parse(readFileSync(`src/locales/${locale}.json`, 'utf8')) as Record<string, string>
  const missing = [...sentences].filter((sentence) => !catalog[sentence])
  const broken = Object.entries(catalog)
    .filter(([sentence, translation]) => placeholdersOf(sentence) !== placeholdersOf(translation))
    .map(([sentence]) => sentence)
  report(`${locale} lacks`, missing)
  report(`${locale} has other placeholders in`, broken)
  report(
    `${locale} has, but nobody says`,
    Object.keys(catalog).filter((sentence) => !sentences.has(sentence)),
  )
  return missing.length + broken.length
}

const sentences = collectAll()
const problemCount = LOCALES.reduce((count, locale) => count + checkCatalog(locale, sentences), 0)
console.log(
  `\n${sentences.size} sentences, ${problemCount === 0 ? 'all translated' : `${problemCount} to do`}.`,
)
if (process.argv.includes('--check') && problemCount > 0) process.exitCode = 1
