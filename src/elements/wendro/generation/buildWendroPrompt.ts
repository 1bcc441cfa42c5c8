import type { ElementKind } from '@/lib/elements/elementKinds'
import { kitColor, kitFont, WENDRO_DEFAULT_PALETTE } from '../builders/brandColors'
import { findWendroCategory, WENDRO_TYPE_DESCRIPTIONS } from '../catalog/wendroTypes'
import type { WendroContext } from '../wendroRequest'

const ROLE =
  'You are Stream Wendro. A livestream host is creating an element during a meeting from two inputs: an element type, and a prompt, URL or file.'

const RULES = [
  'Return exactly one element.',
  'Never switch a type that the user selected.',
  [
    'Write useful, copy-ready content grounded in the request.',
    'Keep supplied product names, prices and details; a product without brand or model keeps its supplied generic name.',
    'Never invent a brand, model, specification, benefit, discount, testimonial or other factual claim.',
    "Sales item descriptions (product_showcase products' description and shortDescription, checkout products' description, auction item description) take only descriptive copy that the host supplied, word for word; otherwise use empty strings.",
    'A generic product category supplies no physical features or benefits.',
    'Never invent URLs; leave unspecified link fields empty.',
    'You may write neutral headings, calls to action and poll choices.',
    'Never leave placeholder text such as "Your text here".',
  ].join(' '),
  'Match the brand kit colors when relevant and keep contrast readable.',
  '"name" is the host library label; keep it under 40 characters.',
  'For timers, convert natural language to durationSeconds.',
  'For polls, derive 2 to 4 plausible options from the prompt.',
  'For lead capture, return a nested formConfig object that the renderer can use.',
  'For contracts, return either concise content text or, when a file is expected, a clear title.',
  [
    'In the Show category, ordinary host speech is a prompter script, kept word for word.',
    'Incidental words such as clip, theme, music or slides, and a link inside that speech, are not requests for media.',
    'An actual request to play or add media chooses its matching media type even when its source URL is missing, so that the native editor can ask for it.',
    'Never invent a source URL.',
  ].join(' '),
  'Choose by the meaning of the complete request, not by the first matching word: an auction for a product is an auction, asking viewers which feature they want is a poll, and booking a product demo is lead capture.',
]

function selectionLine(intent: string | null, candidates: readonly ElementKind[], explicitType: string) {
  if (explicitType) return `The user selected element type "${explicitType}". Return that exact type.`
  if (!intent) return 'No intent selected. Pick the best element type from the available list.'
  const label = findWendroCategory(intent)?.label ?? intent
  return `The user selected category "${label}". Choose a type only from that category: ${candidates.join(', ')}. Use their prompt as the content. Do not switch categories.`
}

function brandLine(kit: unknown): string {
  const { primary, accent } = WENDRO_DEFAULT_PALETTE
  if (!kit)
    return `No brand kit. Use tasteful defaults (${primary} primary, ${accent} accent, white text on dark).`
  const colors = (['primary', 'secondary', 'accent'] as const).map(
    (name) => `${name} ${kitColor(kit, name) || 'n/a'}`,
  )
  return `Brand Kit colors: ${colors.join(', ')}. Font: ${kitFont(kit) || 'system'}.`
}

/** What the model is told about a request, the kinds it may choose from and the room. */
export function buildWendroPrompt(
  request: string,
  { brandKit, streamTopic, activeTypes = [] }: WendroContext,
  intent: string | null,
  candidates: readonly ElementKind[],
  explicitType = '',
): string {
  const sections = [
    [ROLE],
    ['USER REQUEST:', `"${request}"`],
    [selectionLine(intent, candidates, explicitType)],
    [
      'AVAILABLE ELEMENT TYPES (pick exactly ONE):',
      ...candidates.map((kind) => `- ${kind}: ${WENDRO_TYPE_DESCRIPTIONS[kind]}`),
    ],
    [
      'CONTEXT:',
      `- ${brandLine(brandKit)}`,
      `- Stream topic: ${streamTopic || 'general'}`,
      `- Already on screen: ${activeTypes.join(', ') || 'nothing'}`,
    ],
    ['RULES:', ...RULES.map((rule, index) => `${index + 1}. ${rule}`)],
    ['Respond with JSON matching the schema exactly.'],
  ]
  return sections.map((lines) => lines.join('\n')).join('\n\n')
}

/** The end of the prompt. The model names a link by its number, so that it cannot make one up. */
export function describeSourceLinks(links: readonly string[], isClassificationOnly: boolean): string {
  const lines = [
    "SOURCE LINKS (use an index only when that link is the requested element's own source, never for a referral link mentioned in a script):",
    ...(links.length > 0 ? links.map((link, index) => `[${index}] ${link}`) : ['None']),
    'Return source_url_index=-1 when no source link was supplied for the element. Never treat a dotted word, such as the name of a technology, as a media source.',
  ]
  if (isClassificationOnly)
    lines.push(
      '\nCLASSIFICATION ONLY: return only type and source_url_index. Return no name, data, content or script; the native editor keeps the whole script.',
    )
  return lines.join('\n')
}
