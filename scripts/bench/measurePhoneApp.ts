import { gzipSync } from 'node:zlib'
import { chromium, type Browser } from 'playwright-core'
import { launchOptionsFor } from '../../e2e/support/people/equipment'
import { runInPhoneApp } from '../../e2e/support/phoneApp'
import { PASSWORD, signIn } from './measureConsole'
import { withPlatform } from './withPlatform'

/** Words that stand only in the phone app's code. */
const PHONE_CODE =
  /\[Native(Client|Tiles|Camera|Screen)]|setRemoteVolume|requestAudioFocus|MIC_PERMISSION_DENIED/

async function weighPhoneCode(browser: Browser, origin: string, isPhoneApp: boolean): Promise<string> {
  const page = await browser.newPage()
  const scripts = new Set<string>()
  page.on('request', (request) => request.url().endsWith('.js') && scripts.add(request.url()))
  if (isPhoneApp) await runInPhoneApp(page)
  await signIn(page, origin)
  await page.goto(`${origin}/demo`)
  await page.getByLabel('Your name').fill('Hana')
  await page.getByRole('button', { name: 'Join', exact: true }).click()
  await page.locator('[data-studio-inside]').waitFor()
  await page.close()
  const texts = await Promise.all([...scripts].map(async (address) => (await fetch(address)).text()))
  const ofPhone = texts.filter((text) => PHONE_CODE.test(text) && !text.includes('standInScreen'))
  const bytes = ofPhone.reduce((sum, text) => sum + gzipSync(text).length, 0)
  return `${Math.round(bytes / 1024)} kB gzipped in ${ofPhone.length} files`
}

async function measure(origin: string): Promise<string> {
  const browser = await chromium.launch(launchOptionsFor('light'))
  try {
    const inBrowser = await weighPhoneCode(browser, origin, false)
    const inApp = await weighPhoneCode(browser, origin, true)
    return `The phone app's code, loaded in a meeting: in a browser ${inBrowser} (none); in the app ${inApp}`
  } finally {
    await browser.close()
  }
}

/** Says who loads the code of the phone's own engine. */
export const measurePhoneApp = (): Promise<string> =>
  withPlatform({ hasDevPages: true, demoHost: { password: PASSWORD } }, measure)
