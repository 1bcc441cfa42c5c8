/*
 * Renders ElementModals with a mocked designer and drives the handlers that the designer is given,
 * without drawing an editor. The first save is set to fail and later ones to work, so one test
 * covers the lock, the error toast and the retry.
 */
import { cleanup, render } from '@testing-library/react'
import { act } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import { collectToasts } from '@/lib/testing/collectToasts'
import type { CreateFolder, ElementDesignerProps } from './ElementEditorProps'
import { ElementModals, type ElementModalsProps } from './ElementModals'

const designer = vi.hoisted(() => ({}) as ElementDesignerProps)
vi.mock('./elementEditors', () => ({
  ELEMENT_EDITORS: {},
  // Draws nothing, but copies the newest props into `designer` on each render.
  TEMPLATE_DESIGNER: (props: ElementDesignerProps) => void Object.assign(designer, props),
}))
afterEach(cleanup)

it('saves once for a double press, stays open meanwhile, and makes one folder however often it tries', async () => {
  const toasts = collectToasts()
  const onSave = vi
    .fn<ElementModalsProps['onSave']>()
    .mockRejectedValueOnce(new Error('The disk is full.'))
    .mockResolvedValue(undefined)
  const onCreateFolder = vi.fn<CreateFolder>(async () => ({ id: 'made' }))
  const onClose = vi.fn<() => void>()
  render(
    <ElementModals
      kind="poll"
      element={null}
      folders={[{ id: 's', readOnly: true }]}
      {...{ onSave, onCreateFolder, onClose }}
    />,
  )

  await act(async () => {
    // The second press returns at the lock and resolves, so the rejection comes from the first one
    // alone.
    const presses = [designer.onSave({ name: 'Tea' }), designer.onSave({ name: 'Tea' })]
    designer.onClose()
    await expect(Promise.all(presses)).rejects.toMatchObject({ reportedToUser: true })
  })
  expect([onSave.mock.calls.length, onClose.mock.calls.length]).toEqual([1, 0])
  expect(toasts.shown).toMatchObject([{ title: 'Could not save element', description: 'The disk is full.' }])

  // The retry reuses the folder 'made' that the failed try had already created.
  await act(() => designer.onSave({ name: 'Tea' }))
  expect(onSave).toHaveBeenLastCalledWith({ name: 'Tea', folder_id: 'made' })
  expect(onCreateFolder).toHaveBeenCalledOnce()
})
