import { join } from 'node:path'
import { type BrowserContext, expect, type Locator, type Page } from '@playwright/test'
import { scratchFolder } from '../../../scripts/folders'
import type { PlatformProcess } from '../platform'

/** The screens that every page is made for. */
export const SCREEN_SIZES = {
  desk: { width: 1440, height: 900 },
  phone: { width: 390, height: 844 },
} as const

type Words = string | RegExp

/**
 * A person with their own browser, and the actions that work on every page. Those of single areas
 * are in `../verbs/`.
 */
export class Visitor {
  readonly name: string
  readonly page: Page
  readonly context: BrowserContext
  readonly platform: PlatformProcess
  /** The session's token for `platform.call`; empty for a guest. */
  readonly token: string

  constructor(name: string, page: Page, platform: PlatformProcess, token: string) {
    this.name = name
    this.page = page
    this.context = page.context()
    this.platform = platform
    this.token = token
  }

  button = (name: Words): Locator => this.page.getByRole('button', { name, exact: true })
  field = (label: Words): Locator => this.page.getByLabel(label, { exact: true })
  text = (words: Words): Locator => this.page.getByText(words).filter({ visible: true })

  async opens(address: string) {
    await this.page.goto(address)
  }

  async presses(name: Words) {
    await this.button(name).click()
  }

  async follows(linkName: Words) {
    await this.page.getByRole('link', { name: linkName, exact: true }).click()
  }

  async fills(label: Words, value: string) {
    await this.field(label).fill(value)
  }

  async reads(words: Words, options?: { timeout: number }) {
    await expect(this.text(words).first(), `${this.name} reads ${words}`).toBeVisible(options)
  }

  async doesNotRead(words: Words, options?: { timeout: number }) {
    await expect(this.text(words), `${this.name} does not read ${words}`).toHaveCount(0, options)
  }

  /** Saves what the page shows now as `.tmp/<port>/shots/<name>.png`. */
  async shot(name: string, options?: { fullPage: boolean }) {
    const path = join(scratchFolder('shots'), `${name}.png`)
    await this.page.evaluate(() => document.fonts.ready.then(() => {}))
    await this.page.screenshot({ path, ...options })
    console.log(path)
  }

  /** One screenshot for each screen: `<name>-desk.png` and `<name>-phone.png`. */
  async shots(name: string, options?: { fullPage: boolean }) {
    const before = this.page.viewportSize()
    for (const [screen, size] of Object.entries(SCREEN_SIZES)) {
      await this.page.setViewportSize(size)
      // Layouts that measure themselves need a moment, and don't tell when they are done.
      await this.page.waitForTimeout(300)
      await this.shot(`${name}-${screen}`, options)
    }
    if (before) await this.page.setViewportSize(before)
  }
}
