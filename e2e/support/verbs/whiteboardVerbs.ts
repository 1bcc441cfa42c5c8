import { expect } from '@playwright/test'
import type { Visitor } from '../people/Visitor'

/** A place on the sheet, in fractions of its width and height. */
type Spot = readonly [number, number]

/** Runs in the page: the strongest color channel of the ink at a spot, or that it is pale; null on bare paper. */
function inkAt(canvas: HTMLCanvasElement, [x, y]: Spot) {
  const probe = document.createElement('canvas').getContext('2d')
  probe?.drawImage(canvas, -Math.round(x * canvas.width), -Math.round(y * canvas.height))
  const [red = 0, green = 0, blue = 0, alpha = 0] = probe?.getImageData(0, 0, 1, 1).data ?? []
  if (alpha < 128) return alpha > 25 ? 'pale' : null
  return ['red', 'green', 'blue'][[red, green, blue].indexOf(Math.max(red, green, blue))]
}

/** What people do at the whiteboard. */
export const whiteboardVerbs = (visitor: Visitor) => {
  const { page } = visitor
  const sheet = page.locator('[data-whiteboard-sheet]')
  async function placeOf([x, y]: Spot) {
    const box = await sheet.boundingBox()
    if (!box) throw new Error(`${visitor.name} sees no whiteboard.`)
    return { x: box.x + x * box.width, y: box.y + y * box.height }
  }

  return {
    async opensTools() {
      await page.getByRole('tab', { name: 'Tools' }).or(visitor.button('Tools')).first().click()
    },

    /** Draws a straight line. `whileDown` runs before the pointer is lifted. */
    async drawsOnBoard(
      from: Spot,
      to: Spot,
      { by = 'mouse', whileDown }: { by?: 'mouse' | 'pen' | 'finger'; whileDown?: () => Promise<void> } = {},
    ) {
      await sheet.click({ trial: true })
      const input = await visitor.context.newCDPSession(page)
      const send = async (step: 0 | 1 | 2, share: number) => {
        const place = await placeOf([
          from[0] + (to[0] - from[0]) * share,
          from[1] + (to[1] - from[1]) * share,
        ])
        if (by === 'finger') {
          const type = (['touchStart', 'touchMove', 'touchEnd'] as const)[step]
          return input.send('Input.dispatchTouchEvent', { type, touchPoints: step === 2 ? [] : [place] })
        }
        const type = (['mousePressed', 'mouseMoved', 'mouseReleased'] as const)[step]
        const press = { button: 'left', buttons: step === 2 ? 0 : 1, clickCount: 1, pointerType: by } as const
        return input.send('Input.dispatchMouseEvent', { type, ...place, ...press })
      }
      await send(0, 0)
      for (const share of [0.25, 0.5, 0.75, 1]) await send(1, share)
      await whileDown?.()
      await send(2, 1)
      await input.detach()
    },

    seesInk: (spot: Spot, color: 'red' | 'green' | 'blue' | 'pale' | null) =>
      expect
        .poll(() => sheet.locator('canvas').evaluate(inkAt, spot), {
          message: `${visitor.name} sees ${color ?? 'no'} ink at ${spot.join()}`,
          timeout: 20_000,
        })
        .toBe(color),
  }
}
