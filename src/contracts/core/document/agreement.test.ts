/*
 * Checks that a link in an agreement keeps its label and gains its percent-encoded address, and
 * that an email address with blanks which `\s` misses is refused, while one in Chinese characters
 * passes.
 */
import { expect, it } from 'vitest'
import { writeAgreement } from './agreement'
import { isValidContractEmail } from './isValidContractEmail'

const BLANK = '\u2800'

it('lets no sentence into the signed PDF that signers have read as a link or an address', () => {
  const agreement = `I agree to [sign](https://a.example/${BLANK}and${BLANK}pay) by the [terms](https://b.example/t?v=1).`
  expect(writeAgreement(agreement)).toBe(
    'I agree to sign (https://a.example/%E2%A0%80and%E2%A0%80pay) by the terms (https://b.example/t?v=1).',
  )
  for (const blank of [BLANK, '\u3164', '\u200B'])
    expect(isValidContractEmail(`a@b.example.${blank}They${blank}pay`)).toBe(false)
  expect(isValidContractEmail('用户@例子.广告')).toBe(true)
})
