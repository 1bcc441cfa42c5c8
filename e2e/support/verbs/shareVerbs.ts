import { expect } from '@playwright/test'
import type { Visitor } from '../people/Visitor'

declare global {
  interface Window {
    /** The screen of a person in a test: the color of its slide, and every track that was captured of it. */
    testScreen: { color: string; captured: MediaStreamTrack[] }
  }
}

/** Runs in the page. Answers the browser's picker with a slide, and with a tone when sound is asked for. */
function installScreen(color: string) {
  window.testScreen = { color, captured: [] }
  navigator.mediaDevices.getDisplayMedia = async (wish) => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 640, height: 360 })
    const context = canvas.getContext('2d') as CanvasRenderingContext2D
    setInterval(() => {
      context.fillStyle = window.testScreen.color
      context.fillRect(0, 0, 640, 360)
      context.fillStyle = 'white'
      context.font = '600 30px sans-serif'
      context.fillText('Quarterly results', 48, 72)
      for (const bar of [1, 2, 3, 4]) context.fillRect(bar * 110, 320 - bar * 48, 70, bar * 48)
    }, 200)
    const capture = canvas.captureStream()
    if (wish?.audio) {
      const sound = new AudioContext()
      const [tone, output] = [sound.createOscillator(), sound.createMediaStreamDestination()]
      tone.connect(output)
      tone.start()
      for (const track of output.stream.getTracks()) capture.addTrack(track)
    }
    window.testScreen.captured.push(...capture.getTracks())
    return capture
  }
}

const SLIDES = { red: '#b91c1c', green: '#15803d', blue: '#1e3a8a' }
type Slide = keyof typeof SLIDES

/** What people do with a shared screen. */
export const shareVerbs = (visitor: Visitor) => {
  const { page } = visitor
  const picture = page.locator('[data-share-picture]')
  const slideShown = () =>
    page
      .getByRole('region', { name: 'Shared screen' })
      .locator('video')
      .evaluateAll((videos: HTMLVideoElement[]) => {
        const video = videos.find(({ videoWidth }) => videoWidth > 0)
        const context = document.createElement('canvas').getContext('2d')
        if (!video || !context) return null
        context.drawImage(video, 0, 0)
        const channels = context.getImageData(4, 4, 1, 1).data.slice(0, 3)
        return Math.max(...channels) > 80
          ? ['red', 'green', 'blue'][channels.indexOf(Math.max(...channels))]
          : null
      })

  async function pointsAt(x: number, y: number) {
    const box = await picture.boundingBox()
    if (!box) throw new Error(`${visitor.name} sees no shared picture.`)
    await page.mouse.move(box.x + x * box.width, box.y + y * box.height, { steps: 4 })
  }

  return {
    pointsAt,
    /** Call it once the page is open. */
    hasScreen: (slide: Slide) => page.evaluate(installScreen, SLIDES[slide]),
    turnsSlide: (slide: Slide) =>
      page.evaluate((color) => void (window.testScreen.color = color), SLIDES[slide]),
    seesSlide: (slide: Slide) =>
      expect
        .poll(slideShown, { message: `${visitor.name} sees the ${slide} slide`, timeout: 20_000 })
        .toBe(slide),
    capturesNothing: () =>
      expect
        .poll(() =>
          page.evaluate(() => window.testScreen.captured.every(({ readyState }) => readyState === 'ended')),
        )
        .toBe(true),

    /** Drags over the shared picture; spots are fractions of it. */
    async drags(from: [number, number], ...spots: [number, number][]) {
      await pointsAt(...from)
      await page.mouse.down()
      for (const spot of spots) await pointsAt(...spot)
      await page.mouse.up()
    },

    /** Where the middle of something lies on the shared picture, in tenths. */
    async spotOf(selector: string) {
      const [box, frame] = [await picture.locator(selector).boundingBox(), await picture.boundingBox()]
      if (!box || !frame) return null
      const [x, y] = [
        (box.x + box.width / 2 - frame.x) / frame.width,
        (box.y + box.height / 2 - frame.y) / frame.height,
      ]
      return [Math.round(x * 10), Math.round(y * 10)]
    },
  }
}
