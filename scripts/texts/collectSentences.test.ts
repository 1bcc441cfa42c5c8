/*
 * Feeds short snippets through the parser and compares what the three collectors find in them. The
 * snippets are only parsed and never run, so the names in them need not exist.
 */
import { expect, it } from 'vitest'
import { collectRefusals, collectSentences, collectUntranslated, parseSource } from './collectSentences'

// Each row is a source and its sentences in the order found. The last row finds nothing: a
// variable has no text, a template with a value inside is dropped, and `format` isn't a
// translating call.
it.each([
  [
    `t('Save'); translate("It's live", { a: 1 }); text(\`Plain\`); i18n.t('Member')`,
    "Save, It's live, Plain, Member",
  ],
  [
    `t(isOpen ? 'Close' : 'Open'); t(label || 'Cancel'); t((kind as Kind) ?? 'None')`,
    'Close, Open, Cancel, None',
  ],
  [
    `const a = <p title={t('Hint')}>{count > 1 && t('{count} people', { count })}</p>`,
    'Hint, {count} people',
  ],
  [
    `confirmDialog('Leave?'); askText({ title: 'Why?', placeholder: 'Reason', maxLength: 9 })`,
    'Leave?, Why?, Reason',
  ],
  [
    'confirmDialog({ title: `Delete folder "${name}"?`, subject: name, icon: "folder" })',
    'Delete this folder?',
  ],
  [
    `<SafetyCheckDialog title="Remove?" subject={name} confirmLabel={busy ? 'Wait' : 'Go'} />`,
    'Remove this item?, Wait, Go',
  ],
  ['t(sentence); t(`Hello ${name}`); format("Not a sentence"); confirmDialog(question)', ''],
])('finds in %s: %s', (source, expected) => {
  expect(collectSentences(parseSource('screen.tsx', source)).join(', ')).toBe(expected)
})

// `fields.text('name')` reads a field and `new Denied('invalid')` has no second argument, so
// neither adds a sentence.
it('finds the refusals of the local platform', () => {
  const source = `
    throw new Refusal(409, 'Taken.', { code: 'TAKEN' }); badRequest('Which one?'); fields.text('name')
    throw new Denied('is_host', 'The host stays.'); throw new Denied('invalid'); throw conflict('Too late.')
    const REFUSALS = { locked: text('Locked.') }; const forbidden = (message = text('No.')) => message
    return { audit: aboutUser(user, 'Deleted a note') }`
  expect(collectRefusals(parseSource('routes.ts', source))).toEqual([
    'Taken.',
    'Which one?',
    'The host stays.',
    'Too late.',
    'Locked.',
    'No.',
    'Deleted a note',
  ])
})

// The bold name and the sample address lack two small words in a row, `id` isn't a shown property,
// and `lang="en"` excludes its whole element. A line break within a text counts as one blank.
it('finds sentences of a screen that are not translated', () => {
  const source = `<>
    <p title="Not seen by all">{t('Seen by the translator')}</p> <b>Halvo Studio</b>
    <Empty message={isOld ? 'It has ended' : text} placeholder="name@example.com" id="one two" />
    <main lang="en">The law wants these words</main> Two lines
      of text
  </>`
  expect(collectUntranslated(parseSource('screen.tsx', source))).toEqual([
    'Not seen by all',
    'It has ended',
    'Two lines of text',
  ])
})
