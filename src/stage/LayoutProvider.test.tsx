/*
 * Checks through the real provider that the stage holds an id once and that only the camera
 * becomes available again.
 */
import { act, renderHook } from '@testing-library/react'
import { expect, it } from 'vitest'
import { LayoutProvider, useStudioLayout } from './LayoutProvider'

it('puts an item on stage once, and offers only the own camera again when it is taken off', () => {
  const { result } = renderHook(useStudioLayout, { wrapper: LayoutProvider })
  const { addAvailableItem, addToStage, updateStageItem, removeFromStage } = result.current
  act(() => {
    // The repeated id covers adding an item that is already on stage.
    for (const id of ['local', 'slides', 'slides']) {
      addAvailableItem({ id })
      addToStage({ id })
    }
    updateStageItem('local', { name: 'Hana' })
  })
  expect(result.current.stageItems.map(({ id }) => id)).toEqual(['local', 'slides'])
  expect(result.current.availableItems).toEqual([])

  // The second removal of the camera finds it off stage and must not list it twice.
  act(() => ['local', 'slides', 'local'].forEach(removeFromStage))
  expect(result.current.stageItems).toEqual([])
  expect(result.current.availableItems).toEqual([{ id: 'local', name: 'Hana' }])
})
