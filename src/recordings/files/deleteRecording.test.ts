/*
 * Checks which sentences the delete question contains for an ordinary recording and for a
 * registrants' replay, and that declining it returns false.
 */
import { expect, test, vi } from 'vitest'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { translate } from '@/lib/language/translate'
import { normalizeRecording } from '../record/recording'
import { deleteRecording } from './deleteRecording'

// The dialog answers no, so deleteRecording returns before it sends a request and the test needs
// no API.
vi.mock('@/lib/dialogs/confirmDialog', () => ({ confirmDialog: vi.fn(async () => false) }))

// Both patterns are anchored at the start: the sentence about registrants must come first for a
// replay and be absent otherwise.
test.each([
  [false, /^This recording leaves .* Clips that were cut from it stay/],
  [true, /^People who registered .* They lose it too\. This recording leaves/],
])('says before a recording is deleted who loses it and what stays', async (isRegistrantsReplay, words) => {
  const recording = normalizeRecording({ id: 'r1', name: 'Review', isRegistrantsReplay })
  expect(await deleteRecording(translate, recording)).toBe(false)
  const description = expect.stringMatching(words)
  expect(confirmDialog).toHaveBeenLastCalledWith(expect.objectContaining({ description }))
})
