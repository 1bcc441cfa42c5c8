import { describe, expect, it } from 'vitest'
import {
  canEditElementInFolder,
  elementRecordId,
  isSharedElement,
  isWritableLibraryItem,
  pickElementFolder,
  resolveDefaultElementFolderId,
} from './elementFolders'

const folders = [
  { id: 'team', shared: true },
  { _id: 'mine' },
  { id: 'main', is_default: true },
  { id: 'open', shared: true, readOnly: false, sharedLibraryId: 'l' },
]

it.each([
  [{ id: '', _id: 'a' }, 'a'],
  [{ data: { _id: 'b' } }, 'b'],
  [null, ''],
])('the id of %j is %j', (record, expected) => {
  expect(elementRecordId(record)).toBe(expected)
})

it.each([
  [{}, true],
  [{ readOnly: true }, false],
  [{ shared: true }, false],
  [{ shared: true, readOnly: false }, true],
  [null, false],
])('%j can be changed: %s', (item, expected) => {
  expect(isWritableLibraryItem(item)).toBe(expected)
})

it.each([
  [{ folder_id: 'team' }, false, true],
  [{ data: { folderId: 'mine' } }, true, false],
  [{ folderId: 'nowhere' }, true, false],
  [{ folderId: 'open' }, true, true],
  [{ folderId: 'mine', readOnly: true }, false, false],
])('the element %j can be changed: %s, is shared: %s', (element, canEdit, isShared) => {
  expect(canEditElementInFolder(element, folders)).toBe(canEdit)
  expect(isSharedElement(element, folders)).toBe(isShared)
})

describe('the folder for a new element', () => {
  it.each([
    ['mine', 'mine'],
    ['team', 'main'],
    [undefined, 'main'],
  ])('with %s preferred', (preferred, expected) => {
    expect(elementRecordId(pickElementFolder(folders, preferred))).toBe(expected)
  })

  it.each([
    ['the default folder', { defaultFolderId: 'mine', selectedFolderId: 'open' }, 'mine'],
    [
      'the selection, when the default is not applied',
      { defaultFolderId: 'mine', selectedFolderId: 'open', applyDefaultFolderId: false },
      null,
    ],
    [
      'the selection, when the default takes nothing',
      { defaultFolderId: 'team', selectedFolderId: 'open' },
      null,
    ],
    ['a fitting one', { selectedFolderId: 'team' }, 'main'],
  ])('is %s', (_rule, choice, expected) => {
    expect(resolveDefaultElementFolderId({ folders, ...choice })).toBe(expected)
  })

  it('is none when no folder takes elements', () => {
    expect(resolveDefaultElementFolderId({ folders: [{ id: 'team', shared: true }] })).toBeNull()
    expect(pickElementFolder(null)).toBeNull()
  })
})
