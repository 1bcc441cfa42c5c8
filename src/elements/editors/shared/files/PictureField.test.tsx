/*
 * Drives PictureField inside the wizard shell with a faked server, to show that the shell's Create
 * button waits for a running upload and that the uploaded address then reaches `onChange`.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { clearAuthStore, setAuthToken } from '@/lib/session/tokenStore'
import { fakeApi, tokenOf } from '@/lib/testing/fakeApi'
import { ElementWizardShell } from '../../wizard/ElementWizardShell'
import { PictureField } from './PictureField'

afterEach(() => {
  cleanup()
  clearAuthStore()
  vi.unstubAllGlobals()
})

it('keeps an element from being saved without the picture that is still uploading', async () => {
  setAuthToken(tokenOf('me'), { remember: true })
  let answer: (upload: object) => void = () => {}
  // The reply stays pending until the test calls `answer`, which holds the upload open long enough
  // to look at the button.
  fakeApi({ '*': () => new Promise<object>((resolve) => (answer = resolve)) })
  const onChange = vi.fn<(address: string) => void>()
  render(
    <ElementWizardShell>
      <PictureField label="Logo" value="" onChange={onChange} />
    </ElementWizardShell>,
  )
  const save = screen.getByRole<HTMLButtonElement>('button', { name: 'Create' })
  expect(save.disabled).toBe(false)

  const files = [new File(['x'], 'logo.png', { type: 'image/png' })]
  // The file input is hidden and PictureField gives it no label, so it is found by its type.
  fireEvent.change(document.querySelector('input[type=file]')!, { target: { files } })
  await vi.waitFor(() => expect(save.disabled).toBe(true))
  await act(async () => answer({ file_url: '/files/logo.png' }))
  await vi.waitFor(() => expect(save.disabled).toBe(false))
  expect(onChange).toHaveBeenCalledWith('/files/logo.png')
})
