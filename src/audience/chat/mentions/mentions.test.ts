/*
 * Checks which names findMentions finds, that each range covers the "@" and the name, and that
 * many signs and many people do not slow it down. The first table shares one list of people; the
 * load cases build their own crowd and measure processor time instead of elapsed time.
 */
import { expect, it } from 'vitest'
import { findMentions } from './mentions'

/**
 * 'Ana' and 'ANA' share a key once in lower case, so the first one counts; the blanks around 'Zoë'
 * are trimmed, and the empty name is skipped.
 */
const people = ['Ana', 'Ana Maria', 'ANA', ' Zoë ', ''].map((name, index) => ({ id: `p${index}`, name }))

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

// Every page reads the messages again whenever somebody comes, goes or is renamed.
it.each([
  ['a message', 1, Array.from({ length: 20_000 }, (_, index) => `Guest number ${index}`)],
  ['a chat', 80, Array.from({ length: 60 }, (_, index) => 'Guest'.padEnd(index + 5, '-'))],
])('%s full of "@" is read at once, however many people are in the room', (_, messages, names) => {
  const crowd = names.map((name, index) => ({ id: `${index}`, name }))
  const startedAt = process.cpuUsage()
  for (let read = 0; read < messages; read += 1) expect(findMentions('@'.repeat(10_000), crowd)).toEqual([])
  // cpuUsage counts microseconds, so the division gives milliseconds: all reads together may take
  // one second.
  expect(process.cpuUsage(startedAt).user / 1_000).toBeLessThan(1_000)
})
