import { EventEmitter } from 'node:events'
import { expect, it } from 'vitest'
import { shareSpace } from './shareSpace'

it('lets others in while one address connects without end, and keeps people who are there', () => {
  const { enter } = shareSpace(8)
  const connect = (address: string) => {
    const connection = Object.assign(new EventEmitter(), { isOpen: true })
    enter(address, connection, () => {
      connection.isOpen = false
      connection.emit('close')
    })
    return connection
  }
  const office = ['1.1.1.1', '1.1.1.1'].map(connect)
  const flood = Array.from({ length: 9 }, () => connect('2.2.2.2'))
  const others = ['3.3.3.3', '4.4.4.4'].map(connect)
  expect([...office, ...others].every(({ isOpen }) => isOpen)).toBe(true)
  expect(flood.filter(({ isOpen }) => isOpen)).toHaveLength(4)
  // If everybody has the same address, people who are connected stay connected.
  expect(connect('2.2.2.2').isOpen).toBe(false)
  expect(flood.filter(({ isOpen }) => isOpen)).toHaveLength(4)
})
