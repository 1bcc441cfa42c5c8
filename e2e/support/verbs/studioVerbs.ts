import { expect } from '@playwright/test'
import type { Visitor } from '../people/Visitor'

/** What people do in the Studio: enter a room, see somebody, leave. */
export const studioVerbs = (visitor: Visitor) => {
  const tileOf = (name: string) => visitor.page.locator('[data-tile-root]').filter({ hasText: name })
  const verbs = {
    tileOf,

    /** Passes the open prejoin screen. The room's door decides what comes next. */
    async joins() {
      await visitor.fills('Your name', visitor.name)
      await visitor.presses('Join')
    },

    /** Opens a room's link and passes its prejoin screen. */
    async knocks(room = 'demo') {
      await visitor.opens(`/${room}`)
      await verbs.joins()
    },

    /** Waits until the room and its media channel have taken this person in. */
    async isInside() {
      await expect(visitor.page.locator('[data-studio-inside]'), `${visitor.name} is inside`).toBeVisible({
        timeout: 30_000,
      })
    },

    async enters(room = 'demo') {
      await verbs.knocks(room)
      await verbs.isInside()
    },

    /** Waits for somebody's picture on the stage. */
    async sees(name: string) {
      const hasPicture = () =>
        tileOf(name)
          .locator('video')
          .evaluateAll((videos: HTMLVideoElement[]) =>
            videos.some(({ videoWidth, paused }) => videoWidth > 0 && !paused),
          )
      await expect.poll(hasPicture, { message: `${visitor.name} sees ${name}`, timeout: 20_000 }).toBe(true)
    },

    async doesNotSee(name: string) {
      await expect(tileOf(name), `${visitor.name} does not see ${name}`).toHaveCount(0)
    },

    /** Picks an entry of the menu behind a button. */
    async picks(button: string, entry: string) {
      await visitor.presses(button)
      await visitor.page.getByRole('menu').getByText(entry, { exact: true }).click()
    },

    async isOnExitPage(reason: string) {
      await expect(visitor.page).toHaveURL(new RegExp(`/ExitPage\\?reason=${reason}(&|$)`), {
        timeout: 30_000,
      })
    },

    async leaves() {
      const hasChoice = (await visitor.button('Leave').getAttribute('aria-haspopup')) !== null
      await (hasChoice ? verbs.picks('Leave', 'Leave Meeting') : visitor.presses('Leave'))
      await verbs.isOnExitPage('left')
    },

    async endsForAll() {
      await verbs.picks('Leave', 'End Meeting for All')
      await visitor.presses('End for all')
      await verbs.isOnExitPage('ended')
    },
  }
  return verbs
}
