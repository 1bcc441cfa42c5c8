/*
 * Checks that a remembered prejoin counts only for the registration in the tab's address.
 */
import { expect, test } from 'vitest'
import { readViewerPrejoinState, rememberViewerPrejoin } from './viewerSession'

test('a tab asks for the name again when the link of another registration is opened in it', () => {
  const isPassedBy = (link: string) => {
    // Changes the address without a reload, so the tab's memory survives.
    window.history.replaceState(null, '', `/Viewer?room=show${link}`)
    return readViewerPrejoinState('show', '').complete
  }
  expect(isPassedBy('&r=rita')).toBe(false)
  rememberViewerPrejoin(['show'], 'Rita')
  expect(['&r=rita', '&r=sam', ''].map(isPassedBy)).toEqual([true, false, false])
  // The last address tried above has no r, so this visit is remembered without a registration.
  rememberViewerPrejoin(['show'], 'Rita')
  // Whoever registers at the door goes on by the link that they get.
  expect(['', '&r=rita'].map(isPassedBy)).toEqual([true, true])
})
