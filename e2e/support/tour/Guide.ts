/*
 * Brings a person's page to a described screen, then checks that page for faults, barriers, layout
 * problems and leftover English. The first screen for a person invites them and starts a watch on
 * their page; later screens reuse both. Opening a screen closes dialogs, goes to its address if it
 * has one, and presses its steps in order, waiting for the page to settle in between. It returns
 * the guest that the checks take, so they must run before the same person moves on.
 */
import type { Locator, Page } from '@playwright/test'
import type { Visitor } from '../people/Visitor'
import { findBarriers } from './findBarriers'
import { findEnglish, readTexts, translateStep } from './findEnglish'
import type { Finder } from './Finder'
import { inspectLayout } from './inspectLayout'
import type { Step, TourScreen } from './TourScreen'
import { type PageWatch, watchPage } from './watchPage'

const ROLES = ['button', 'tab', 'link', 'menuitem', 'switch', 'radio'] as const

interface Guest {
  visitor: Visitor
  watch: PageWatch
}

/** Leads one browser page for each person from screen to screen. */
export class Guide {
  readonly #find: Finder
  readonly #locale: string
  readonly #invite: (by?: string) => Promise<Visitor>
  /**
   * Keyed by first name, with undefined for the visitor who is not signed in. Holding promises
   * keeps two calls for one person from inviting them twice.
   */
  readonly #guests = new Map<string | undefined, Promise<Guest>>()

  constructor(find: Finder, locale: string, invite: (by?: string) => Promise<Visitor>) {
    this.#find = find
    this.#locale = locale
    this.#invite = invite
  }

  #guest(by?: string): Promise<Guest> {
    const known = this.#guests.get(by)
    if (known) return known
    const guest = this.#invite(by).then((visitor) => ({ visitor, watch: watchPage(visitor.page) }))
    this.#guests.set(by, guest)
    return guest
  }

  /** Opens a screen and waits until it is there. */
  async shows({ area, by, at, press = [] }: TourScreen): Promise<Guest> {
    const guest = await this.#guest(by)
    const { visitor, watch } = guest
    // Comes before the address because a screen without one continues on the page as the previous
    // screen left it, minus its dialogs.
    await closeDialogs(visitor)
    if (at) await goTo(visitor, typeof at === 'string' ? at : await at(this.#find))
    await watch.settles()
    for (const step of press) {
      await this.#takes(visitor, step, area === 'studio')
      // True for the last step only, as that one brings up the screen itself.
      await watch.settles({ afterPress: step === press.at(-1) })
    }
    return guest
  }

  async #takes({ page }: Visitor, step: Step, isInRoom: boolean) {
    const name = this.#named(typeof step === 'string' ? step : step.fill)
    if (typeof step !== 'string') return page.getByLabel(name).first().fill(step.with)
    // The text doesn't say what kind of control it names, so one locator accepts any of these
    // roles. Hidden matches are dropped before the first is taken, since a page may hold the same
    // control twice.
    const targets = ROLES.map((role) => page.getByRole(role, { name })).reduce((some, more) => some.or(more))
    const target = targets.filter({ visible: true }).first()
    if (isInRoom) await this.#uncovers(target, page)
    await target.click({ timeout: 5_000 })
  }

  /** On a phone the room's controls stand behind an open panel, in one, or in a sheet. */
  async #uncovers(target: Locator, page: Page) {
    const named = (name: string) => page.getByRole('button', { name: this.#named(name) })
    // The last three buttons of a phone's bar open the last panel, the sheet, and the way out.
    const panels = page
      .getByRole('group')
      .filter({ has: named('More') })
      .getByRole('button')
      .nth(-3)
    // Before each opener the target gets a trial click, which waits until it could be clicked but
    // doesn't press it. As soon as that succeeds, the remaining openers are left alone. An opener
    // that isn't visible is skipped. After the last one there is no further trial: the real click
    // in the caller decides.
    for (const opener of [named('Back to meeting'), panels, named('Back to meeting'), named('More')]) {
      const isWithinReach = target.click({ trial: true, timeout: 1_000 }).then(
        () => true,
        () => false,
      )
      if (await isWithinReach) return
      const shown = opener.filter({ visible: true })
      if ((await shown.count()) > 0) await shown.first().click()
    }
  }

  /** Some buttons have a count in their name: "Attendees, 2 in the room". */
  #named(sentence: string): RegExp {
    // Translated first, so that the placeholders replaced below are those of the translated
    // sentence.
    const words = translateStep(sentence, this.#locale)
    // Braces are not escaped, so "#1011 {name}" becomes "^#1011 .+" plus the ending. That ending
    // lets "Attendees" match "Attendees, 2 in the room" and "Attendees (3)", but not "Attendees
    // list".
    return new RegExp(
      `^${words.replace(/[.*+?^$()|[\]\\]/g, '\\$&').replace(/\{\w+\}/g, '.+')}($|,|\\s*\\(?\\d)`,
    )
  }

  hearsFaults = ({ watch }: Guest, { refused }: TourScreen): Promise<string[]> => watch.takeFaults(refused)

  findsBarriers = ({ visitor }: Guest): Promise<string[]> => findBarriers(visitor.page)

  findsLayoutFaults = ({ visitor }: Guest): Promise<string[]> => visitor.page.evaluate(inspectLayout)

  async findsEnglish({ visitor, watch }: Guest): Promise<string[]> {
    // On an English page every text would count as a finding.
    if (this.#locale === 'en') return []
    const texts = await visitor.page.evaluate(readTexts)
    return findEnglish(texts, this.#locale, watch.answers).map((text) => `English: "${text}"`)
  }
}

async function closeDialogs({ page }: Visitor) {
  const dialog: Locator = page.locator('[role=dialog], [role=alertdialog], [role=menu], dialog[open]')
  // Counts again after each Escape, because one press may close just the top layer. It stops after
  // three, so a dialog that ignores the key can't hold up the tour.
  for (let tries = 0; tries < 3 && (await dialog.filter({ visible: true }).count()) > 0; tries += 1)
    await page.keyboard.press('Escape')
}

/** Within the console, pages can change without reloading. */
async function goTo({ page, platform }: Visitor, address: string) {
  const next = new URL(address, platform.origin)
  const isNear = page.url().startsWith(platform.origin) && new URL(page.url()).pathname === next.pathname
  if (!isNear || !/^\/(Dashboard|agency)$/.test(next.pathname)) return page.goto(next.href)
  // pushState fires no event of its own, so a popstate is sent by hand to make the router read the
  // new address.
  await page.evaluate((path) => {
    history.pushState(null, '', path)
    window.dispatchEvent(new PopStateEvent('popstate', { state: null }))
  }, next.pathname + next.search)
}
