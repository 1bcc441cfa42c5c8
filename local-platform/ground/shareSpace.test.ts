/*
 * Fills a shared space with fake connections and checks who is closed. The fakes tell of their end
 * at once, so each `connect` returns with the count already settled.
 */
import { EventEmitter } from 'node:events'
import { expect, it } from 'vitest'
import { shareSpace } from './shareSpace'

function openSpace(most: number) {
  const { enter } = shareSpace(most)
  return (address: string) => {
    const connection = Object.assign(new EventEmitter(), { isOpen: true })
    enter(address, connection, () => {
      connection.isOpen = false
      // The count goes down on this event. Without it, each later connection would still find the
      // space full.
      connection.emit('close')
    })
    return connection
  }
}

it('lets others in while one address connects without end, and keeps people who are there', () => {
  const connect = openSpace(8)
  const office = ['1.1.1.1', '1.1.1.1'].map(connect)
  const neighbor = connect('2.2.2.2')
  const flood = Array.from({ length: 8 }, () => connect('2.2.2.2'))
  const others = ['3.3.3.3', '4.4.4.4'].map(connect)
  expect([...office, neighbor, ...others].every(({ isOpen }) => isOpen)).toBe(true)
  // Five of the flood fit beside the first three. Each of the two others then closes the newest at
  // the largest address, which leaves three.
  expect(flood.filter(({ isOpen }) => isOpen)).toHaveLength(3)
  // If everybody has the same address, people who are connected stay connected.
  expect(connect('2.2.2.2').isOpen).toBe(false)
  expect(flood.filter(({ isOpen }) => isOpen)).toHaveLength(3)
})

it('keeps a class that shares one address while somebody connects from a thousand networks of their own', () => {
  const connect = openSpace(100)
  const school = Array.from({ length: 30 }, () => connect('1.1.1.1'))
  // These networks have to count as one site. Counted apart they would hold one connection each,
  // and the class with its 30 would be the largest.
  for (let network = 0; network < 1_000; network += 1) connect(`2001:db8:1:${network.toString(16)}::1`)
  expect(school.every(({ isOpen }) => isOpen)).toBe(true)
})
