import { expect, it } from 'vitest'
import { matchCaptionLanguage, normalizeCaptionLanguageId } from './captionLanguages'
import { isTextInLanguageScript } from './isTextInLanguageScript'

it.each([
  ['EN-us', 'en'],
  ['es-MX', 'es'],
  ['fil', 'tl'],
  ['nb-NO', 'no'],
  ['pt-PT', 'pt-br'],
  ['zh-Hans', 'zh-cn'],
  ['gaa', 'gaa'],
  ['zh', null],
  [' ', null],
])('knows %j as %s', (code, id) => {
  expect(normalizeCaptionLanguageId(code)).toBe(id)
})

it("finds our id in another party's list", () => {
  expect(matchCaptionLanguage('es', ['fr-FR', 'es-ES'])).toBe('es-ES')
  expect(matchCaptionLanguage('es', ['es-ES', 'es'])).toBe('es')
})

it.each([
  ['12, 13!', 'ru', true],
  ['abc да', 'en', true],
  ['ab нет', 'en', false],
  ['コーヒー', 'ja', true],
])('%s is written as %s: %s', (text, language, isIn) => {
  expect(isTextInLanguageScript(text, language)).toBe(isIn)
})
