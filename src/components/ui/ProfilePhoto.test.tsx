import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { ProfilePhoto } from './ProfilePhoto'

afterEach(cleanup)

it('asks only for pictures of our own services, and shows the initials until they are there', () => {
  const own = `${window.location.origin}/photos/ada.png`
  render(
    <>
      <ProfilePhoto src="https://tracker.example/ada.png" fallback="AL" />
      <ProfilePhoto src={own} fallback="GH" />
    </>,
  )
  const pictures = [...document.querySelectorAll('img')]
  expect(pictures.map(({ src }) => src)).toEqual([own])
  screen.getByText('GH')
  fireEvent.load(pictures[0]!)
  expect(screen.queryByText('GH')).toBeNull()
  screen.getByText('AL')
})
