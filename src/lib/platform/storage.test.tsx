/*
 * Checks that session keys stay readable, listable and removable in memory while the browser
 * refuses its storage, and that local ones are lost.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { listStorageKeys, readStorageItem, removeStorageItem, writeStorageItem } from './storage'

afterEach(() => vi.unstubAllGlobals())

const refuse = () => {
  throw new DOMException('Access is denied', 'SecurityError')
}

test('what a tab keeps lasts as long as the page where the browser refuses its storage', () => {
  for (const name of ['localStorage', 'sessionStorage'])
    vi.stubGlobal(name, { getItem: refuse, setItem: refuse, removeItem: refuse, key: refuse, length: 1 })
  for (const key of ['room:a', 'room:b']) expect(writeStorageItem('sessionStorage', key, 'kept')).toBe(false)
  expect(writeStorageItem('localStorage', 'room:c', 'kept')).toBe(false)
  expect(listStorageKeys('sessionStorage', 'room:')).toEqual(['room:a', 'room:b'])
  removeStorageItem('sessionStorage', 'room:b')
  expect(['room:a', 'room:b'].map((key) => readStorageItem('sessionStorage', key))).toEqual(['kept', null])
  expect(readStorageItem('localStorage', 'room:c')).toBeNull()

  // With the real storage back, the successful write must also delete the copy held in memory.
  // Reads prefer that copy, so a leftover would still give "kept" instead of "newer".
  vi.unstubAllGlobals()
  writeStorageItem('sessionStorage', 'room:a', 'newer')
  expect(readStorageItem('sessionStorage', 'room:a')).toBe('newer')
})
