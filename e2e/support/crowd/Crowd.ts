import type { Page } from '@playwright/test'
import { build } from 'vite'
import { screenShareUidFor } from '@protocol/mediaUids'
import { askForClient } from '../../../local-platform/live/media/TestLine'
import { TestPage } from '../../../local-platform/live/TestPage'
import { callPlatform } from '../../../local-platform/startTestPlatform'
import type { MediaPeer, Picture } from './crowdPage'

const FIRST_NAMES = [
  'Amara',
  'Ben',
  'Chiara',
  'Diego',
  'Elif',
  'Femi',
  'Greta',
  'Hiro',
  'Inês',
  'Jonas',
  'Kavya',
]
const LAST_NAMES = ['Okafor', 'Lindqvist', 'Moreau', 'Tanaka', 'Silva', 'Novak', 'Haddad']

/** The name of a crowd's guest, counted from 0. */
export const guestName = (index: number) =>
  `${FIRST_NAMES[index % FIRST_NAMES.length]} ${LAST_NAMES[index % LAST_NAMES.length]}`

async function bundleCrowdPage(): Promise<string> {
  const input = 'e2e/support/crowd/crowdPage.ts'
  const built = await build({
    configFile: false,
    logLevel: 'error',
    publicDir: false,
    resolve: { tsconfigPaths: true },
    define: { __CATALOG_ADDRESSES__: {} },
    build: {
      write: false,
      modulePreload: false,
      rolldownOptions: { input, output: { format: 'iife', codeSplitting: false } },
    },
  })
  if (!('output' in built)) throw new Error("The crowd's page was not built.")
  return built.output[0].code
}

const platformAt = (origin: string): TestPage['platform'] => ({
  origin,
  call: (method, path, details) => callPlatform(origin, method, path, details),
})

/**
 * Many guests with only one page. Their connections to the room are sockets here, their media
 * clients are in the page.
 */
export class Crowd {
  readonly #page: Page
  readonly #origin: string
  readonly #room: string
  readonly #guests: TestPage[] = []

  private constructor(page: Page, origin: string, room: string) {
    this.#page = page
    this.#origin = origin
    this.#room = room
    page.once('close', () => this.#guests.forEach((guest) => guest.close()))
  }

  /** Takes over a page that may use the camera. The guests leave when it closes. */
  static async gather(page: Page, origin: string, room = 'demo'): Promise<Crowd> {
    await page.goto(`${origin}/health`)
    await page.evaluate(await bundleCrowdPage())
    return new Crowd(page, origin, room)
  }

  /** A guest's connection to the room, for example to raise a hand. */
  guest(index: number): TestPage {
    const guest = this.#guests[index]
    if (!guest) throw new Error(`The crowd has no guest ${index}.`)
    return guest
  }

  /** Seats the room's owner with a camera, for what only a host may do. */
  async seatHost(token: string): Promise<TestPage> {
    const host = await new TestPage(platformAt(this.#origin), 'Hana Host', {
      room: this.#room,
      token,
    }).enter()
    this.#page.once('close', () => host.close())
    await this.#joinMedia(host, host.uid, 'camera')
    return host
  }

  /** Lets guests in, one after the other, until there are that many. */
  async growTo(count: number, pictureOf: (index: number) => Picture = () => 'camera') {
    for (let index = this.#guests.length; index < count; index += 1) {
      const guest = new TestPage(platformAt(this.#origin), guestName(index), { room: this.#room })
      this.#guests.push(guest)
      await guest.enter()
      await this.#joinMedia(guest, guest.uid, pictureOf(index))
    }
  }

  /** Sets how loud a guest speaks, from 0 (silence with an open microphone) to 1. */
  async speak(index: number, loudness = 0.6) {
    const { uid } = this.guest(index)
    await this.#page.evaluate(([who, how]) => window.crowdMedia.speak(who, how), [uid, loudness] as const)
  }

  /** Shares a slide; returns the function that ends the share. */
  async share(index: number): Promise<() => Promise<void>> {
    const guest = this.guest(index)
    const uid = screenShareUidFor(guest.uid)
    const { reservationId } = await guest.ask('meeting-state:screen-share-start')
    await this.#joinMedia(guest, uid, 'slide')
    await guest.ask('meeting-state:screen-share-start', { reservationId, screenShareAgoraUid: String(uid) })
    return async () => {
      await guest.ask('meeting-state:screen-share-stop')
      await this.#page.evaluate((who) => window.crowdMedia.leave(who), uid)
    }
  }

  async #joinMedia(guest: TestPage, uid: number, picture: Picture) {
    const { appId, token, mediaChannel: channel } = await askForClient(guest, uid)
    const peer: MediaPeer = { appId, token, channel, uid }
    await this.#page.evaluate(([where, what]) => window.crowdMedia.join(where, what), [
      peer,
      picture,
    ] as const)
  }
}
