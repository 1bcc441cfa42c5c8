/*
 * Sends wrong codes through every door in `DOORS` and checks that one network gets fifty of them
 * judged and the rest refused. Each door prepares an account and hands back a function that makes
 * one guess, so that only the guesses land in the list of statuses. The test registers fifteen
 * accounts in turn, which all call from the same network.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { PASSWORD, startTestPlatform, type TestPlatform } from '../../startTestPlatform'
import { FACTORS } from '../second-factor/factors'
import { USERS } from './users'

let platform: TestPlatform
beforeAll(async () => {
  platform = await startTestPlatform({ settings: { STUDIO_SIGNUP_DISABLED: '' } })
})
beforeEach(() => platform.call('POST', '/local/reset'))
afterAll(() => platform.stop())

const post = (path: string, body: object, token = '') =>
  platform.call('POST', `/api/auth/${path}`, { token, body })

const WRONG = { code: '000000' }

/**
 * The account must exist already. With a phone on record, a login answers with a challenge.
 */
function addPhone(email: string) {
  const userId = platform.records.of(USERS).find({ email })!.id
  const factor = { userId, phone: '+12015550123', appKey: null, lastAppStep: -1 }
  platform.records.of(FACTORS).create({ ...factor, ownerId: userId })
}

/**
 * All ways to try a code for somebody's account. Each first does what is needed to be asked for
 * one.
 */
const DOORS: Record<string, (email: string, token: string) => Promise<() => ReturnType<typeof post>>> = {
  'a forgotten password': async (email) => () =>
    post('recoveryWithCode', { ...WRONG, email, password: 'a brand new password' }),
  'an address': async (_email, token) => () => post('confirm-address', WRONG, token),
  'a second factor': async (email) => {
    addPhone(email)
    const { challenge } = (await post('login', { email, password: PASSWORD })).body.mfa
    return () => post('mfa/verify', { ...WRONG, challenge })
  },
  'a change of the second factor': async (email, token) => {
    addPhone(email)
    const { challenge } = (await post('mfa/settings/start', { action: 'set_sms' }, token)).body
    return () => post('mfa/settings/verify', { ...WRONG, challenge, method: 'sms' }, token)
  },
}

it.each(Object.keys(DOORS))(
  'checks at most fifty wrong codes for %s from one network, for however many accounts',
  async (door) => {
    const statuses = []
    for (let person = 0; person < 15; person += 1) {
      const email = `${person}@example.com`
      const form = { name: 'Ada', email, password: PASSWORD, acceptedTerms: true, ageConfirmed: true }
      const guess = await DOORS[door]!(email, (await post('register', form)).body.token)
      // Four tries for each of 15 people make 60. The first twelve use up 48 and the thirteenth
      // the last two, so the fifty-first guess is the first to get 429.
      for (let tries = 0; tries < 4; tries += 1) statuses.push((await guess()).status)
    }
    expect(statuses).toEqual([...Array<number>(50).fill(400), ...Array<number>(10).fill(429)])
  },
)
