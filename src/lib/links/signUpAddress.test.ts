import { expect, it } from 'vitest'
import { signUpAddress } from './signUpAddress'

it.each([
  [false, '/SignUp', '/SignUp?ref=ada'],
  [true, 'https://halvo.example/signup?plan=1', 'https://halvo.example/signup?plan=1&ref=ada'],
  // The setting names the application's own sign-up page, which is closed.
  [true, '/SignUp', ''],
])('leads to no closed door: closed %s, %s', (studioSignupDisabled, signupUrl, address) =>
  expect(signUpAddress('ada', { studioSignupDisabled, signupUrl })).toBe(address),
)
