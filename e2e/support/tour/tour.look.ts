import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { scratchFolder } from '../../../scripts/folders'
import { test } from '../test'
import { Finder } from './Finder'
import { Guide } from './Guide'
import { SCREENS } from './screens'

/**
 * Pictures of every screen, and what is wrong with each: `npm run look -- tour`.
 * AREA picks areas or screens ("contracts", "rooms/new-room", "sessions|public"), LOOK_LANG the language (en, es,
 * pt-BR), LOOK_SIZE desk, phone or sideways (a phone that is turned), LOOK_THEME dark or light.
 */
const { AREA = '', LOOK_LANG = 'en', LOOK_SIZE = 'desk', LOOK_THEME = 'dark' } = process.env
const wanted = new RegExp(AREA)
/** As the settings save it. */
const LOCALE = { en: 'en-US', es: 'es-ES' }[LOOK_LANG] ?? LOOK_LANG

test('tour', async ({ person, platform }) => {
  test.setTimeout(20 * 60_000)
  const folder = join(scratchFolder('tour'), `${LOOK_LANG}-${LOOK_SIZE}-${LOOK_THEME}`)
  mkdirSync(folder, { recursive: true })
  const guide = new Guide(new Finder(platform), LOOK_LANG, async (by) => {
    const visitor = await person(by ?? 'visitor', {
      signedIn: by && `${by}@example.com`,
      phone: LOOK_SIZE !== 'desk',
      ...(LOOK_SIZE === 'sideways' && { viewport: { width: 844, height: 390 } }),
      locale: LOCALE,
    })
    // The language belongs to the workspace, so its owner sets it.
    if (by) {
      const change = platform.call('PUT', '/api/team/account', { locale: LOCALE }, visitor.token)
      await change.catch(() => undefined)
    }
    return visitor
  })

  const report: string[] = []
  for (const screen of SCREENS) {
    const name = `${screen.area}/${screen.name}`
    if (!wanted.test(name)) continue
    const picture = join(folder, `${screen.area}-${screen.name}.png`)
    const problems: string[] = []
    try {
      const guest = await guide.shows(screen)
      const { page } = guest.visitor
      if (LOOK_THEME === 'light') await page.evaluate(() => document.documentElement.classList.remove('dark'))
      await page.screenshot({ path: picture })
      problems.push(
        ...(await guide.hearsFaults(guest, screen)),
        ...(await guide.findsLayoutFaults(guest)),
        ...(await guide.findsBarriers(guest)),
        ...(await guide.findsEnglish(guest)),
      )
    } catch (error) {
      problems.push(`Not reached: ${String(error).split('\n', 2).join(' ')}`)
    }
    report.push(`${name}  ${picture}`, ...problems.map((problem) => `    ${problem}`))
    console.log(report.slice(-1 - problems.length).join('\n'))
  }
  writeFileSync(join(folder, 'report.txt'), report.join('\n'))
})
