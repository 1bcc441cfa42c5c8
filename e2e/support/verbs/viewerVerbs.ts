import { expect } from '@playwright/test'
import type { Visitor } from '../people/Visitor'

/** What attendees do on the Viewer, and their host before them. */
export const viewerVerbs = (visitor: Visitor) => ({
  /** Waits for a moving picture from the media channel or the broadcast. */
  async watches(source: 'channel' | 'stream', timeout = 30_000) {
    const videos = visitor.page.locator(`[data-source=${source}] video`)
    const countFrames = () =>
      videos.evaluateAll((all: HTMLVideoElement[]) =>
        Math.max(0, ...all.map((video) => video.getVideoPlaybackQuality().totalVideoFrames)),
      )
    let before = await countFrames()
    const moves = async () => {
      const [last, now] = [before, (before = await countFrames())]
      return last > 0 && now > last
    }
    await expect.poll(moves, { message: `${visitor.name} watches the ${source}`, timeout }).toBe(true)
  },

  async writesToAll(message: string) {
    await visitor.fills('Chat message', message)
    await visitor.field('Chat message').press('Enter')
  },

  /** The host enters the Studio for a scheduled webinar. */
  async opensWebinar(webinarId: string, room = 'show') {
    await visitor.opens(`/Studio?room=${room}&type=webinar&webinarId=${webinarId}`)
    await visitor.fills('Your name', visitor.name)
    await visitor.presses('Join')
    await expect(visitor.page.locator('[data-studio-inside]')).toBeVisible({ timeout: 20_000 })
  },

  /** Most events in tests are days ahead, so the page asks for a confirmation. */
  async startsWebinar() {
    await visitor.presses('Start webinar')
    const early = visitor.button('Start now')
    const going = visitor.button(/^(Starting webinar|Webinar is live|Admit waiting attendees)$/)
    await expect(early.or(going).first()).toBeVisible()
    if (await early.isVisible()) await early.click()
    await expect(visitor.button(/^Start(ing)? webinar$/)).toHaveCount(0, { timeout: 30_000 })
  },
})
