/*
 * Checks how the settings text of a deployment is read, and how a start command is put together
 * again. The environment and arguments are passed in, so the real ones don't matter.
 */
import { expect, it } from 'vitest'
import { commandWith } from './givenCommand'
import { readOwnSettings } from './readOwnSettings'

it('takes the settings of a deployment, and refuses a slip with a sentence that helps', () => {
  expect(readOwnSettings('{"API_URL":"/api","STUDIO_SIGNUP_DISABLED":""}')).toEqual({
    API_URL: '/api',
    STUDIO_SIGNUP_DISABLED: '',
  })
  expect(readOwnSettings('')).toEqual({})
  // Every plain object inherits "toString", so a lookup that counts inherited names would wrongly
  // accept it.
  const slips = [
    ['{"API_ULR":"/api"}', 'Did you mean "API_URL"?'],
    ['{"signup_disabled":"1"}', 'Did you mean "STUDIO_SIGNUP_DISABLED"?'],
    ['{"toString":"1"}', 'has no "toString"'],
    ['{"STUDIO_SIGNUP_DISABLED":false}', 'must be a text'],
    ['{"API_URL":', 'must be a JSON record'],
    ['["API_URL"]', 'must be a JSON record'],
  ] as const
  // A string given to toThrow only has to be part of the message.
  for (const [text, sentence] of slips) expect(() => readOwnSettings(text)).toThrow(sentence)
})

it('names the command again that opens the same workspace', () => {
  const given = (env: NodeJS.ProcessEnv, ...words: string[]) =>
    commandWith({ HALVO_DEMO_PASSWORD: 'a new one' }, { env, argv: ['node', 'start.ts', ...words] })
  expect(given({})).toBe("HALVO_DEMO_PASSWORD='a new one' npm start")
  // Under "npm run", words for the script must follow a bare "--", or npm takes them as its own
  // options.
  expect(given({ PORT: '3001', npm_lifecycle_event: 'dev' }, '--sample', '--staff', 'ada@example.com')).toBe(
    "PORT=3001 HALVO_DEMO_PASSWORD='a new one' npm run dev -- --sample --staff ada@example.com",
  )
})
