import type { ElementKind } from '@/lib/elements/elementKinds'
import { getWendroTypeEntry } from '../catalog/wendroTypeCatalog'
import { squeezeSpaces, titleCaseWords, withoutCommand } from '../reading/requestWords'

export const LONGEST_NAME = 40
const KEPT_OF_A_LONG_NAME = 37
const KIND_WORDS =
  /\b(?:cta|poll|timer|countdown|contract|checkout|auction|browser|qr|qrcode|video|audio|slides?)\b:?/gi
/** The word that stays when the kind is cut out: "of 5 minutes" from "timer of 5 minutes". */
const LEFT_OF_THE_KIND = /^\s*(?:of|for|with)\s+/i

function shorten(name: string): string {
  const letters = Array.from(name)
  if (letters.length <= LONGEST_NAME) return name
  const cut = letters.slice(0, KEPT_OF_A_LONG_NAME).join('')
  const endsInWord = letters[KEPT_OF_A_LONG_NAME] !== ' ' && cut.includes(' ')
  return `${(endsInWord ? cut.slice(0, cut.lastIndexOf(' ')) : cut).replace(/[,;:.\s]+$/, '')}…`
}

/** The library name of an element that is built from a request: its words, less links and the kind's own. */
export function deriveWendroElementName(request: string, kind: ElementKind): string {
  const isScript = kind === 'prompter'
  const words = (isScript ? request : withoutCommand(request))
    .replaceAll(/https?:\/\/\S+/gi, '')
    .replaceAll(KIND_WORDS, '')
  const name = isScript
    ? squeezeSpaces(words)
    : titleCaseWords(words.replace(LEFT_OF_THE_KIND, '')).replace(/ ?[,;:]$/, '')
  return name ? shorten(name) : `New ${getWendroTypeEntry(kind)?.label}`
}
