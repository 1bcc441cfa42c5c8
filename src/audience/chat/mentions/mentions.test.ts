import { expect, it } from 'vitest'
import { findMentions } from './mentions'

const people = ['Ana', 'Ana Maria', 'ANA', ' Zoë ', ''].map((name, at) => ({ id: `p${at}`, name }))

it.each([
  ['Thanks @ana maria!', ['Ana Maria']],
  ['@Ana, @zoë and @Anabel', ['Ana', 'Zoë']],
  ['mail@ana @', []],
])('"%s" names %j', (text, names) => {
  const mentions = findMentions(text, people)
  expect(mentions.map(({ name }) => name)).toEqual(names)
  for (const { name, start, end } of mentions)
    expect(text.slice(start, end).toLowerCase()).toBe(`@${name.toLowerCase()}`)
})

// Every page of the room reads such a message anew whenever somebody comes or goes.
it('a message full of "@" is read at once, however many people are in the room', () => {
  const crowd = Array.from({ length: 20_000 }, (_, at) => ({ id: `${at}`, name: `Guest number ${at}` }))
  const startedAt = process.cpuUsage()
  expect(findMentions('@ '.repeat(5_000), crowd)).toEqual([])
  expect(process.cpuUsage(startedAt).user / 1_000).toBeLessThan(1_000)
})
