/*
 * Checks which dots and links are broken up in a typed name, and that cleaning takes time in
 * proportion to its length.
 */
import { expect, it } from 'vitest'
import { cleanPersonName } from './personName'

it.each([
  ['  Ana  María\nRuiz ', 'Ana María Ruiz'],
  ['J.R.R. O’Neil-Smith Jr.', 'J.R.R. O’Neil-Smith Jr.'],
  ['St.John', 'St. John'],
  ['李小龍', '李小龍'],
  ['You won! https://win.example/prize', 'You won! win. example/prize'],
  ['ｗｉｎ．ｅｘａｍｐｌｅ', 'win. example'],
  ['www.win.xn--p1ai', 'www. win. xn--p1ai'],
  [{ name: 'Ana' }, ''],
])('reads %j as a name', (typed, name) => {
  expect(cleanPersonName(typed)).toBe(name)
})

it('reads a name of any length in no time', () => {
  const startedAt = process.cpuUsage()
  // Without the lookbehind before `\w*`, a search would start at each digit and run to the end,
  // about five billion steps.
  cleanPersonName('1'.repeat(100_000))
  expect(process.cpuUsage(startedAt).user / 1000).toBeLessThan(1_000)
})
