import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

const PROJECT = join(import.meta.dirname, '../..')

/** The source texts below a folder of the project, without its tests. */
const sourcesIn = (folder: string): string[] =>
  readdirSync(join(PROJECT, folder), { recursive: true, encoding: 'utf8' })
    .filter((file) => file.endsWith('.ts') && !file.endsWith('.test.ts'))
    .map((file) => readFileSync(join(PROJECT, folder, file), 'utf8'))

const findAll = (texts: string[], pattern: RegExp): string[] => [
  ...new Set(texts.flatMap((text) => Array.from(text.matchAll(pattern), ([, found = '']) => found))),
]

/** Every field that some route reads from a body or a query. */
export const routeFields = () => [
  ...findAll(sourcesIn('local-platform'), /\.(?:text|needText|number|flag)\(\s*'(\w+)'/g),
  ...'id ids ownerId accountId userId roomId roomIds settings data sort limit skip page'.split(' '),
]

/** The kinds of records that are limited in number, and may be read at once. */
export const kindsMadeByHand = () =>
  findAll(sourcesIn('local-platform'), /recordKind(?:<[^(]*>)?\(\s*'([\w-]+)'[^()]*MADE_BY_HAND/g)

/** Every event of the protocol's types that are named `…Requests` or `Client…Events`, with the fields that its payload can have. */
export function protocolEvents(): { name: string; fields: string[] }[] {
  const sources = sourcesIn('protocol')
  const blocks = findAll(
    sources,
    /^(?:export )?(?:interface \w+Requests|type \w*Client\w*Events)\b[^\n]*\n(.*?)^\}$/gms,
  )
  const fieldsOf = (declaration: string) => {
    const named = findAll([declaration], /\b([A-Z]\w+)/g)
    const shapes = named.flatMap((type) =>
      findAll(sources, new RegExp(`(?:interface|type) ${type}\\b(.*?)\\n\\n`, 'gs')),
    )
    return findAll([declaration, ...shapes], /(\w+)\??:/g)
  }
  return blocks
    .flatMap((block) => block.split(/^(?= {2}'?[\w:-]+'?: )/m))
    .flatMap((entry) =>
      findAll([entry], /^ {2}'?([\w:-]+?)'?: /g).map((name) => ({ name, fields: fieldsOf(entry) })),
    )
}

/** What no page sends in place of a field. */
export const JUNK_VALUES: readonly unknown[] = [
  null,
  true,
  -1,
  1e308,
  '',
  '__proto__',
  `' OR "1"="1" --\u0000\ud800 ../../%`,
  [],
  [[null], {}],
  { valueOf: 1, length: 1e9 },
]

/** A record in which every field has the same value. */
export const filledWith = (fields: readonly string[], value: unknown) =>
  Object.fromEntries(fields.map((field) => [field, value]))

/** Lists in lists, as JSON text: nothing can turn a value of such a depth into text. */
export const nestedText = (depth: number) => '['.repeat(depth) + ']'.repeat(depth)

const formPart = (disposition: string, content: string, type = 'text/plain') =>
  `--cut\r\nContent-Disposition: form-data; ${disposition}\r\nContent-Type: ${type}\r\n\r\n${content}\r\n`

/** A file in each field in which some route expects one. */
const fileParts = (name: string) =>
  findAll(sourcesIn('local-platform'), /receiveUpload\([^)]*?field: '(\w+)'/g)
    .map((field) => formPart(`name="${field}"; filename="${name}"`, 'no such file', 'image/png'))
    .join('')

const FORM_END = '--cut--\r\n'

/** Forms with files that no page sends: broken off, without a boundary, with strange names and fields. */
export const JUNK_FORMS: readonly { type: string; body: string }[] = [
  { type: 'multipart/form-data', body: fileParts('x.png') + FORM_END },
  ...[
    '',
    fileParts('x.png'),
    `--cut\r\nno header\r\n\r\n\r\n${FORM_END}`,
    fileParts('') + FORM_END,
    fileParts('../../\u0001%.pptx') + FORM_END,
    fileParts(`${'x'.repeat(5_000)}.png`) + FORM_END,
    formPart('name="__proto__"', 'x') + fileParts('x.png') + FORM_END,
    formPart('name="name"', '{"half', 'application/json') + FORM_END,
    formPart('name="name"', '{"toString":1}', 'application/json') + FORM_END,
    formPart('name="name"', nestedText(20_000), 'application/json') + FORM_END,
  ].map((body) => ({ type: 'multipart/form-data; boundary=cut', body })),
]
