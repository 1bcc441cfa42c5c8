import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'

import { ProfilePhoto } from './ProfilePhoto'

afterEach(cleanup)

it('asks only for pictures of our own services, and shows the initials meanwhile', () => {
  const requested: string[] = []
  class RecordedImage extends EventTarget {
    set src(address: string) {
      requested.push(address)
    }
  }
  vi.stubGlobal('Image', RecordedImage)
  const own = `${window.location.origin}/photos/ada.png`
  render(
    <>
      <ProfilePhoto src="https://tracker.example/ada.png" fallback="AL" />
      <ProfilePhoto src={own} fallback="GH" />
    </>,
  )
  expect(requested.filter((address) => address)).toEqual([own])
  expect(screen.getByText('AL')).toBeTruthy()
  expect(screen.getByText('GH')).toBeTruthy()
})
