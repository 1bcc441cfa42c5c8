import { expect, it } from 'vitest'
import { translate } from '@/lib/language/translate'
import type { LandingContent } from '../../model/landing/landingContent'
import type { LandingProps } from '../../registration-form/registrationTypes'
import { editorialSeatsLabel } from './editorialContent'

it.each([
  [0, 'Join the waitlist'],
  [1, '1 seat left'],
  [2, '2 seats left'],
  [null, '40 seats available'],
])('says of %s seats that are left: %s', (seatsLeft, expected) => {
  const page = { eventState: { is_evergreen: false } } as LandingProps
  expect(editorialSeatsLabel(page, { seats: 40, seatsLeft } as LandingContent, translate)).toBe(expected)
})
