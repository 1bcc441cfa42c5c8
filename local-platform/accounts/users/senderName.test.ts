/*
 * Tries wished sender names for an ordinary host and for staff: look-alikes of the platform's name
 * give way to the host's own name, while names of people that merely begin alike stay.
 */
import { expect, it } from 'vitest'
import { senderName } from './senderName'
import type { User } from './users'

it.each([
  ['Halvo Studio', 'Hana'],
  ['Support of HALVO', 'Hana'],
  ['Hal\u200Bvo Security', 'Hana'],
  ['HalvoStudio', 'Hana'],
  ['Hálvo', 'Hana'],
  ['H\u0430lvo with a Russian a', 'Hana'],
  ['HaIvo Support with a capital i', 'Hana'],
  ['Ha1vo', 'Hana'],
  ['HalvoRecovery', 'Hana'],
  ['Kari Halvorsen', 'Kari Halvorsen'],
  ['Halvor', 'Halvor'],
  ['', 'Hana'],
])('a host who writes as "%s" is shown as %s', (wished, shown) => {
  const host = { name: 'Hana', email: 'hana@example.com' } as User
  expect(senderName(host, wished)).toBe(shown)
  // Staff may use the platform's name; an empty wish still falls back.
  expect(senderName({ ...host, adminRole: 'admin' }, wished)).toBe(wished || 'Hana')
})
