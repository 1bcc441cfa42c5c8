import { cutText } from '@protocol/fields'
import { listSourceLinks, WENDRO_LINK_PATTERN } from '@/elements/wendro/reading/requestLinks'
import { squeezeSpaces, withoutCommand } from '@/elements/wendro/reading/requestWords'

/** The result for a request: the element's name, and the data that the request contains. */
export interface Written {
  name: string
  data: object
}

/** A pattern for any of these phrases as whole words, in any case. */
export const anyOf = (phrases: string, flags = 'i'): RegExp =>
  new RegExp(String.raw`(?<![\p{L}\d])(?:${phrases})(?![\p{L}\d])`, `${flags}u`)

/** Capitalises the first word, unless it has its own spelling, like "iOS". */
export const capitalizeSentence = (words: string): string =>
  words.replace(/^[¿¡]?\p{Ll}(?!\p{Lu})/u, (first) => first.toUpperCase())

const EDGE_MARKS = /^[\s,:;.–—-]+|[\s,:;.–—-]+$/g
const FIRST_JOINTS =
  /^(?:(?:for|about|on|of|with|that|says?|saying|to|called|named|an?|the|our|my|para|sobre|mi|nuestr[oa]|(?:o |a )?(?:meu|minha|noss[oa]))\s+)+/i
const LAST_JOINTS =
  /(?:(?:^|\s)(?:for|at|to|on|of|with|and|from|an?|the|only|just|each|is|por|de|desde|a partir))+$/i

/** A phrase without the marks that were left over at its ends. */
export const tidy = (words: string): string =>
  squeezeSpaces(words)
    .replaceAll(/ ([,.;:!?])/g, '$1')
    .replaceAll(/,+/g, ',')
    .replaceAll(EDGE_MARKS, '')

/** A phrase without the small words that led on to what was cut from its end. */
export const tidyEnd = (words: string): string => tidy(tidy(words).replace(LAST_JOINTS, ''))

/** A phrase without the small words at both its ends. */
export const tidyEnds = (words: string): string => tidyEnd(tidy(words).replace(FIRST_JOINTS, ''))

/**
 * The subject of a request: without the order, the words for the kind of element, and small words
 * at both ends.
 */
export const subjectOf = (request: string, kindWords: RegExp): string =>
  tidyEnds(withoutCommand(request).replaceAll(kindWords, ' '))

/** The words that the host put in quotation marks; empty when there are none. */
export const quotedIn = (request: string): string =>
  (/["“]([^"“”]+)["”]/.exec(request) ?? /(?:^|\s)['‘](.+?)['’](?=$|[\s,.])/.exec(request))?.[1]?.trim() ?? ''

const LINK_PHRASE = new RegExp(
  String.raw`(?:\b(?:(?:that )?(?:link(?:s|ing)?|go(?:es|ing)|point(?:s|ing))(?: to)?|at|on|to|from):? )?(?<!\S)(?:${WENDRO_LINK_PATTERN.source})`,
  'gi',
)

/** The request's first link, and its words without any. */
export const splitLink = (request: string) => ({
  link: listSourceLinks(request)[0] ?? '',
  words: tidy(request.replaceAll(LINK_PHRASE, ', ')),
})

/** The parts of a sentence between commas, dashes and full stops. Numbers stay whole. */
export const clausesOf = (words: string): string[] =>
  words
    .split(/[,;.](?!\d)| [–—-] /)
    .map(tidy)
    .filter(Boolean)

const LONGEST_NAME = 39

/** Words as a library name, cut between two of them when they are too many. */
export const nameOf = (words: string): string =>
  words.length <= LONGEST_NAME ? words : `${tidyEnd(cutText(words, LONGEST_NAME).replace(/\s\S*$/, ''))}…`
