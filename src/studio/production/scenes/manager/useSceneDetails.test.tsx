/*
 * Tests the form of a scene's details by calling the handlers it returns, without any field on a
 * page. openDetails renders the hook with mocks for update and fold, and the tests then check
 * which saves went out and when the card folded.
 */
import { act, renderHook } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { normalizeScene, type Scene } from '@/stage/rules/scenes/scene'
import { useSceneDetails } from './useSceneDetails'

function openDetails() {
  // Accepts every save, unless a test queues a refusal with mockResolvedValueOnce(false).
  const update = vi.fn<() => Promise<boolean>>(async () => true)
  const fold = vi.fn<() => void>()
  const scene = normalizeScene({ duration_sec: 0 }) as Scene
  const form = renderHook(() => useSceneDetails(scene, update, fold)).result.current
  // Acts out one edit: a change, then leaving the field, with act waiting for the save to end.
  // Without the change, the blur would save nothing. Asking for typedField twice does no harm, as
  // the unsent names live in a ref of the hook.
  const type = (name: 'group' | 'description', value: string) =>
    act(async () => {
      form.typedField(name, String).onChange()
      form.typedField(name, String).onBlur({ target: { value } })
    })
  return { form, type, update, fold }
}

it('shows a duration of 0, and saves only what changed', () => {
  const { form, update } = openDetails()
  const duration = form.typedField('duration_sec', Number)
  duration.onBlur({ target: { value: '0' } })
  // What the field shows is older than the scene, which a colleague has changed.
  duration.onBlur({ target: { value: '60' } })
  // Though 60 differs from the stored 0, it is not sent, because no onChange has marked the field.
  expect([duration.defaultValue, update.mock.calls]).toEqual([0, []])
})

it('folds after a save only when no field has the focus or text that is not stored', async () => {
  const { form, type, update, fold } = openDetails()
  form.watchFocus.onFocus()
  await type('group', 'Intro')
  form.watchFocus.onBlur()
  // Meant for the description below. Its refusal leaves that field unsent, so the successful save
  // of 'Outro' may not fold the card; only storing the description empties the set.
  update.mockResolvedValueOnce(false)
  await type('description', 'Refused')
  await type('group', 'Outro')
  expect(fold).not.toHaveBeenCalled()
  await type('description', 'Stored')
  expect(fold).toHaveBeenCalledOnce()
})
