import { parseSync } from 'vite'
import { formatConfirmTitle } from '../../src/lib/dialogs/confirmTitle'

/** Calls whose first argument is a sentence for the catalogs. */
const TRANSLATING_CALLS = new Set(['t', 'text', 'translate', 'translateForLocale'])

/**
 * Functions with which the local platform refuses something or writes staff's log, and which of
 * their arguments pages show.
 */
const REFUSING_CALLS = new Map([
  ['aboutUser', 1],
  ['auditNoteOn', 3],
  ['Refusal', 1],
  ['Denied', 1],
  ['badRequest', 0],
  ['forbidden', 0],
  ['notFound', 0],
  ['conflict', 0],
  ['tooManyTries', 1],
  ['countTry', 2],
  ['needText', 1],
  ['doorRefusal', 1],
  ['refuseField', 1],
])

/** Calls and components that translate the texts of their record themselves. */
const ASKING_NAMES = new Set(['confirmDialog', 'askText', 'SafetyCheckDialog'])
const ASKING_FIELDS = new Set([
  'title',
  'description',
  'badge',
  'confirmLabel',
  'cancelLabel',
  'label',
  'placeholder',
])

/** Marks a value that is only known when the page runs, such as the name of a folder. */
const UNKNOWN = '\u0000'

interface SyntaxNode {
  type: string
  [field: string]: unknown
}

/** A source file as the collectors below take it. */
export const parseSource = (fileName: string, source: string): SyntaxNode =>
  parseSync(fileName, source).program as unknown as SyntaxNode

const isNode = (value: unknown): value is SyntaxNode =>
  typeof value === 'object' && value !== null && typeof (value as SyntaxNode).type === 'string'

const nodesIn = (value: unknown): SyntaxNode[] =>
  (Array.isArray(value) ? value : [value]).filter((child) => isNode(child))

/** All texts that an expression can result in: `isOpen ? 'Close' : 'Open'` has two. */
function textsOf(node: unknown): string[] {
  if (!isNode(node)) return []
  switch (node.type) {
    case 'Literal':
      return typeof node.value === 'string' ? [node.value] : []
    case 'TemplateLiteral':
      return [nodesIn(node.quasis).map(cookedText).join(UNKNOWN)]
    case 'ConditionalExpression':
      return [...textsOf(node.consequent), ...textsOf(node.alternate)]
    case 'LogicalExpression':
      return [...textsOf(node.left), ...textsOf(node.right)]
    case 'TSAsExpression':
    case 'TSSatisfiesExpression':
    case 'ParenthesizedExpression':
    case 'JSXExpressionContainer':
      return textsOf(node.expression)
    default:
      return []
  }
}

const cookedText = (quasi: SyntaxNode): string => (quasi.value as { cooked?: string }).cooked ?? ''

const nameOf = (node: unknown): string => {
  if (!isNode(node)) return ''
  if (node.type === 'MemberExpression') return nameOf(node.property)
  return typeof node.name === 'string' ? node.name : nameOf(node.key ?? node.name)
}

/**
 * The texts of a question as its dialog shows them. A title is shown without the name of its
 * subject.
 */
function textsOfQuestion(fields: SyntaxNode[]): string[] {
  const hasSubject = fields.some((field) => nameOf(field) === 'subject')
  return fields.flatMap((field) => {
    const name = nameOf(field)
    if (!ASKING_FIELDS.has(name)) return []
    const texts = textsOf(field.value)
    return name === 'title'
      ? texts.map((title) => formatConfirmTitle(title, hasSubject ? UNKNOWN : ''))
      : texts
  })
}

function sentencesOfCall(node: SyntaxNode): string[] {
  const name = nameOf(node.callee)
  const [first] = nodesIn(node.arguments)
  if (TRANSLATING_CALLS.has(name)) return textsOf(first)
  if (!ASKING_NAMES.has(name) || !first) return []
  if (first.type === 'ObjectExpression') return textsOfQuestion(nodesIn(first.properties))
  return textsOf(first).map((title) => formatConfirmTitle(title))
}

function sentencesOfPage(node: SyntaxNode): string[] {
  if (node.type === 'CallExpression') return sentencesOfCall(node)
  if (node.type === 'JSXOpeningElement' && ASKING_NAMES.has(nameOf(node.name))) {
    return textsOfQuestion(nodesIn(node.attributes))
  }
  return []
}

function sentencesOfRefusal(node: SyntaxNode): string[] {
  if (node.type !== 'CallExpression' && node.type !== 'NewExpression') return []
  // `text('…')` marks a sentence; `body.text('…')` reads a field.
  const isMark = isNode(node.callee) && node.callee.name === 'text'
  const index = isMark ? 0 : REFUSING_CALLS.get(nameOf(node.callee))
  return index === undefined ? [] : textsOf(nodesIn(node.arguments)[index])
}

function collect(
  program: SyntaxNode,
  sentencesOf: (node: SyntaxNode) => string[],
  isPassedOver: (node: SyntaxNode) => boolean = () => false,
): string[] {
  const found = new Set<string>()
  const visit = (node: SyntaxNode): void => {
    if (isPassedOver(node)) return
    for (const sentence of sentencesOf(node)) {
      if (sentence && !sentence.includes(UNKNOWN)) found.add(sentence)
    }
    for (const value of Object.values(node)) nodesIn(value).forEach(visit)
  }
  visit(program)
  return [...found]
}

/** Properties with texts that people read or hear. */
const SHOWN_PROPERTIES = new Set([
  'alt',
  'aria-label',
  'description',
  'label',
  'message',
  'placeholder',
  'title',
])
/** Names, codes and samples hardly ever have two small words in a row. */
const SENTENCE = /\b[a-z]{2,} [a-z]{2,}\b/

function writtenTexts(node: SyntaxNode): string[] {
  const isShown = node.type === 'JSXAttribute' && SHOWN_PROPERTIES.has(nameOf(node.name))
  const shownTexts = isShown ? textsOf(node.value) : []
  const texts = node.type === 'JSXText' ? [String(node.value)] : shownTexts
  return texts.map((one) => one.trim().replace(/\s+/g, ' ')).filter((one) => SENTENCE.test(one))
}

/**
 * Code with `lang="en"` is English on purpose. Some components translate their properties
 * themselves.
 */
function isEnglishOnPurpose(node: SyntaxNode): boolean {
  if (node.type === 'JSXOpeningElement') return ASKING_NAMES.has(nameOf(node.name))
  if (node.type !== 'JSXElement') return false
  const { attributes } = node.openingElement as SyntaxNode
  return nodesIn(attributes).some((one) => nameOf(one.name) === 'lang' && textsOf(one.value).includes('en'))
}

/**
 * Sentences that a page shows without translating them. They would be English in every language.
 */
export const collectUntranslated = (program: SyntaxNode): string[] =>
  collect(program, writtenTexts, isEnglishOnPurpose)

/** The English sentences that a source file of the page shows to people. */
export const collectSentences = (program: SyntaxNode): string[] => collect(program, sentencesOfPage)

/** The refusals in a source file of the local platform, because pages show them, too. */
export const collectRefusals = (program: SyntaxNode): string[] => collect(program, sentencesOfRefusal)
