/*
 * Checks AddressField through ElementFileField, redrawn with a new `initial` as an editor would
 * after taking or removing an address.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { ElementFileField } from './ElementFileField'

afterEach(cleanup)

it('empties the address field when the chosen address is removed, not when one is taken', () => {
  const field = (initial: string) => (
    <ElementFileField
      source="url"
      upload={{ isUploading: false, progress: 0, upload: async () => {}, accept: '' }}
      uploadLabel="Upload"
      address={{ placeholder: '', initial, check: async () => null }}
    />
  )
  const { rerender } = render(field(''))
  const box = screen.getByRole<HTMLInputElement>('textbox', { name: 'URL' })
  fireEvent.change(box, { target: { value: 'https://a.test/b.mp3 ' } })
  rerender(field('https://a.test/b.mp3'))
  // The draft holds the trimmed address while the box keeps the trailing space, so taking an
  // address doesn't rewrite what was typed.
  expect(box.value).toBe('https://a.test/b.mp3 ')
  rerender(field(''))
  expect(box.value).toBe('')
})
