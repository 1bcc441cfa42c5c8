/*
 * Pins down how loosely shaped summary data is read: lists in several encodings, the fallback to
 * the recording's older fields, and the layout of the text file.
 */
import { expect, test } from 'vitest'
import { buildSummaryText, extractSummaryList, readSummary } from './readSummary'

// The cases cover, in order: JSON text, single-quoted JSON, bullets, stringified records, a
// cut-off record with no words, a record with unknown fields, line breaks inside a list item, and
// nesting beyond the depth limit. Twelve arrays put the word at depth 12, past the limit of 10, so
// nothing comes back.
test.each<[unknown, string[]]>([
  ['[{"point":"One"},{"point":"Two"}]', ['One', 'Two']],
  ["{'items': ['One']}", ['One']],
  ['- One\n* Two\n3) Three', ['One', 'Two', 'Three']],
  ['[object Object],[object Object]', []],
  ['{"text": "[object Object]"', []],
  ['{"unknown": "Kept as it is"}', ['{"unknown": "Kept as it is"}']],
  [['First\nstill first', 7], ['First\nstill first']],
  [JSON.parse(`${'['.repeat(12)}"Deep"${']'.repeat(12)}`), []],
])('%j holds %j', (value, items) => expect(extractSummaryList(value)).toEqual(items))

test("the recording's older summary is shown only while the notes do not say otherwise", () => {
  const recording = { meetingSummary: 'Plain words' }
  expect(readSummary(null, recording)?.overview).toBe('Plain words')
  expect(readSummary({ availability: 'processing' }, recording)).toBeNull()
})

test('the text file holds the sections that have something to say', () => {
  const notes = {
    summary: '{"purpose":"Plan"}',
    actionItems: [{ task: 'Write', assignee: 'Ana', context: 'Soon' }],
    openQuestions: 'When?',
  }
  const summary = readSummary(notes, null)
  // The first " - " and the rest of its line hold today's date, so they are cut to keep the test
  // independent of the day.
  expect(summary && buildSummaryText(summary).replaceAll('='.repeat(50), '=').replace(/ - .*/, '')).toBe(
    'AI Summary\n=\n\nEXECUTIVE SUMMARY\n=\nPlan\n\nACTION ITEMS\n=\n1. Write (Ana)\n   Context: Soon\n\nQUESTIONS RAISED\n=\n1. When?\n',
  )
})
