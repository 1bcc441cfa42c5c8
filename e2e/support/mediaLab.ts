import { randomUUID } from 'node:crypto'
import type { Locator, Page } from '@playwright/test'
import { expect, test as base } from './test'

/** For sound and picture, which a busy machine brings late. */
export const PATIENTLY = { timeout: 30_000 }

/** One person at `/__media`. */
export class LabVisitor {
  readonly page: Page
  readonly uid: number

  constructor(page: Page, uid: number) {
    this.page = page
    this.uid = uid
  }

  is = (state: string) => expect(this.page.getByRole('banner').getByRole('status')).toHaveText(state)
  tile = (uid: number): Locator => this.page.getByRole('region', { name: String(uid), exact: true })
  press = (name: string) => this.page.getByRole('button', { name, exact: true }).click()
  flip = (name: string) => this.page.getByRole('switch', { name, exact: true }).click()
  events = () => this.page.getByRole('list', { name: 'Events' })

  /** The picture goes on, and is not merely there. */
  async sees(uid: number) {
    const video = this.tile(uid).locator('video')
    const timeOf = () => video.evaluate((element: HTMLVideoElement) => element.currentTime)
    await expect(video).toBeVisible(PATIENTLY)
    const startedAt = await timeOf()
    await expect.poll(timeOf, PATIENTLY).toBeGreaterThan(startedAt + 0.2)
  }

  async hears(uid: number) {
    const meter = this.tile(uid).getByRole('meter')
    const volume = async () => Number(await meter.getAttribute('aria-valuenow'))
    await expect.poll(volume, PATIENTLY).toBeGreaterThan(20)
  }

  async hearsNothing(uid: number) {
    await expect(this.tile(uid).getByText('No sound')).toBeVisible()
    await expect(this.tile(uid).getByRole('meter')).toHaveAttribute('aria-valuenow', '0')
  }

  /** Width of the picture that arrives, as the statistics have it. */
  async receivedWidth(uid: number): Promise<number> {
    const figures = await this.tile(uid).getByText('fps').textContent()
    return Number(figures?.split(' ', 1)[0])
  }

  /** Colour in the upper left of one's own or somebody else's picture, clear of the fake camera's marks. */
  colour(tile: Locator): Promise<number[]> {
    return tile.locator('video').evaluate((video: HTMLVideoElement) => {
      const canvas = new OffscreenCanvas(100, 100).getContext('2d')
      canvas?.drawImage(video, 0, 0, 100, 100)
      return [...(canvas?.getImageData(15, 30, 1, 1).data ?? [])].slice(0, 3)
    })
  }
}

export const ANNA = 1_000_001
export const BEN = 1_000_002
export const CARL = 1_000_003

interface LabTools {
  channel: string
  /** Somebody joins the test's channel. */
  join: (uid: number, role?: 'host' | 'audience') => Promise<LabVisitor>
}

/** Tests of the media network by itself, without a room around it. */
export const test = base.extend<LabTools>({
  channel: async ({ platform }, provide) => {
    await platform.call('DELETE', '/local/faults')
    await provide(`media-${randomUUID()}`)
  },
  join: ({ person, channel }, provide) =>
    provide(async (uid, role = 'host') => {
      const { page } = await person(String(uid), { viewport: { width: 1024, height: 720 } })
      const visitor = new LabVisitor(page, uid)
      await page.goto(`/__media?channel=${channel}&uid=${uid}&role=${role}`)
      await visitor.press('Join')
      await visitor.is('CONNECTED')
      return visitor
    }),
})
