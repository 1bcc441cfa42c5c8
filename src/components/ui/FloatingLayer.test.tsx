import { act, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { Dialog, DialogContent, DialogTitle } from './Dialog'
import { DropdownMenu, DropdownMenuContent, DropdownMenuItem, DropdownMenuTrigger } from './DropdownMenu'
import { FullscreenLayer } from './FloatingLayer'

const exitFullscreen = vi.fn(async () => {})
Object.assign(document, { exitFullscreen })

function fillScreenWith(element: Element | null) {
  Object.defineProperty(document, 'fullscreenElement', { configurable: true, value: element })
  act(() => void document.dispatchEvent(new Event('fullscreenchange')))
}
afterEach(() => fillScreenWith(null))

test('a menu opens inside the stage while that fills the screen, and a question ends full screen', () => {
  const { rerender } = render(
    <main>
      <FullscreenLayer>
        <DropdownMenu open>
          <DropdownMenuTrigger>Actions</DropdownMenuTrigger>
          <DropdownMenuContent>
            <DropdownMenuItem>Lower hand</DropdownMenuItem>
          </DropdownMenuContent>
        </DropdownMenu>
      </FullscreenLayer>
    </main>,
  )
  const stage = screen.getByRole('main', { hidden: true })
  const isMenuInside = () => stage.contains(screen.getByRole('menu'))
  expect(isMenuInside()).toBe(false)
  fillScreenWith(stage)
  expect(isMenuInside()).toBe(true)

  rerender(
    <Dialog open>
      <DialogContent aria-describedby={undefined}>
        <DialogTitle>Remove Joe?</DialogTitle>
      </DialogContent>
    </Dialog>,
  )
  expect(exitFullscreen).toHaveBeenCalledOnce()
})
