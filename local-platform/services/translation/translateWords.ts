import { readdirSync, readFileSync } from 'node:fs'
import { normalizeCaptionLanguageId } from '@/realtime/speech/languages/captionLanguages'
import { MEETING_PHRASES } from './meetingPhrases'

/** The columns of a phrase. */
const LANGUAGES = ['en', 'es', 'pt-br']
const CATALOGS = new URL('../../../src/locales/', import.meta.url)
const SENTENCE_END = /(?<![.!?…])[.!?…]+$/

const bare = (sentence: string) => sentence.replace(/^[¿¡]/, '').replace(SENTENCE_END, '')
const keyOf = (sentence: string) => bare(sentence).toLowerCase().replaceAll(',', '').replaceAll('’', "'")

function readCatalogs(): string[][] {
  return readdirSync(CATALOGS)
    .filter((name) => name.endsWith('.json'))
    .flatMap((name) => {
      const catalog = JSON.parse(readFileSync(new URL(name, CATALOGS), 'utf8')) as Record<string, string[]>
      return Object.entries(catalog).map(([english, others]) => [english, ...others])
    })
}

let phrases: Map<string, readonly string[]> | undefined

/** Finds a phrase by its wording in any language. Of two with one wording, the later holds. */
function findPhrase(sentence: string): readonly string[] | undefined {
  phrases ??= new Map(
    [...readCatalogs(), ...MEETING_PHRASES].flatMap((row) => row.map((one) => [keyOf(one), row] as const)),
  )
  return phrases.get(keyOf(sentence))
}

/** A sentence of the interface in one of its languages, with its placeholders; one that no catalog holds stays English. */
export const translateText = (sentence: string, target: string): string =>
  findPhrase(sentence)?.[LANGUAGES.indexOf(target.toLowerCase())] ?? sentence

function spanishOpeningOf(end: string): string {
  if (end.includes('?')) return '¿'
  return end.includes('!') ? '¡' : ''
}

function translateSentence(sentence: string, target: string): string | null {
  const known = findPhrase(sentence)?.[LANGUAGES.indexOf(target)]
  if (!known) return null
  const end = SENTENCE_END.exec(sentence)?.[0] ?? ''
  return (target === 'es' ? spanishOpeningOf(end) : '') + bare(known) + end
}

/**
 * There is no translation engine here. Sentences of the interface and some common phrases of
 * meetings are known in English, Spanish and Portuguese. All others are returned with the target
 * language in front: "[es] …".
 */
export function translateWords(text: string, source: string, target: string): string {
  const targetId = normalizeCaptionLanguageId(target) ?? target
  if (normalizeCaptionLanguageId(source) === targetId) return text
  const sentences = text.trim().split(/(?<=[.!?…])\s+/)
  return sentences.map((one) => translateSentence(one, targetId) ?? `[${targetId}] ${one}`).join(' ')
}
