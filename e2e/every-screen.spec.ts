import { SCREEN_SIZES } from './support/people/Visitor'
import { expect, test } from './support/test'
import { Finder } from './support/tour/Finder'
import { Guide } from './support/tour/Guide'
import { SCREENS } from './support/tour/screens'
import type { TourScreen } from './support/tour/TourScreen'

test.use({
  equipment: 'sized',
  seed: 'checks',
  settings: { STUDIO_SIGNUP_DISABLED: '' },
})

/** Divides the screens into two halves that take about as long, for two workers. */
const isOfHosts = ({ by = '', area }: TourScreen) =>
  (['host', 'other'].includes(by) && area !== 'studio') || area === 'public'

for (const [whose, screens] of [
  ['hosts and their visitors', SCREENS.filter(isOfHosts)],
  ['live rooms, staff and agencies', SCREENS.filter((screen) => !isOfHosts(screen))],
] as const)
  test(`no screen of ${whose} has barriers, fails a request or scrolls sideways`, async ({
    person,
    platform,
  }) => {
    test.setTimeout(600_000)
    const guide = new Guide(new Finder(platform), 'en', (by) =>
      person(by ?? 'Gus', { signedIn: by && `${by}@example.com` }),
    )
    async function inspect(screen: TourScreen): Promise<string[]> {
      const guest = await guide.shows(screen)
      const faults = [...(await guide.hearsFaults(guest, screen)), ...(await guide.findsBarriers(guest))]
      const { page } = guest.visitor
      await page.setViewportSize(SCREEN_SIZES.phone)
      const findsExcess = async () =>
        (await guide.findsLayoutFaults(guest)).filter((fault) => fault.includes('sideways'))
      let excess = await findsExcess()
      // The layout for the desk may need a moment to change to the phone's.
      for (let tries = 0; tries < 20 && excess.length > 0; tries += 1) {
        await page.waitForTimeout(100)
        excess = await findsExcess()
      }
      await page.setViewportSize(SCREEN_SIZES.desk)
      return [...faults, ...excess]
    }
    // One screen that does not open should not hide the faults of the others.
    for (const screen of screens)
      expect.soft(await inspect(screen).catch(String), `${screen.area}/${screen.name}`).toEqual([])
  })
