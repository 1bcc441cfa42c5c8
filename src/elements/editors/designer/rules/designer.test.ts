/*
 * Checks the designer's rules without drawing anything: which content is refused, what is saved
 * from typed fields, and when colors or fonts draw a complaint. Most content is made by typed,
 * which starts from a blank card, and saved passes that on through draftElementData.
 */
import { expect, it } from 'vitest'
import type { AnyRecord } from '@protocol/fields'
import type { LiveElementType } from '../../../records/designed/liveElementCatalog'
import { setAtPath, validateDesignerContent } from './designerContent'
import {
  blankDesignerContent,
  draftElementData,
  hasFontError,
  initialDesignerState,
  lowContrastLabels,
} from './designerDraft'
import { DESIGNER_TEMPLATES, localizeDesignerTemplate } from './designerTemplates'

const design = { preset: 'studio', motion: 'lively', zone: 'lower' } as const
/**
 * Writes the fields one after another, as a form would; dotted keys reach into lists.
 */
const typed = (type: LiveElementType, fields: AnyRecord) =>
  Object.entries(fields).reduce(
    (content, [key, value]) => setAtPath(content, key, value),
    blankDesignerContent(type),
  )
const saved = (type: LiveElementType, fields: AnyRecord, stored?: object) =>
  draftElementData(type, { design, content: typed(type, fields), kit: null }, stored)

// Each case lists all the errors expected, so an extra one fails too. A timer of 0 minutes passes
// in the first case, where only the missing address counts, while 1441 is refused once showTimer
// is on. A blank inventory is allowed but a blank price is not. A blank second poll option leaves
// too few, a blank third does no harm.
it.each([
  ['cta', { timerMinutes: '0' }, { buttonUrl: 'Required.' }],
  [
    'cta',
    { buttonUrl: 'example.com', showTimer: true, timerMinutes: '1441' },
    { timerMinutes: 'Use a whole number from {min} to {max}.' },
  ],
  [
    'product_showcase',
    { 'products.0.price': '', 'products.0.inventory': '', 'products.0.ctaUrl': 'example.com' },
    { 'products.0.price': 'Enter a number.' },
  ],
  ['poll', { 'options.1.text': ' ' }, { options: 'Add at least {count}.' }],
  ['poll', { 'options.2.text': '' }, {}],
] as const)('checks a %s with %j', (type, fields, messages) => {
  // Only the message is compared, so {min} and {max} stay unfilled.
  const errors = Object.entries(validateDesignerContent(type, typed(type, fields)))
  expect(Object.fromEntries(errors.map(([key, { msg }]) => [key, msg]))).toEqual(messages)
})

it('saves typed numbers as numbers, and no stale spelling of a product’s field', () => {
  expect(saved('timer', { durationMinutes: '2.5' }).durationMinutes).toBe(2.5)
  const fields = { price: '19.99', compareAtPrice: '', inventory: '7', ctaText: 'New', cta_text: 'Old' }
  const { products } = saved('product_showcase', { products: [fields] })
  expect(products).toEqual([
    expect.objectContaining({ price: 19.99, compareAtPrice: null, inventory: 7, ctaText: 'New' }),
  ])
  // Searches the whole JSON, so the old text may not survive under another key either.
  expect(JSON.stringify(products)).not.toContain('Old')
})

it('keeps the votes of a poll whose typo is corrected, and drops blank options', () => {
  const stored = {
    options: [
      { text: 'Tae', votes: 4 },
      { text: 'Milk', votes: 2 },
    ],
  }
  // "Tea" matches no stored text, yet it keeps the 4 votes of the option it replaces.
  const { options } = saved('poll', { options: [{ text: ' Tea ' }, { text: 'Milk' }, { text: '' }] }, stored)
  expect(options).toEqual([
    { text: 'Tea', votes: 4 },
    { text: 'Milk', votes: 2 },
  ])
})

it.each(DESIGNER_TEMPLATES)('stores the template $id as it is shown, and opens it again', (template) => {
  const { type, content } = localizeDesignerTemplate(template, (sentence) => `¡${sentence}`)
  const data = draftElementData(type, { design: template.design, content, kit: null })
  expect(JSON.stringify(content)).toContain('¡')
  expect(initialDesignerState(type, { data })).toMatchObject({
    step: 'edit',
    design: template.design,
    content,
  })
})

it('warns of colors that are hard to read, and refuses a font that is no name', () => {
  const warnings = (overrides: object) =>
    lowContrastLabels({ design: { ...design, overrides }, content: {}, kit: null })
  expect(warnings({})).toEqual([])
  // One dark text color brings two warnings, since the secondary text is affected as well.
  expect(warnings({ text: '#0E1116' })).toEqual(['Text', 'Secondary text'])
  // A semicolon is refused, while spaces around a name are accepted.
  expect(['Inter;', ' Noto Sans '].map((font) => hasFontError({ ...design, overrides: { font } }))).toEqual([
    true,
    false,
  ])
})
