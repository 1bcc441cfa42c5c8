/*
 * Checks the sentence under the stage for a participant who has not signed, in each case that
 * allows or blocks signing.
 */
import { expect, it } from 'vitest'
import { translate } from '@/lib/language/translate'
import { signatureBy, viewOf } from '../../signing/testing/fakeSigning'
import { describeStatus } from './SigningOnStage'

it.each([
  ['it is their turn', {}, /Sign whenever you are ready/],
  ['the host signs first', { sequential: true }, /another recipient needs to sign first/],
  ['the host has signed', { sequential: true, signatures: [signatureBy('host')] }, /Sign whenever you are/],
  ['its time is up', { status: 'expired' as const }, /has expired/],
  ['a colleague of the host has left unsigned', { hasLostSigner: true }, /can’t be signed at the moment/],
])('asks a participant to sign only when they can: %s', (_, changes, sentence) => {
  // No leader name is passed, so the open cases end in the sentence about "the host". The patterns
  // match only its last part.
  expect(describeStatus(translate, viewOf(changes), false)).toMatch(sentence)
})
