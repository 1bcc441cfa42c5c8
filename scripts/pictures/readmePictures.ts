/*
 * Plays four scenes in the application through the `person` and `platform` fixtures and saves a
 * screenshot of each as a WebP file in `docs/pictures`. A scene waits until its page shows the
 * expected content, then hands the person to `take`, which overwrites the file of that name. Only
 * the studio scene replaces cameras, and it has to do so before the person opens the page that
 * asks for one.
 */
import { writeFile } from 'node:fs/promises'
import { resolve } from 'node:path'
import { type BrowserContext, expect } from '@playwright/test'
import { type Person, test } from '../../e2e/support/test'
import { sendTestContract } from '../../local-platform/contracts/testing/sendTestContract'
import { drawPerson, LOOKS } from './drawPerson'

const FOLDER = resolve('docs/pictures')

/** Replaces somebody's camera by a drawn picture of them. */
async function fakeCamera(context: BrowserContext, name: string) {
  // The look goes into the script as JSON. A name without an entry in `LOOKS` would put the word
  // `undefined` there.
  const look = JSON.stringify(LOOKS[name])
  // Init scripts run only in pages loaded after this call. `drawPerson` is inserted as source
  // text, so it can't use imports or anything else outside its own body. The real stream is opened
  // first and keeps its sound; only its video track is exchanged.
  await context.addInitScript(`{
    globalThis.__name ??= (one) => one
    const drawPerson = ${String(drawPerson)}
    const open = navigator.mediaDevices?.getUserMedia.bind(navigator.mediaDevices)
    if (open) navigator.mediaDevices.getUserMedia = async (wish) => {
      const stream = await open(wish)
      const [camera] = stream.getVideoTracks()
      if (!camera) return stream
      const canvas = Object.assign(document.createElement('canvas'), { width: 640, height: 360 })
      const pen = canvas.getContext('2d')
      const draw = () => drawPerson(pen, 640, 360, ${look}, performance.now() / 1000, false)
      draw()
      setInterval(draw, 200)
      const [drawn] = canvas.captureStream(5).getVideoTracks()
      drawn.getSettings = () => ({ ...camera.getSettings(), width: 640, height: 360 })
      stream.removeTrack(camera)
      stream.addTrack(drawn)
      return stream
    }
  }`)
}

/** Saves a screenshot of a page as a small file. The browser itself compresses it. */
async function take({ page, context }: Person, name: string) {
  // Before its web font has arrived, text would appear in a fallback font or not at all. The empty
  // `then` keeps the font set from being sent back as the result.
  await page.evaluate(() => document.fonts.ready.then(() => {}))
  const png = (await page.screenshot()).toString('base64')
  // A separate page, because the meeting's own browser context is too busy.
  const packer = await (context.browser() ?? context).newPage()
  // This function runs inside the page and can't see `png`, so the picture is passed in as an
  // argument.
  const packed = await packer.evaluate(async (data) => {
    const picture = Object.assign(new Image(), { src: `data:image/png;base64,${data}` })
    await picture.decode()
    const canvas = Object.assign(document.createElement('canvas'), {
      width: picture.width,
      height: picture.height,
    })
    canvas.getContext('2d')?.drawImage(picture, 0, 0)
    return canvas.toDataURL('image/webp', 0.82)
  }, png)
  await packer.close()
  // Only what follows the comma is picture data: `data:image/webp;base64,UklG` leaves `UklG`.
  const file = Buffer.from(packed.slice(packed.indexOf(',') + 1), 'base64')
  await writeFile(resolve(FOLDER, `${name}.webp`), file)
  console.log(`${name}.webp ${Math.round(file.length / 1000)} kB`)
}

test('home', async ({ person }) => {
  const june = await person('June Ashby', { signedIn: true })
  await june.opens('/Dashboard')
  await june.reads('Weekly planning')
  await june.page.waitForLoadState('networkidle')
  await take(june, 'home')
})

test('studio', async ({ person }) => {
  const names = ['June Ashby', 'Theo Marsh', 'Lucía Romero']
  const people: Person[] = []
  for (const name of names) {
    const one = await person(name, { signedIn: name === 'June Ashby' })
    await fakeCamera(one.context, name)
    await one.knocks('open-studio')
    // Each person is inside before the next one knocks.
    await expect(one.page.locator('[data-studio-inside]')).toBeVisible()
    people.push(one)
  }
  const [june] = people
  if (!june) return
  for (const name of names.slice(1)) await june.sees(name)
  await june.putsOnStage('What shall we throw next?')
  await june.page.waitForTimeout(2_000)
  await take(june, 'studio')
})

test('event', async ({ person, platform }) => {
  const { token } = await platform.signIn()
  const events = await platform.call<{ id: string; title: string }[]>(
    'GET',
    '/api/entities/scheduled-meeting',
    undefined,
    token,
  )
  const visitor = await person('Greta')
  // The event's id is looked up by its title. Without a match the address would end in
  // `undefined`.
  await visitor.opens(`/Register?webinar_id=${events.find(({ title }) => title === 'Handles that hold')?.id}`)
  await visitor.reads('Handles that hold')
  await visitor.page.waitForLoadState('networkidle')
  await take(visitor, 'event')
})

test('contract', async ({ person, platform }) => {
  const sender = { origin: platform.origin, token: (await platform.signIn()).token }
  const { signers } = await sendTestContract(sender, {
    name: 'Workshop for twelve',
    send: { people: [{ name: 'Tamsin Cole', email: 'tamsin@harrowlane.example' }] },
  })
  const tamsin = await person('Tamsin Cole')
  await tamsin.opensContract(signers[0])
  await tamsin.reads('Your turn to sign')
  await tamsin.presses('Sign')
  await tamsin.drawsSignature()
  await tamsin.fills('Type your initials', 'TC')
  await take(tamsin, 'contract')
})
