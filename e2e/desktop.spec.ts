import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { buildShell } from '../desktop/buildShell'
import { ChromiumRuntime } from '../desktop/stand-in/chromium/ChromiumRuntime'
import { startShell } from '../desktop/startShell'
import { settingsForDeployment } from '../protocol/buildSettings'
import { testBuildFolder } from '../scripts/folders'
import { Visitor } from './support/people/Visitor'
import { HOST, type PlatformProcess } from './support/platform'
import { expect as expectSoon, test as base } from './support/test'
import { withVerbs } from './support/verbs/withVerbs'

/**
 * One started shell as the tests see it. They read windows, opened addresses and hasQuit from the
 * host, and decide through its answerDialog how a question is answered.
 */
interface OpenedShell {
  host: ChromiumRuntime
  /** The application in the first window, and the strip above it. */
  app: Page
  strip: Page
}

interface DesktopTools {
  /** Starts the shell and waits for its application. A second start finds the data of the first. */
  openShell: (options?: { isInstalled?: boolean }) => Promise<OpenedShell>
}

/** Long enough to load whole pages. */
const expect = expectSoon.configure({ timeout: 30_000 })
/**
 * Finding this field is also how the tests tell that the application has loaded while nobody is
 * signed in.
 */
const emailField = (page: Page) => page.getByRole('textbox', { name: 'Email' })

/**
 * The second type argument holds what lives as long as the worker, the first what is made anew for
 * each test. So the tests share the built shell but not their data.
 */
const test = base.extend<DesktopTools, { shellFolder: string }>({
  shellFolder: [
    // oxlint-disable-next-line no-empty-pattern
    async ({}, provide) => {
      const folder = await mkdtemp(join(tmpdir(), 'halvo-shell-'))
      await buildShell(folder)
      await provide(folder)
      // What follows `provide` runs after the last test of the worker, when no shell needs the
      // folder any more.
      await rm(folder, { recursive: true, force: true })
    },
    { scope: 'worker' },
  ],
  openShell: async ({ browser, context, platform, shellFolder }, provide) => {
    // The folder belongs to the test, not to a single start: what one start stores is there for
    // the next, and nothing passes on to another test.
    const dataFolder = await mkdtemp(join(tmpdir(), 'halvo-desktop-'))
    const hosts: ChromiumRuntime[] = []
    // What the shell logs about its pages would drown the tests' own lines.
    for (const method of ['log', 'info', 'warn'] as const) console[method] = () => {}
    await provide(async ({ isInstalled = false } = {}) => {
      // The first shell takes the test's own browser context. A later one gets a fresh context, so
      // it doesn't depend on one that was closed with the first shell.
      const host = await ChromiumRuntime.open(hosts.length === 0 ? context : await browser.newContext(), {
        dataFolder,
        isPackaged: isInstalled,
        devOrigin: platform.origin,
      })
      // Noted before the shell starts, so that it is closed at the end even if the start fails.
      hosts.push(host)
      // The development address, the API and the script of the human check all lead to the test
      // platform, whose origin differs from run to run and is therefore passed in here.
      await startShell(host.createRuntime(), {
        folder: shellFolder,
        distDir: testBuildFolder(),
        env: { HALVO_DESKTOP_DEV_URL: platform.origin },
        settings: {
          ...settingsForDeployment(platform.origin, `${platform.origin}/api`),
          VERIFICATION_SCRIPT_URL: `${platform.origin}/api/outside/human-check/api.js`,
          WEB_FONTS_URL: '',
        },
      })
      await host.grantPermissions()
      const pages = await host.pagesOf()
      // Callers get the pages only when the sign-in form is there. A start that opened with
      // someone signed in would wait here until it times out.
      await emailField(pages.app).waitFor()
      return { host, ...pages }
    })
    // The shells are closed before their data folder goes. A test may have closed a host itself,
    // as the one about the zoom does, so close has to bear a second call.
    await Promise.all(hosts.map((host) => host.close()))
    await rm(dataFolder, { recursive: true, force: true })
  },
})

// Drawing what moves takes most of the time here, and the shell takes pictures itself: a second one at the same time
// can keep the browser busy for ever.
test.use({ equipment: 'full', contextOptions: { reducedMotion: 'reduce' }, screenshot: 'off' })
// One after the other: they share the built shell and the platform.
test.describe.configure({ mode: 'default', timeout: 90_000 })

test('the first window shows the application under its strip, and the strip works', async ({ openShell }) => {
  const { host, app, strip } = await openShell()
  expect(await app.evaluate(() => window.halvoDesktop?.isDesktopShell)).toBe(true)
  expect(await app.evaluate(() => window.halvoDesktop?.app?.getState())).toMatchObject({ zoomFactor: 1 })
  // The strip takes 30 pixels of the window's height, and the application gets the rest.
  const [, height = 0] = host.app.windows[0]?.getContentSize() ?? []
  expect(app.viewportSize()?.height).toBe(height - 30)

  await strip.getByRole('button', { name: 'Maximize' }).click()
  await expect(strip.getByRole('button', { name: 'Restore' })).toBeVisible()
  await strip.getByRole('button', { name: 'Close' }).click()
  await expect.poll(() => host.app.hasQuit).toBe(true)
})

test('the zoom changes every page and is remembered', async ({ openShell }) => {
  const first = await openShell()
  const width = await first.app.evaluate(() => innerWidth)
  await first.strip.getByRole('button', { name: 'Zoom in' }).click()
  await expect(first.strip.getByText('110%')).toBeVisible()
  await first.app.keyboard.press('Control+=')
  await expect(first.strip.getByText('120%')).toBeVisible()
  // A larger zoom leaves fewer CSS pixels: a page 1200 wide at 100% is 1000 wide at 120%. The key
  // must have the same effect as the button, in steps of 10%.
  await expect.poll(() => first.app.evaluate(() => innerWidth)).toBe(Math.round(width / 1.2))
  // With the first shell closed, the second can know the zoom only from the data folder that they
  // share.
  await first.host.close()

  const second = await openShell()
  await expect(second.strip.getByText('120%')).toBeVisible()
  await expect.poll(() => second.app.evaluate(() => innerWidth)).toBe(Math.round(width / 1.2))
})

test('a page that shares a screen picks a source, and gets it as a playing picture', async ({
  openShell,
}) => {
  const { app } = await openShell()
  // Plays a page that shares its screen. It needs a real button, since browsers allow
  // getDisplayMedia only after an act of the user, and a click from the test counts as one. The
  // handler for the pick is set first, so that it is there when the request comes.
  await app.evaluate(() => {
    const share = document.body.appendChild(document.createElement('button'))
    share.textContent = 'Share'
    share.style.cssText = 'position:fixed;inset:0 auto auto 0;z-index:9999'
    window.halvoDesktop?.screenShare?.onPick((pick) => {
      // The sources are searched only if the pick names no problem. The requestId ties the choice
      // to the request that it answers.
      const slides = pick.problem ? undefined : pick.sources.find(({ name }) => name === 'Slides')
      void window.halvoDesktop?.screenShare?.choose(pick.requestId, {
        sourceId: slides?.id ?? '',
        shareAudio: false,
      })
    })
    share.addEventListener('click', async () => {
      const video = document.body.appendChild(document.createElement('video'))
      video.srcObject = await navigator.mediaDevices.getDisplayMedia({ video: true })
      await video.play()
    })
  })
  await app.getByRole('button', { name: 'Share' }).click()
  const colorOfVideo = () =>
    app.evaluate(() => {
      const video = document.querySelector('video')
      const context = document.createElement('canvas').getContext('2d')
      // As long as no picture has played there is no color to read, and null makes the poll try
      // again.
      if (!video || !context || video.currentTime === 0) return null
      context.drawImage(video, 0, 0)
      // Steps of 32 forgive the small shifts of color that video brings. The expected orange, 180,
      // 83, 9 and 255, becomes 6, 3, 0 and 8.
      return [...context.getImageData(2, 2, 1, 1).data].map((channel) => Math.round(channel / 32))
    })
  // The orange of the slides, not the green of the whole screen.
  await expect.poll(colorOfVideo).toEqual([0xb4, 0x53, 0x09, 0xff].map((channel) => Math.round(channel / 32)))
})

test('pages of the app open in windows of their own, everything else outside', async ({
  openShell,
  platform,
}) => {
  const { host, app } = await openShell()
  // `void` keeps the new window out of the result that evaluate passes back to the test.
  await app.evaluate(() => void window.open('https://example.com/help'))
  await expect.poll(() => host.opened).toEqual(['https://example.com/help'])
  // The foreign address was handed outside and got no window here. A path of the application,
  // tried next, gets a second one.
  expect(host.app.windows).toHaveLength(1)

  await app.evaluate(() => void window.open('/SignUp'))
  await expect.poll(() => host.app.windows.length).toBe(2)
  const second = await host.pagesOf(host.app.windows[1])
  await expect(second.app).toHaveURL(`${platform.origin}/SignUp`)
  expect(await second.app.evaluate(() => window.halvoDesktop?.isDesktopShell)).toBe(true)

  // This time the window itself is told to leave. The address goes outside as well, and the
  // application stays where it was.
  await app.evaluate(() => location.assign('https://example.com/away'))
  await expect.poll(() => host.opened.at(-1)).toBe('https://example.com/away')
  await expect(emailField(app)).toBeVisible()
})

test('a page that does not come says why, and Retry brings the app back', async ({ openShell, platform }) => {
  const { app, strip } = await openShell()
  // The request fails as if nothing listened at the address, which Chromium calls
  // ERR_CONNECTION_REFUSED, number -102. The route stays in force, so Retry can't succeed by
  // loading /SignUp again: it has to open the application at another address.
  await app.route('**/SignUp', (route) => route.abort('connectionrefused'))
  await app.evaluate(() => location.assign('/SignUp'))
  await expect(app.getByRole('heading', { name: 'Halvo Studio could not load' })).toBeVisible()
  await expect(app.getByText('ERR_CONNECTION_REFUSED (-102)')).toBeVisible()
  await expect(strip.getByRole('button', { name: 'Close' })).toBeVisible()
  await app.getByRole('button', { name: 'Retry' }).click()
  await expect(emailField(app)).toBeVisible()
  expect(app.url()).toContain(platform.origin)
})

test('the installed app comes from its own build, and a host signs in there', async ({ openShell }) => {
  const { app } = await openShell({ isInstalled: true })
  // Only pages of the app's own scheme leave the human check to the shell.
  expect(await app.evaluate(() => typeof window.halvoDesktop?.securityCheck?.solve)).toBe('function')
  await emailField(app).fill(HOST.email)
  await app.getByLabel('Password', { exact: true }).fill(HOST.password)
  await app.getByRole('button', { name: 'Sign In' }).click()
  await expect(app).toHaveURL(/\/Dashboard/)
})

/** Signs the host in and takes her into her room. */
async function hostsMeeting(app: Page, platform: PlatformProcess) {
  // As a Visitor with verbs, the page in the shell can be driven by the same words as the guests'
  // browser pages.
  const hana = withVerbs(new Visitor('Hana', app, platform, ''))
  await emailField(app).fill(HOST.email)
  await hana.fills('Password', HOST.password)
  await hana.presses('Sign In')
  await expect(app).toHaveURL(/\/Dashboard/)
  await app.evaluate(() => location.assign('/demo'))
  await hana.joins()
  await hana.isInside()
  return hana
}

test('a meeting in the installed app: a window is shared and written on, and no key closes it', async ({
  openShell,
  person,
  platform,
}) => {
  // Triples the time limit set above, from 90 to 270 seconds, for a whole meeting with another
  // person.
  test.slow()
  const { host, app } = await openShell({ isInstalled: true })
  const hana = await hostsMeeting(app, platform)
  const gus = await person('Gus', { viewport: { width: 640, height: 480 } })
  await gus.enters()
  await gus.sees('Hana')
  await hana.sees('Gus')
  // Nothing is checked right here, but all that follows would fail in a closed window. After the
  // meeting has ended, the same key does quit the application.
  await app.keyboard.press('Control+w')

  await hana.presses('Share screen')
  // The first pick is cancelled on purpose: that must not keep the next one from working.
  await hana.presses('Cancel')
  await hana.presses('Share screen')
  await app.getByRole('tab', { name: /^Windows/ }).click()
  await hana.presses(/Slides/)
  await hana.presses('Share')
  // The slides' orange; the whole screen is green.
  await gus.seesSlide('red')
  await hana.presses('Annotate')
  await hana.presses('Text')
  await hana.drags([0.5, 0.3])
  await app.getByRole('alertdialog').getByRole('textbox').fill('Look here')
  await hana.presses('OK')
  await gus.reads('Look here')

  await hana.endsForAll()
  await gus.isOnExitPage('ended')
  await hana.reads('You ended this meeting')
  // The window may be gone before the key is let go.
  await app.keyboard.press('Control+w').catch(() => {})
  await expect.poll(() => host.app.hasQuit).toBe(true)
})

test('a host in the installed app admits, mutes, spotlights and removes, and hands the room over', async ({
  openShell,
  person,
  platform,
}) => {
  test.slow()
  const hana = await hostsMeeting((await openShell({ isInstalled: true })).app, platform)
  const small = { viewport: { width: 640, height: 480 } }
  const [gus, ida] = [await person('Gus', small), await person('Ida', small)]
  await hana.presses(/Waiting room is off/)
  // The guests may knock only when the change has been taken over. Before that, one of them could
  // get in without waiting.
  await expect(hana.button(/Waiting room is on/)).not.toHaveAttribute('aria-busy')
  for (const guest of [gus, ida]) {
    await guest.knocks()
    await hana.admits(guest.name)
    await guest.isInside()
  }
  await hana.presses(/Meeting is unlocked/)
  await expect(hana.button(/Meeting is locked/)).toBeVisible()

  await hana.actsOn('Ida', 'Mute')
  await expect(ida.button('Unmute')).toBeVisible()
  await hana.actsOn('Ida', 'Remove from meeting')
  await ida.isOnExitPage('removed')
  await hana.actsOn('Gus', 'Spotlight')
  await expect(gus.tileOf('Gus').getByRole('img', { name: 'Spotlight' })).toBeVisible()

  await hana.picks('Leave', 'Leave and Assign Host')
  await hana.page.getByRole('radio', { name: /Gus/ }).check()
  await hana.presses('Transfer host & leave')
  await hana.isOnExitPage('left')
  // Gus can end the meeting for everyone only if the host's role has really passed to him.
  await gus.endsForAll()
})

test('unsaved work is asked about before a window closes', async ({ openShell }) => {
  const { host, app, strip } = await openShell()
  await emailField(app).fill('host@')
  // The page objects to being left, and the shell has to turn that into a question instead of
  // closing the window.
  await app.evaluate(() => addEventListener('beforeunload', (event) => event.preventDefault()))
  const questions: string[] = []
  let answer = 1
  // The variable is read at each question, so a new value counts from the next click on: 1 keeps
  // the window, 0 lets it close.
  host.answerDialog = ({ message }) => {
    questions.push(message)
    return answer
  }
  const close = strip.getByRole('button', { name: 'Close' })
  await close.click()
  await expect.poll(() => questions).toEqual(['Leave this page?'])
  expect(host.app.windows).toHaveLength(1)
  answer = 0
  await close.click()
  await expect.poll(() => host.app.hasQuit).toBe(true)
})

test('downloads arrive in the downloads folder without a question', async ({ openShell }) => {
  const { host, app } = await openShell()
  await app.evaluate(() => {
    const link = document.createElement('a')
    link.href = URL.createObjectURL(new Blob(['a,b']))
    link.download = 'people.csv'
    link.click()
  })
  const path = join(host.app.getPath('downloads'), 'people.csv')
  // Until the file exists, reading it fails, and null keeps the poll going. A file that is only
  // partly written doesn't match either.
  await expect.poll(() => readFile(path, 'utf8').catch(() => null)).toBe('a,b')
})
