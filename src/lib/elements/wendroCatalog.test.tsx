import { beforeEach, expect, test, vi } from 'vitest'
import { openPage } from '../testing/openPage'
import { ELEMENT_KINDS } from './elementKinds'
import { getRecordId } from './recordFields'
import { getWendroVariant } from './wendroVariant'

beforeEach(() => void vi.resetModules())

const kindsOf = (groups: readonly { items: readonly { type: string }[] }[]) =>
  groups.flatMap(({ items }) => items.map(({ type }) => type)).toSorted()

test('every kind of element has its place', async () => {
  const { WENDRO_GROUPED_CATALOG } = await import('./wendroCatalog')
  expect(kindsOf(WENDRO_GROUPED_CATALOG)).toEqual([...ELEMENT_KINDS].toSorted())
})

test('without rewards the leaderboard is not offered, but still known', async () => {
  vi.doMock('../settings/features', () => ({ isBuildFeatureEnabled: () => false }))
  const { findWendroCatalogEntry, WENDRO_GROUPED_CATALOG } = await import('./wendroCatalog')
  expect(kindsOf(WENDRO_GROUPED_CATALOG)).not.toContain('leaderboard')
  expect(findWendroCatalogEntry('leaderboard')?.group).toBe('Engage')
})

test.each([
  ['?shipItVariant=B', 'b'],
  ['?shipItVariant=d&streamWendroShipIt=c', 'a'],
  ['?streamWendroShipIt=c', 'c'],
  ['', 'a'],
])('the address %s asks for variant %s', (query, variant) => {
  openPage(`https://app.halvo.example/Studio${query}`)
  expect(getWendroVariant()).toBe(variant)
})

test('the id of a record may stand in its data', () => {
  expect(getRecordId({ id: '', data: { _id: 'inner' } })).toBe('inner')
  expect(getRecordId(null)).toBe('')
})
