import { cutText, listOf, recordOf, textOf } from '@protocol/fields'
import { mediaKindFromUrl } from '@/elements/wendro/reading/requestLinks'
import { squeezeSpaces } from '@/elements/wendro/reading/requestWords'
import type { ModelRequest, ModelRule } from '../answerModelRequest'
import { chooseKind } from './chooseKind'
import { nameOf, type Written } from './phrases'
import { writeCta, writeTalkingPoint } from './writeAnnouncements'
import { writeLeadForm } from './writeLeadForm'
import { writePoll } from './writePoll'
import { writeAuction, writeCheckout, writeContract, writeShowcase } from './writeSales'

/** The kinds whose content is written here. Pages build all others from the request themselves. */
const WRITERS = new Map<string, (request: string) => Written>([
  ['cta', writeCta],
  ['talking_point', writeTalkingPoint],
  ['poll', writePoll],
  ['lead_capture', writeLeadForm],
  ['product_showcase', writeShowcase],
  ['checkout', writeCheckout],
  ['auction', writeAuction],
  ['contract', writeContract],
])

/**
 * Long enough for a sentence. Longer texts could keep the regular expressions busy for too long.
 */
const LONGEST_READ = 600
const REQUEST_MARK = 'USER REQUEST:\n"'

function requestIn(prompt: string): string {
  const start = prompt.indexOf(REQUEST_MARK) + REQUEST_MARK.length
  const end = prompt.lastIndexOf('"\n\n', prompt.lastIndexOf('\nAVAILABLE ELEMENT TYPES'))
  const request = cutText(prompt.slice(start, end), LONGEST_READ)
  // Lines are the items of a list.
  return squeezeSpaces(
    request.replaceAll(/(?<![?:,.\s])[ \t]*\n\s*(?:[-*•] )?/g, ', ').replaceAll(/\n[-*•] /g, ' '),
  )
}

const linksIn = (prompt: string) =>
  [...prompt.slice(prompt.lastIndexOf('\nSOURCE LINKS')).matchAll(/^\[\d+\] (\S+)$/gm)].map(
    ([, link = '']) => link,
  )

/** A script only mentions its links. Media take the link of a file before that of a page. */
function sourceIndexOf(kind: string, links: readonly string[]): number {
  if (kind === 'prompter' || links.length === 0) return -1
  return kind === 'qr_code' || kind === 'web_overlay' ? 0 : Math.max(0, links.findIndex(mediaKindFromUrl))
}

function answer({ prompt, fields, schema }: ModelRequest) {
  const request = requestIn(prompt)
  const candidates = listOf(recordOf(recordOf(schema.properties).type).enum).map(textOf)
  const type = chooseKind(request, candidates)
  const choice = { type, source_url_index: sourceIndexOf(type, linksIn(prompt)) }
  if (!fields.includes('data')) return choice
  const written = WRITERS.get(type)?.(request) ?? { name: nameOf(request), data: {} }
  return { ...choice, ...written, reasoning: 'Chosen and written by rules from the words of the request.' }
}

/**
 * Replaces the language model when a host describes an element. It never invents prices, links or
 * claims.
 */
export const WENDRO_MODEL_RULE: ModelRule = { fields: ['type', 'source_url_index'], answer }
