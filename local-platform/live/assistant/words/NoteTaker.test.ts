/*
 * Checks which kind of note one sentence yields in three languages, with a fresh `NoteTaker` per
 * case so that no earlier topics count.
 */
import { expect, it } from 'vitest'
import { NoteTaker } from './NoteTaker'

it.each([
  ["We've decided to launch in May.", 'decision'],
  ['Hemos decidido lanzar en mayo.', 'decision'],
  ['Ficou decidido que lançamos em maio.', 'decision'],
  ['Shall we really launch in May?', 'question'],
  ['Right?', undefined],
])('takes "%s" for: %s', (sentence, kind) => {
  expect(new NoteTaker().hear('Ana', sentence, '1')?.kind).toBe(kind)
})
