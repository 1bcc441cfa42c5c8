/*
 * Fills the platform with sample data for the staff pages. The admin is created first, because the
 * note on a customer names that admin as its author. The customers follow from the two name lists,
 * with ODD_ONES changing a few by position, and the help requests come last.
 */
import { DAY_MS } from '@protocol/durations'
import { HELP_REQUESTS } from '../accounts/second-factor/recovery/helpRequests'
import { seedPerson } from '../accounts/users/seedPerson'
import type { User } from '../accounts/users/users'
import type { Platform } from '../platform'
import { STAFF_NOTES, SYNTHETIC_TAG } from './users/staffUsers'

const FIRST_NAMES = 'Amara Bruno Chloe Dev Elif Farid Greer Hugo Ines Jonas Keiko Liam'.split(' ')
const LAST_NAMES = 'Okafor Lindqvist Moreau Tanaka Alvarez'.split(' ')
const TEST_ACCOUNT = { staffTags: [SYNTHETIC_TAG], isSynthetic: true } satisfies Partial<User>

/** Special properties of some customers, by their position in the list. */
const ODD_ONES: Record<number, Partial<User>> = {
  3: TEST_ACCOUNT,
  4: TEST_ACCOUNT,
  5: TEST_ACCOUNT,
  51: { name: '' },
  54: { staffBlock: 'paused', staffTags: ['billing'] },
  56: { staffBlock: 'disabled' },
  59: { staffTags: ['vip', 'enterprise', 'renewal', 'beta'], companyName: 'Northwind Academy' },
}

/** An admin without a second factor, more customers than one page lists, and people who wait for help. */
export function seedStaff(platform: Platform, hostId: string) {
  const { records, clock } = platform
  const person = seedPerson(platform, hostId)
  const { name, email } = person('Adam Administrator', { adminRole: 'admin', ownsWorkspace: true })
  // Five last names times twelve first names make 60 customers, at positions 0 to 59. Activity
  // gets more recent along the list: the first was active 60 * 0.37 = 22.2 days ago, the last 0.37
  // days ago. ODD_ONES is spread last so that its values win; most positions have no entry and add
  // nothing.
  const customers = LAST_NAMES.flatMap((last) => FIRST_NAMES.map((first) => `${first} ${last}`)).map(
    (whole, index) =>
      person(whole, {
        email: `${whole.toLowerCase().replace(' ', '.')}@example.org`,
        ownsWorkspace: true,
        lastActiveAt: clock.isoIn(-(60 - index) * 0.37 * DAY_MS),
        ...ODD_ONES[index],
      }),
  )
  const note = 'Renews in March. Prefers a call to an email.'
  // The note goes to the customer at position 59, who also has the four tags.
  records.of(STAFF_NOTES).create({ ownerId: customers.at(-1)?.id, note, author: { name, email } })
  const helpRequests = records.of(HELP_REQUESTS)
  helpRequests.create({ email: 'bea@example.com', phone: '+1 201 555 0124', status: 'open' })
  helpRequests.create({ email: 'nobody@example.org', phone: '', status: 'open' })
}
